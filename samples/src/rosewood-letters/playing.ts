import type { BeatModel, Bend, NoteValue, StringNoteModel } from "@quavrelle/model";
import {
  type BeatExtras,
  byString,
  noteBeat,
  type Position,
  type StringExtras,
  slurred,
  stringNote,
  triplet,
} from "../writing/index.ts";
import { type ChordShape, chordOf } from "./shapes.ts";

/** A note of a chord: where it is played and, if it is not plain, how. */
type Tone = Position | readonly [position: Position, extras: StringExtras];

const isPosition = (tone: Tone): tone is Position => typeof tone[0] === "number";

const toneNote = (tone: Tone): StringNoteModel => (isPosition(tone) ? stringNote(tone) : stringNote(...tone));

export const hit = (duration: NoteValue, tones: readonly Tone[], extras?: BeatExtras): BeatModel => ({
  duration,
  ...extras,
  notes: tones.map(toneNote).sort(byString),
});

export const dead = (strings: readonly number[], fret: number): readonly Tone[] =>
  strings.map((string) => [[string, fret], { isDead: true }]);

/** The percussive stroke between chords and melody. */
export const chuck = (duration: NoteValue, strings: readonly number[], fret: number): BeatModel =>
  hit(duration, dead(strings, fret));

/** The shape, rolled from the lowest string up, with its diagram. */
export const roll = (shape: ChordShape, duration: NoteValue, extras?: BeatExtras): BeatModel =>
  hit(duration, shape.plucks, {
    strum: { direction: "arpeggioDown", speed: "fast" },
    chord: chordOf(shape),
    ...extras,
  });

/** Three quick notes in the time of an eighth. */
export const runUp = (...positions: readonly [Position, Position, Position]): readonly BeatModel[] =>
  positions.map((position) => triplet(noteBeat(position, "sixteenth")));

/** Plucks only where the string changes. The first beat can hold a bass note under the run. */
export const legatoRun = (
  places: readonly Position[],
  duration: NoteValue,
  wrap: (beat: BeatModel) => BeatModel = (beat) => beat,
  prefix: readonly Tone[] = [],
): readonly BeatModel[] => {
  const [first, ...others] = slurred(places, duration);
  const notes = [...first!.notes, ...prefix.map(toneNote)].sort(byString);
  return [{ ...first!, notes }, ...others].map(wrap);
};

/** Every note of the beat leads on by a hammer-on or pull-off. */
export const hammered = (beat: BeatModel): BeatModel => ({
  ...beat,
  notes: beat.notes.map((note) => ({ ...(note as StringNoteModel), ...hammer })),
});

export const naturalHarmonic = ([, fret]: Position): StringExtras => ({
  harmonic: { type: "natural", artificialKey: fret },
});
export const tappedHarmonic: StringExtras = { harmonic: { type: "tap", artificialKey: 12 } };
export const artificialHarmonic: StringExtras = { harmonic: { type: "artificial", artificialKey: 12 } };

export const hammer: StringExtras = { hammerPullToNext: true };
export const vibrato: StringExtras = { vibrato: "wide" };
export const fromAbove: StringExtras = { slide: { in: "fromAbove" }, ...vibrato };
export const fromBelow: StringExtras = { slide: { in: "fromBelow" } };
export const risingVibrato: StringExtras = { ...fromBelow, ...vibrato };

/** Rises by so many quarter tones until `offset`, out of 60, and stays there. */
const bend = (quarterTones: number, offset: number): Bend => ({
  type: "bend",
  points: [
    { offset: 0, quarterTones: 0 },
    { offset, quarterTones },
    { offset: 60, quarterTones },
  ],
});
export const quarterToneBend: StringExtras = { bend: bend(1, 15) };
export const halfToneBend: StringExtras = { bend: bend(2, 20) };
export const wholeToneBend: StringExtras = { bend: bend(4, 20) };
