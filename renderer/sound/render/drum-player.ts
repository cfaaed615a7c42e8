import type { StringKernel } from "../kernel/string-kernel.ts";
import { CHOKE_TAIL_SECONDS, CHOKE_TIME_CONSTANT, type DrumStroke, HI_HATS } from "../voices/drum-strokes.ts";
import { END_SECONDS, END_TIME_CONSTANT } from "../voices/node-voices.ts";

export interface DrumHit extends DrumStroke {
  /** Seconds from the first frame. */
  readonly at: number;
}

type Stereo = readonly [left: Float32Array, right: Float32Array];

interface RingingHit extends DrumHit {
  /** How loud it is on either side. */
  readonly levels: readonly [left: number, right: number];
  /** When the next hi-hat ends this one. */
  readonly chokedAt: number;
}

/** Adds up the hits of one track as the drum machine plays them: each at its own time, which lies between frames. */
export class DrumPlayer {
  readonly #kernel: StringKernel;
  readonly #sampleRate: number;
  readonly #sounds = new Map<string, Float32Array>();
  /** In the order of their times. Those that have ended are gone. */
  #hits: readonly RingingHit[];

  constructor(kernel: StringKernel, sampleRate: number, hits: readonly DrumHit[]) {
    this.#kernel = kernel;
    this.#sampleRate = sampleRate;
    const hats = hits.filter(isHiHat);
    const next = new Map(hats.map((hat, index) => [hat, hats[index + 1]?.at]));
    this.#hits = hits.map((hit) => {
      const angle = ((hit.pan + 1) * Math.PI) / 4;
      const levels = [hit.gain * Math.cos(angle), hit.gain * Math.sin(angle)] as const;
      return { ...hit, levels, chokedAt: next.get(hit) ?? Number.POSITIVE_INFINITY };
    });
  }

  /** Adds what sounds from a frame on to both channels. To be asked for one stretch after the other. */
  render(channels: Stereo, start: number): void {
    const end = start + channels[0].length;
    this.#hits = this.#hits.filter(
      (hit) => hit.at * this.#sampleRate >= end || this.#add(hit, channels, start),
    );
  }

  /** Gives whether the hit rings on. */
  #add({ at, levels, chokedAt, ...hit }: RingingHit, [left, right]: Stereo, start: number): boolean {
    const sound = this.#soundOf(hit);
    const rate = this.#sampleRate;
    const first = Math.ceil(at * rate);
    /** How far the first frame lies behind the beginning of the sound. */
    const offset = first - at * rate;
    const chokedFrom = chokedAt * rate;
    const end = Math.min(first + sound.length - 1, Math.ceil(chokedFrom + CHOKE_TAIL_SECONDS * rate));
    const last = Math.min(end, start + left.length);
    for (let frame = Math.max(first, start); frame < last; frame += 1) {
      const before = sound[frame - first]!;
      const after = sound[frame - first + 1]!;
      const level = frame < chokedFrom ? 1 : chokedLevel(frame / rate - chokedAt);
      const sample = level * (before + offset * (after - before));
      left[frame - start]! += levels[0] * sample;
      right[frame - start]! += levels[1] * sample;
    }
    return end > last;
  }

  #soundOf({ drum, velocity, seed }: Pick<DrumStroke, "drum" | "velocity" | "seed">): Float32Array {
    const name = `${drum}:${velocity}:${seed}`;
    const sampleRate = this.#sampleRate;
    const sound = this.#sounds.get(name) ?? this.#kernel.drumHit({ sampleRate, drum, velocity, seed });
    this.#sounds.set(name, sound);
    return sound;
  }
}

const isHiHat = ({ drum }: DrumHit): boolean => HI_HATS.includes(drum);

/** How loud a hi-hat still is so many seconds after the next one. */
function chokedLevel(seconds: number): number {
  const endsAfter = CHOKE_TAIL_SECONDS - END_SECONDS;
  const fading = Math.exp(-Math.min(seconds, endsAfter) / CHOKE_TIME_CONSTANT);
  return seconds <= endsAfter ? fading : fading * Math.exp((endsAfter - seconds) / END_TIME_CONSTANT);
}
