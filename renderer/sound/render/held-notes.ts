import { letGo, QUANTUM } from "../nodes.ts";
import { createInstrumentVoiceSource } from "../voices/oscillator-source.ts";
import { clockFrom, RELEASE_SECONDS, SAMPLE_RATE, type TrackScore } from "./score.ts";
import type { Samples, TrackSound } from "./stretch.ts";

/** A note that rings into a piece of the song is played there from its beginning. For longer ones that takes too much. */
const HELD_SECONDS = 20;

/** The long notes of one track, played once. Each piece of the song takes what it needs of their sound. */
export class HeldNotes {
  readonly #track: number;
  readonly #from: number;
  readonly #samples: Samples;

  private constructor(track: number, from: number, samples: Samples) {
    this.#track = track;
    this.#from = from;
    this.#samples = samples;
  }

  /** Null for a track without such notes; otherwise they are taken out of its score. */
  static async takenFrom(
    { notes }: TrackScore,
    track: number,
    createContext: (frames: number) => OfflineAudioContext,
  ): Promise<HeldNotes | null> {
    const isLong = ({ request, recipe, endsAt }: TrackScore["notes"][number]) =>
      recipe !== null && endsAt < Number.POSITIVE_INFINITY && endsAt - request.atTime > HELD_SECONDS;
    const held = notes.filter(isLong);
    if (held.length === 0) return null;
    notes.splice(0, notes.length, ...notes.filter((note) => !isLong(note)));

    const quantumAt = (seconds: number) => Math.floor((seconds * SAMPLE_RATE) / QUANTUM) * QUANTUM;
    const from = quantumAt(Math.min(...held.map(({ request }) => request.atTime)));
    const end = quantumAt(Math.max(...held.map(({ endsAt }) => endsAt)) + RELEASE_SECONDS);
    const context = createContext(end - from);
    const instruments = createInstrumentVoiceSource(context, () => context.destination);
    const clock = clockFrom(from);
    for (const { request, recipe, moves } of held) {
      const voice = instruments.start({ ...request, atTime: clock(request.atTime) }, recipe!);
      for (const move of moves) move(voice, clock);
    }
    const rendered = await context.startRendering();
    // Before it has its place in the mix, both sides are the same.
    letGo(rendered.getChannelData(1));
    return new HeldNotes(track, from, rendered.getChannelData(0));
  }

  /** What sounds of them between two frames. */
  read(from: number, to: number): readonly TrackSound[] {
    const start = Math.max(from, this.#from);
    const end = Math.min(to, this.#from + this.#samples.length);
    if (end <= start) return [];
    const samples = this.#samples.slice(start - this.#from, end - this.#from);
    return [{ track: this.#track, from: start, channels: [samples], input: "instrument" }];
  }

  dispose(): void {
    letGo(this.#samples);
  }
}
