import type { EngineMessageBatch } from "../../contracts/index.ts";
import { PedalboardEngine, type PedalboardEngineOptions } from "./pedalboard-engine.ts";

export interface OfflineRenderOptions {
  readonly seconds: number;
  readonly sampleRate: number;
  readonly createContext: (channels: number, length: number, sampleRate: number) => OfflineAudioContext;
  readonly engineOptions?: PedalboardEngineOptions | undefined;
  readonly prepare: (engine: PedalboardEngine) => void;
  /** Asked again and again, with a position that moves on; `engineTime` is the engine's clock there. */
  readonly advance: (position: number, engineTime: number) => readonly EngineMessageBatch[];
  readonly isCancelled?: (() => boolean) | undefined;
  /** 0 to 1. */
  readonly onProgress?: ((fraction: number) => void) | undefined;
}

export type StereoSamples = readonly [left: Float32Array<ArrayBuffer>, right: Float32Array<ArrayBuffer>];

/** Rendered and dropped: the compressors of a new engine need a third of a second to come to full level. */
const PRE_ROLL_SECONDS = 0.5;

const STEP_SECONDS = 0.05;
const STEPS_BETWEEN_RESTS = 20;

/**
 * Plays into memory instead of the speakers, as fast as the machine can. Null when it was cancelled: then the
 * context stands still, and whoever made it lets it go.
 */
export async function renderOffline({
  seconds,
  sampleRate,
  createContext,
  engineOptions,
  prepare,
  advance,
  isCancelled = () => false,
  onProgress,
}: OfflineRenderOptions): Promise<StereoSamples | null> {
  const total = PRE_ROLL_SECONDS + seconds;
  const context = createContext(2, Math.max(1, Math.round(total * sampleRate)), sampleRate);
  const engine = new PedalboardEngine({ ...engineOptions, createContext: () => context, autoResume: false });
  prepare(engine);
  await engine.enable();
  engine.prepare();

  const feed = (position: number) => {
    for (const { messages, atTime } of advance(position, position + PRE_ROLL_SECONDS))
      engine.handleMessages(messages, atTime);
  };
  feed(0);

  const stopAt = (step: number) =>
    step * STEP_SECONDS < total - 0.001 ? context.suspend(step * STEP_SECONDS) : null;
  let stop = stopAt(1);
  const rendering = context.startRendering();
  for (let step = 1; stop; step++) {
    await Promise.race([stop, rendering]);
    if (isCancelled()) return null;
    const position = step * STEP_SECONDS - PRE_ROLL_SECONDS;
    if (position > 0) feed(position);
    if (step % STEPS_BETWEEN_RESTS === 0) engine.restWhenSilent();
    onProgress?.((step * STEP_SECONDS) / total);
    stop = stopAt(step + 1);
    await context.resume();
  }
  const rendered = await rendering;
  onProgress?.(1);
  const first = Math.round(PRE_ROLL_SECONDS * sampleRate);
  return [rendered.getChannelData(0).slice(first), rendered.getChannelData(1).slice(first)];
}
