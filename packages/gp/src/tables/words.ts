import type {
  Accidental,
  BeamingMode,
  Clef,
  Crescendo,
  DIRECTION_TARGETS,
  Direction,
  Dynamics,
  Fade,
  FermataType,
  Finger,
  Golpe,
  GraceType,
  HarmonicType,
  NoteValue,
  Ornament,
  Ottava,
  PickStroke,
  Rasgueado,
  SimileMark,
  StemDirection,
  TripletFeel,
  Vibrato,
  Wah,
} from "@quavrelle/model";

/** What the file calls something and what the song calls it, to be read in either direction. */
export interface Words<Word extends string> {
  /** The song's word, or nothing for a text that the file can't mean. */
  read(text: string | null): Word | undefined;
  /** The file's text. */
  write(word: Word): string;
}

function words<Word extends string>(texts: Readonly<Record<Word, string>>): Words<Word> {
  const byText = new Map(Object.entries<string>(texts).map(([word, text]) => [text, word as Word]));
  return {
    read: (text) => (text === null ? undefined : byText.get(text)),
    write: (word) => texts[word],
  };
}

export const NOTE_VALUE_WORDS = words<NoteValue>({
  whole: "Whole",
  half: "Half",
  quarter: "Quarter",
  eighth: "Eighth",
  sixteenth: "16th",
  thirtySecond: "32nd",
  sixtyFourth: "64th",
});

// Bars

export const CLEF_WORDS = words<Clef>({ g2: "G2", f4: "F4", c3: "C3", c4: "C4", neutral: "Neutral" });

export const OTTAVA_WORDS = words<Ottava>({ "8va": "8va", "15ma": "15ma", "8vb": "8vb", "15mb": "15mb" });

export const SIMILE_MARK_WORDS = words<SimileMark>({
  simple: "Simple",
  firstOfDouble: "FirstOfDouble",
  secondOfDouble: "SecondOfDouble",
});

export const TRIPLET_FEEL_WORDS = words<TripletFeel>({
  triplet8th: "Triplet8th",
  triplet16th: "Triplet16th",
  dotted8th: "Dotted8th",
  dotted16th: "Dotted16th",
});

export const FERMATA_WORDS = words<FermataType>({ short: "Short", medium: "Medium", long: "Long" });

type DirectionTarget = (typeof DIRECTION_TARGETS)[number];

/** The places in the score that jumps lead to: "Target" elements. */
export const TARGET_WORDS = words<DirectionTarget>({
  fine: "Fine",
  segno: "Segno",
  segnoSegno: "SegnoSegno",
  coda: "Coda",
  doubleCoda: "DoubleCoda",
});

/** "Jump" elements. */
export const JUMP_WORDS = words<Exclude<Direction, DirectionTarget>>({
  daCapo: "DaCapo",
  daCapoAlCoda: "DaCapoAlCoda",
  daCapoAlDoubleCoda: "DaCapoAlDoubleCoda",
  daCapoAlFine: "DaCapoAlFine",
  dalSegno: "DaSegno",
  dalSegnoAlCoda: "DaSegnoAlCoda",
  dalSegnoAlDoubleCoda: "DaSegnoAlDoubleCoda",
  dalSegnoAlFine: "DaSegnoAlFine",
  dalSegnoSegno: "DaSegnoSegno",
  dalSegnoSegnoAlCoda: "DaSegnoSegnoAlCoda",
  dalSegnoSegnoAlDoubleCoda: "DaSegnoSegnoAlDoubleCoda",
  dalSegnoSegnoAlFine: "DaSegnoSegnoAlFine",
  daCoda: "DaCoda",
  daDoubleCoda: "DaDoubleCoda",
});

// Beats

export const DYNAMICS_WORDS = words<Dynamics>({
  ppp: "PPP",
  pp: "PP",
  p: "P",
  mp: "MP",
  mf: "MF",
  f: "F",
  ff: "FF",
  fff: "FFF",
});

export const GRACE_WORDS = words<GraceType>({ beforeBeat: "BeforeBeat", onBeat: "OnBeat" });

export const FADE_WORDS = words<Fade>({ fadeIn: "FadeIn", fadeOut: "FadeOut", volumeSwell: "VolumeSwell" });

export const CRESCENDO_WORDS = words<Crescendo>({ crescendo: "Crescendo", decrescendo: "Decrescendo" });

/** How fast the beat is struck, whatever its length: strokes through the stem, one for eighths. */
export const TREMOLO_WORDS = words<"eighth" | "sixteenth" | "thirtySecond">({
  eighth: "1/2",
  sixteenth: "1/4",
  thirtySecond: "1/8",
});

export const WAH_WORDS = words<Wah>({ open: "Open", closed: "Closed" });

export const GOLPE_WORDS = words<Golpe>({ finger: "Finger", thumb: "Thumb" });

/** Of strums and pick strokes. */
export const STROKE_WORDS = words<PickStroke>({ up: "Up", down: "Down" });

export const STEM_WORDS = words<StemDirection>({ up: "Upward", down: "Downward" });

export const RASGUEADO_WORDS = words<Rasgueado>({
  ii: "ii_1",
  mi: "mi_1",
  miiTriplet: "mii_1",
  miiAnapaest: "mii_2",
  pmpTriplet: "pmp_1",
  pmpAnapaest: "pmp_2",
  peiTriplet: "pei_1",
  peiAnapaest: "pei_2",
  paiTriplet: "pai_1",
  paiAnapaest: "pai_2",
  amiTriplet: "ami_1",
  amiAnapaest: "ami_2",
  ppp: "ppp_1",
  amii: "amii_1",
  amip: "amip_1",
  eami: "eami_1",
  eamii: "eamii_1",
  peami: "peami_1",
});

// Notes

export const VIBRATO_WORDS = words<Vibrato>({ slight: "Slight", wide: "Wide" });

export const FINGER_WORDS = words<Exclude<Finger, "noneOrDead">>({
  thumb: "P",
  index: "I",
  middle: "M",
  annular: "A",
  little: "C",
});

export const ORNAMENT_WORDS = words<Ornament>({
  turn: "Turn",
  invertedTurn: "InvertedTurn",
  upperMordent: "UpperMordent",
  lowerMordent: "LowerMordent",
});

export const ACCIDENTAL_WORDS = words<Accidental>({
  sharp: "#",
  flat: "b",
  doubleSharp: "x",
  doubleFlat: "bb",
});

/** In lower case: files differ in that. */
export const HARMONIC_WORDS = words<HarmonicType>({
  natural: "natural",
  artificial: "artificial",
  pinch: "pinch",
  tap: "tap",
  semi: "semi",
  feedback: "feedback",
});

/** The extended property and its value that ask for a way to beam. Of several, the first here counts. */
export const BEAMING_PROPERTIES: Readonly<Record<BeamingMode, readonly [id: string, value: number]>> = {
  forceSplitToNext: ["1124204546", 2],
  forceSplitOnSecondaryToNext: ["1124204552", 1],
  forceMergeWithNext: ["1124204546", 1],
};
