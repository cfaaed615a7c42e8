import type { PedalSlotModel } from "@quavrelle/model";
import { COMPRESSOR_SECONDS } from "../pedals/compressor.ts";
import type { PedalChain } from "../pedals/pedal-modules.ts";

interface LatencyParts {
  readonly baseSeconds: number;
  readonly outputSeconds: number;
  readonly engineSeconds: number;
  /** Null while no input is open, or when it doesn't say. */
  readonly inputSeconds: number | null;
}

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

/** What live input waits for between the instrument's pedals and the speakers. */
export const liveEngineLatencySeconds = (chain: PedalChain): number =>
  chainLatencySeconds(chain) + COMPRESSOR_SECONDS;

const chainLatencySeconds = (chain: PedalChain): number =>
  chain.reduce((sum, pedal) => sum + pedalLatencySeconds(pedal), 0);

const pedalLatencySeconds = ({ type, bypass }: PedalSlotModel): number =>
  type === "compressor" && !bypass ? COMPRESSOR_SECONDS : 0;

/** How much the device may hold back: as little as it can, or enough for a busy machine. */
export type AudioBufferMode = "low" | "standard";

/** What to ask the platform for: 0 is the smallest buffer that the device allows. */
export const latencyHintFor = (mode: AudioBufferMode): AudioContextLatencyCategory | number =>
  mode === "low" ? 0 : "interactive";
