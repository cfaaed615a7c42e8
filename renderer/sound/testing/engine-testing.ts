import type { EngineMessage } from "@quavrelle/sequence";
import type { PedalboardEngine, PedalboardEngineOptions } from "../engine/pedalboard-engine.ts";
import { renderOffline } from "../render-song.ts";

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
  const rendered = await renderOffline({
    seconds,
    sampleRate: SAMPLE_RATE,
    createContext: (channels, length, rate) => new OfflineAudioContext(channels, length, rate),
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
  return rendered!;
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
