import {
  type BeatModel,
  durationTicks,
  type NoteModel,
  type Ornament,
  pitchClass,
  TICKS_PER_QUARTER,
} from "@quavrelle/model";
import { RASGUEADO_PATTERNS } from "./rasgueado.ts";
import { offsetOf, strumOffsets } from "./strum.ts";
import { softened } from "./velocity.ts";

/** One of the sounds that a written note is played as. */
export interface Strike {
  readonly start: number;
  readonly length: number;
  readonly key: number;
  readonly velocity: number;
}

/** A note that may be played as several strikes, with the one strike that it would be otherwise. */
interface StrikableNote extends Strike {
  readonly beat: BeatModel;
  readonly note: NoteModel;
  /** How long its beat is played. */
  readonly playTicks: number;
  /** Where trills and tremolos end: with the last note tied to it. */
  readonly repeatEnd: number;
  /** The key of the trill; undefined without one. */
  readonly trillKey: number | undefined;
}

/** Semitones to the upper neighbour of each pitch class, C first. The lower one is always a semitone away. */
const UPPER_NEIGHBOUR_STEPS = [2, 2, 2, 1, 1, 2, 2, 2, 2, 2, 1, 1] as const;

/** A strike shorter than this is left out. */
const SHORTEST_TICKS = 10;

const TURN_TICKS = 80;
const MORDENT_TICKS = 120;

/** Whether the note is played as several strikes. */
export const hasReplacingEffect = (beat: BeatModel, note: NoteModel): boolean =>
  beat.rasgueado !== undefined ||
  note.ornament !== undefined ||
  note.trill !== undefined ||
  beat.tremoloPicking !== undefined;

/** Whether these strikes go on to the end of the notes tied to it: those of a trill or a tremolo do. */
export const isRepeated = (beat: BeatModel, note: NoteModel): boolean =>
  !beat.rasgueado && !note.ornament && hasReplacingEffect(beat, note);

/** The strikes that a note is played as; itself when nothing replaces it. */
export function expandedStrikes(played: StrikableNote): readonly Strike[] {
  const { beat, note, key, trillKey } = played;
  if (beat.rasgueado) return rasgueadoStrikes(played, RASGUEADO_PATTERNS[beat.rasgueado]);
  if (note.ornament) return ornamentStrikes(played, note.ornament);
  if (note.trill && trillKey !== undefined) {
    return strikeSeries(played, durationTicks(note.trill.speed), (index) =>
      index % 2 === 0 ? key : trillKey,
    );
  }
  if (beat.tremoloPicking) {
    const plainTicks = durationTicks(beat.duration);
    const speed = (TICKS_PER_QUARTER / plainTicks) * (played.playTicks / plainTicks);
    return strikeSeries(played, durationTicks(beat.tremoloPicking) * speed, () => key);
  }
  return [played];
}

/** The strokes share the beat; the last one sounds on where the note is tied. */
function rasgueadoStrikes(
  { beat, note, start, playTicks, repeatEnd, key, velocity }: StrikableNote,
  pattern: (typeof RASGUEADO_PATTERNS)[keyof typeof RASGUEADO_PATTERNS],
): readonly Strike[] {
  const ticksPerRatio = playTicks / pattern.reduce((sum, { ratio }) => sum + ratio, 0);
  let next = start;
  return pattern.map(({ ratio, direction }, index) => {
    const length = ratio * ticksPerRatio;
    const delay = direction ? offsetOf(strumOffsets(beat, direction === "down", length / 4), note) : 0;
    const strikeStart = next + delay;
    next += length;
    const end = index === pattern.length - 1 ? Math.max(next, repeatEnd) : next;
    return { start: strikeStart, length: end - strikeStart, key, velocity };
  });
}

/** The keys before the main note, and the length of each beside a quarter note. */
function ornamentShape(ornament: Ornament, key: number): { readonly keys: readonly number[]; ticks: number } {
  const upper = key + UPPER_NEIGHBOUR_STEPS[pitchClass(key)]!;
  const lower = key - 1;
  switch (ornament) {
    case "turn":
      return { keys: [upper, key, lower], ticks: TURN_TICKS };
    case "invertedTurn":
      return { keys: [lower, key, upper], ticks: TURN_TICKS };
    case "upperMordent":
      return { keys: [key, upper], ticks: MORDENT_TICKS };
    case "lowerMordent":
      return { keys: [key, lower], ticks: MORDENT_TICKS };
  }
}

function ornamentStrikes(
  { start, length, key, velocity }: StrikableNote,
  ornament: Ornament,
): readonly Strike[] {
  const { keys, ticks } = ornamentShape(ornament, key);
  const each = ticks * Math.min(1, length / TICKS_PER_QUARTER);
  const lead = keys.length * each;
  return [
    ...keys.map((ornamentKey, index) => ({ start: start + index * each, length: each, key: ornamentKey })),
    { start: start + lead, length: length - lead, key },
  ].map((strike) => ({ ...strike, velocity: softened(velocity) }));
}

/** Equal strikes up to the end; the last one is cut there. */
function strikeSeries(
  { start, repeatEnd, velocity }: StrikableNote,
  step: number,
  keyOf: (index: number) => number,
): readonly Strike[] {
  const strikes: Strike[] = [];
  if (step <= 0) return strikes;
  // Tiny tuplets would otherwise make more strikes than a machine can hold.
  const length = Math.max(step, SHORTEST_TICKS);
  for (let tick = start; tick + SHORTEST_TICKS < repeatEnd; tick += length) {
    strikes.push({
      start: tick,
      length: Math.min(length, repeatEnd - tick),
      key: keyOf(strikes.length),
      velocity,
    });
  }
  return strikes;
}
