import type { Accent, NoteValue, SlideIn, SlideOut } from "@quavrelle/model";

/** The extended properties of master bars, bars and beats, by number. */
export const X_PROPERTIES = {
  /** How many of the beaming rule's steps make a whole note. */
  beamingUnit: "1124139010",
  masterBarScale: "1124073984",
  barScale: "1124139520",
  /** How long a strum takes, in the file's ticks. Arpeggios have a property of their own. */
  brushDuration: "687935489",
  arpeggioDuration: "687931393",
  invertBeam: "1124204545",
  /** How long each note of a trill lasts, in the file's ticks. */
  trillSpeed: "688062467",
} as const;

/** The extended property of a beaming rule's group, of which a rule has at most 32. */
export const BEAMING_GROUP_BASE = 1124139264;
export const MAX_BEAMING_GROUPS = 32;

/** Strums that take longer are slow. */
export const SLOW_BRUSH = 60;

/** Note values by how many of them make a whole note. */
export const NOTE_VALUE_NUMBERS: ReadonlyMap<number, NoteValue> = new Map([
  [1, "whole"],
  [2, "half"],
  [4, "quarter"],
  [8, "eighth"],
  [16, "sixteenth"],
  [32, "thirtySecond"],
  [64, "sixtyFourth"],
]);

const numbersByValue = new Map([...NOTE_VALUE_NUMBERS].map(([number, value]) => [value, number]));

/** How many of a note value make a whole note; undefined without one. */
export const noteValueNumber = (value: NoteValue | undefined): number | undefined =>
  value && numbersByValue.get(value);

/** The quarter notes in each unit that a tempo may count. */
export const TEMPO_UNITS: ReadonlyMap<number, number> = new Map([
  [1, 0.5],
  [2, 1],
  [3, 1.5],
  [4, 2],
  [5, 3],
]);

/** The bits of a slide's flags. */
export const SLIDE_OUT_FLAGS = {
  shift: 1,
  legato: 2,
  outDown: 4,
  outUp: 8,
  pickSlideDown: 64,
  pickSlideUp: 128,
} as const satisfies Record<SlideOut, number>;
export const SLIDE_IN_FLAGS = { fromBelow: 16, fromAbove: 32 } as const satisfies Record<SlideIn, number>;

/** The bits of a note's accent. */
export const STACCATO_FLAG = 1;
export const ACCENT_FLAGS = { heavy: 4, normal: 8, tenuto: 16 } as const satisfies Record<Accent, number>;

/** Bends and whammies count hundredths of a whole tone and of the beat; the song quarter tones and sixtieths. */
export const CURVE_VALUE_UNIT = 25;
export const CURVE_OFFSET_UNIT = 0.6;

/** So many ticks make a quarter note in the file's durations of trills and strums. */
export const FILE_TICKS_PER_QUARTER = 480;
