import type { PedalSlotModel } from "@quavrelle/model";
import type { AudioBufferMode, PedalChain } from "../contracts/index.ts";

/** How late a sound is heard, in seconds, and where the time goes. */
export interface LatencyInfo {
  readonly baseLatency: number;
  readonly outputLatency: number;
  readonly engineLatency: number;
}

interface LatencyParts {
  readonly baseSeconds: number;
  readonly outputSeconds: number;
  readonly engineSeconds: number;
  /** Null while no input is open, or when it doesn't say. */
  readonly inputSeconds: number | null;
}

/** The platform's compressor looks this far ahead. The limiter at the end of the engine is one too. */
export const COMPRESSOR_SECONDS = 0.006;

export const pedalLatencySeconds = ({ type, bypass }: PedalSlotModel): number =>
  type === "compressor" && !bypass ? COMPRESSOR_SECONDS : 0;

export const chainLatencySeconds = (chain: PedalChain): number =>
  chain.reduce((sum, pedal) => sum + pedalLatencySeconds(pedal), 0);

/** What live input waits for between the instrument's pedals and the speakers. */
export const liveEngineLatencySeconds = (chain: PedalChain): number =>
  chainLatencySeconds(chain) + COMPRESSOR_SECONDS;

/** What to ask the platform for: 0 is the smallest buffer that the device allows. */
export const latencyHintFor = (mode: AudioBufferMode): AudioContextLatencyCategory | number =>
  mode === "low" ? 0 : "interactive";

/** From the string to the ear. Without a known input latency the total is only a lower bound. */
export const latencyBreakdown = ({
  baseSeconds,
  outputSeconds,
  engineSeconds,
  inputSeconds,
}: LatencyParts) => ({
  totalSeconds: baseSeconds + outputSeconds + engineSeconds + (inputSeconds ?? 0),
  isComplete: inputSeconds !== null,
});

/** How much earlier than it was heard a recorded note was played: pedals don't delay what is recorded. */
export const recordingLatencySeconds = (
  parts: Omit<LatencyParts, "engineSeconds">,
  extraMilliseconds: number,
): number =>
  latencyBreakdown({ ...parts, engineSeconds: COMPRESSOR_SECONDS }).totalSeconds + extraMilliseconds / 1000;
