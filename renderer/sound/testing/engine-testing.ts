import type { EngineMessage, EngineMessageBatch } from "@quavrelle/sequence";
import { PedalboardEngine, type PedalboardEngineOptions } from "../engine/pedalboard-engine.ts";

export const SAMPLE_RATE = 48_000;

/** What is due at a time, or what is done to the engine then. */
type Moment = readonly [at: number, what: EngineMessage | ((engine: PedalboardEngine) => void)];

interface PlayOptions {
  readonly seconds?: number;
  readonly prepare?: (engine: PedalboardEngine) => void;
  readonly engineOptions?: PedalboardEngineOptions;
}

const HANDED_OVER_AHEAD_SECONDS = 0.12;

/** What the engine makes of messages that it gets a little ahead of their times, as in playback: both channels. */
export async function play(
  moments: readonly Moment[],
  { seconds = 1, prepare, engineOptions }: PlayOptions = {},
) {
  let engine: PedalboardEngine;
  const waiting = [...moments];
  return renderOffline({
    seconds,
    engineOptions,
    prepare(created) {
      engine = created;
      prepare?.(created);
    },
    advance: (position, engineTime) =>
      waiting
        .filter(([at, what]) => at <= position + (typeof what === "function" ? 0 : HANDED_OVER_AHEAD_SECONDS))
        .flatMap((moment) => {
          waiting.splice(waiting.indexOf(moment), 1);
          const [at, what] = moment;
          if (typeof what !== "function") return { atTime: engineTime + at - position, messages: [what] };
          what(engine);
          return [];
        }),
  });
}

interface OfflineRenderOptions {
  readonly seconds: number;
  readonly engineOptions?: PedalboardEngineOptions | undefined;
  readonly prepare: (engine: PedalboardEngine) => void;
  /** Asked again and again, with a position that moves on; `engineTime` is the engine's clock there. */
  readonly advance: (position: number, engineTime: number) => readonly EngineMessageBatch[];
}

type StereoSamples = readonly [left: Float32Array<ArrayBuffer>, right: Float32Array<ArrayBuffer>];

/** Rendered and dropped: the compressors of a new engine need a third of a second to come to full level. */
const PRE_ROLL_SECONDS = 0.5;

const STEP_SECONDS = 0.05;
const STEPS_BETWEEN_RESTS = 20;

/** Plays into memory instead of the speakers, as fast as the machine can. */
async function renderOffline({
  seconds,
  engineOptions,
  prepare,
  advance,
}: OfflineRenderOptions): Promise<StereoSamples> {
  const total = PRE_ROLL_SECONDS + seconds;
  const context = new OfflineAudioContext(2, Math.round(total * SAMPLE_RATE), SAMPLE_RATE);
  const engine = new PedalboardEngine({ ...engineOptions, createContext: () => context, autoResume: false });
  prepare(engine);
  await engine.enable();
  engine.prepare();

  const feed = (position: number) => {
    for (const { messages, atTime } of advance(position, position + PRE_ROLL_SECONDS))
      engine.handleMessages(messages, atTime);
    // Pedals of a changed sound would else be built at any moment, and no two files be equal.
    engine.prepare();
  };
  feed(0);

  const stopAt = (step: number) =>
    step * STEP_SECONDS < total - 0.001 ? context.suspend(step * STEP_SECONDS) : null;
  let stop = stopAt(1);
  const rendering = context.startRendering();
  for (let step = 1; stop; step++) {
    await Promise.race([stop, rendering]);
    const position = step * STEP_SECONDS - PRE_ROLL_SECONDS;
    if (position > 0) feed(position);
    if (step % STEPS_BETWEEN_RESTS === 0) engine.restWhenSilent();
    stop = stopAt(step + 1);
    await context.resume();
  }
  const rendered = await rendering;
  const first = Math.round(PRE_ROLL_SECONDS * SAMPLE_RATE);
  return [rendered.getChannelData(0).slice(first), rendered.getChannelData(1).slice(first)];
}

export const noteOn = (
  voiceId: string,
  midiKey: number,
  more: { velocity?: number; articulation?: object } = {},
) => ({ kind: "noteOn", voiceId, midiKey, velocity: 0.7, ...more }) as const;
export const noteOff = (voiceId: string) => ({ kind: "noteOff", voiceId }) as const;
export const bend = (voiceId: string, semitones: number) =>
  ({ kind: "pitchBend", voiceId, semitones }) as const;
export const drumHit = (drum: number, velocity = 1, trackIndex = 0) =>
  ({ kind: "drumHit", drum, velocity, trackIndex }) as const;

/** Decibels of the samples' RMS between two times. */
export function levelOf(samples: Float32Array, from: number, to: number): number {
  const part = samples.subarray(Math.round(from * SAMPLE_RATE), Math.round(to * SAMPLE_RATE));
  return 10 * Math.log10(part.reduce((sum, sample) => sum + sample * sample, 0) / part.length);
}

/** When something is first heard, in seconds. Amplifiers ring a little ahead, 40 dB below the loudest. */
export function onsetOf(samples: Float32Array): number {
  const loudest = samples.reduce((highest, sample) => Math.max(highest, Math.abs(sample)), 0);
  return samples.findIndex((sample) => Math.abs(sample) > loudest / 100) / SAMPLE_RATE;
}

/** How many cents the samples between two times lie off a MIDI key; at most 50 are found. */
export function centsOff(samples: Float32Array, midiKey: number, from: number, to: number): number {
  const part = samples.subarray(Math.round(from * SAMPLE_RATE), Math.round(to * SAMPLE_RATE));
  const strengthAt = (cents: number) => {
    const step = (2 * Math.PI * 440 * 2 ** ((midiKey - 69 + cents / 100) / 12)) / SAMPLE_RATE;
    let real = 0;
    let imaginary = 0;
    part.forEach((sample, index) => {
      const windowed = sample * (1 - Math.cos((2 * Math.PI * index) / part.length));
      real += windowed * Math.cos(step * index);
      imaginary += windowed * Math.sin(step * index);
    });
    return Math.hypot(real, imaginary);
  };
  const strongestOf = (candidates: readonly number[]) =>
    candidates.reduce((best, cents) => (strengthAt(cents) > strengthAt(best) ? cents : best));
  const around = (center: number, step: number) =>
    Array.from({ length: 11 }, (_, index) => center + (index - 5) * step);
  return strongestOf(around(strongestOf(around(strongestOf(around(0, 10)), 2)), 0.4));
}
