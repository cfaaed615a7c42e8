import type { BeatModel, NoteModel } from "@quavrelle/model";

/*
 * What a note or beat has beyond its place in the music, as words: the kind of technique and, where it can
 * change, its value behind a colon.
 */

type Tokens = readonly string[];

/** The word where there is a value, with the value behind it when it is a text or number. */
function token(kind: string, value: unknown): Tokens {
  if (value === undefined || value === false || value === "") return [];
  return [typeof value === "string" || typeof value === "number" ? `${kind}:${value}` : kind];
}

export const noteTokens = (note: NoteModel, isAutoLetRing: boolean): Tokens => [
  ...token("tie", note.tiedToPrevious),
  ...token("hammer", note.hammerPullToNext),
  ...token("slide", note.slide),
  ...token("bend", note.bend?.type),
  ...token("vibrato", note.vibrato),
  ...token("dead", note.isDead),
  ...token("ghost", note.isGhost),
  ...token("palmMute", note.isPalmMute),
  ...token("letRing", note.isLetRing || isAutoLetRing),
  ...token("accent", note.accent),
  ...token("staccato", note.isStaccato),
  ...token("tapping", note.isTapping),
  ...token("harmonic", note.harmonic?.type),
  ...token("trill", note.trill),
  ...token("fingering:left", note.fingering?.left),
  ...token("fingering:right", note.fingering?.right),
];

export const beatTokens = (beat: BeatModel): Tokens => [
  ...token("tuplet", beat.tuplet && `${beat.tuplet.numerator}:${beat.tuplet.denominator}`),
  ...token("dots", beat.dots),
  ...token("dynamics", beat.dynamics),
  ...token("text", Boolean(beat.text)),
  ...token("chord", beat.chord && (beat.chord.strings?.length ? "diagram" : "name")),
  ...token("lyrics", Boolean(beat.lyrics?.length)),
  ...token("strum", beat.strum?.direction),
  ...token("pickStroke", beat.pickStroke),
  ...token("tremolo", beat.tremoloPicking && true),
  ...token("grace", beat.grace),
  ...token("whammy", beat.whammy?.type),
  ...token("ottava", beat.ottava),
];

/** The kinds of those that are missing or changed, each once. */
export const lostKinds = (before: Tokens, after: Tokens): readonly string[] => [
  ...new Set(before.filter((word) => !after.includes(word)).map((word) => word.split(":")[0]!)),
];
