import type {
  BeatModel,
  Chord,
  Finger,
  Fingering,
  GraceModel,
  NoteModel,
  NoteValue,
  StringNoteModel,
} from "@quavrelle/model";

/** A string, 1 the highest, and the fret on it. */
export type Position = readonly [string: number, fret: number];

/** Positions from the shortest way to write them: "5/0 4/2" is an open string and a second fret. */
export const positions = (text: string): readonly Position[] =>
  text.split(" ").map((place) => {
    const [string, fret] = place.split("/").map(Number);
    return [string!, fret!];
  });

/** What a beat carries beside its length and its notes. */
export type BeatExtras = Omit<BeatModel, "duration" | "notes" | "isRest">;
export type StringExtras = Omit<StringNoteModel, "string" | "fret">;

export const stringNote = ([string, fret]: Position, extras?: StringExtras): StringNoteModel => ({
  string,
  fret,
  ...extras,
});

export const noteBeat = (
  position: Position,
  duration: NoteValue,
  extras?: StringExtras,
  beatExtras?: BeatExtras,
): BeatModel => ({ duration, ...beatExtras, notes: [stringNote(position, extras)] });

/** Several strings at once, all played alike; the positions may come in any order. */
export const chordBeat = (
  places: readonly Position[],
  duration: NoteValue,
  extras?: StringExtras,
  beatExtras?: BeatExtras,
): BeatModel => ({
  duration,
  ...beatExtras,
  notes: places.map((position) => stringNote(position, extras)).sort(byString),
});

export const byString = (a: NoteModel, b: NoteModel): number => a.string! - b.string!;

/** A run in which each note leads on by a hammer-on or pull-off while the next one is on its string. */
export const slurred = (places: readonly Position[], duration: NoteValue): readonly BeatModel[] =>
  places.map((place, index) => {
    const isSlurred = places[index + 1]?.[0] === place[0];
    return noteBeat(place, duration, isSlurred ? { hammerPullToNext: true } : undefined);
  });

const LEFT_FINGERS = { 1: "index", 2: "middle", 3: "annular", 4: "little" } as const satisfies Record<
  number,
  Finger
>;
const RIGHT_FINGERS = { p: "thumb", i: "index", m: "middle", a: "annular" } as const satisfies Record<
  string,
  Finger
>;

/** The fingers of a note, as guitarists write them; one of the two may be left out. */
export function fingered(
  left?: keyof typeof LEFT_FINGERS,
  right?: keyof typeof RIGHT_FINGERS,
  extras?: StringExtras,
): StringExtras {
  const fingering: Fingering = {
    ...(left && { left: LEFT_FINGERS[left] }),
    ...(right && { right: RIGHT_FINGERS[right] }),
  };
  return { ...extras, fingering };
}

const GRACE_LINKS = {
  hammer: { hammerPullToNext: true },
  slide: { slide: { out: "legato" } },
} as const;

/** A note before the beat that may lead into it by a hammer-on or a slide. */
export const graceNote = ([string, fret]: Position, kind?: keyof typeof GRACE_LINKS): GraceModel => ({
  type: "beforeBeat",
  duration: "eighth",
  notes: [{ string, fret, ...(kind && GRACE_LINKS[kind]) }],
});

/** A chord with its diagram: a fret for each string from the highest on, −1 where it is not played. */
export const chordName = (name: string, strings: readonly number[], firstFret = 1): Chord => ({
  name,
  strings,
  ...(firstFret !== 1 && { firstFret }),
});
