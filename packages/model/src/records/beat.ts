import type { NoteValue } from "../time/ticks.ts";
import type { GraceNoteModel, NoteModel } from "./note.ts";

/** One rhythmic event of a voice: the notes struck together, or a rest. */
export interface BeatModel {
  readonly duration: NoteValue;
  /** Empty exactly when `isRest`. */
  readonly notes: readonly NoteModel[];
  /** Absent: 0. */
  readonly dots?: 1 | 2;
  readonly tuplet?: Tuplet;
  /** Absent: "f", or that of the voice with which its own goes; `dynamicsAt` tells. */
  readonly dynamics?: Dynamics;
  /** At a rest: how loud the next note that is written there shall be. Its `dynamics` may be those of a note that is gone. */
  readonly chosenDynamics?: Dynamics;
  /** Free text above the beat. */
  readonly text?: string;
  readonly chord?: Chord;
  /** One syllable for each line of lyrics. */
  readonly lyrics?: readonly string[];
  readonly strum?: Strum;
  readonly pickStroke?: PickStroke;
  readonly tremoloPicking?: NoteValue;
  readonly slap?: true;
  readonly pop?: true;
  readonly tap?: true;
  readonly fade?: Fade;
  /** The hairpin under the beat: one with those beside it that have the same. */
  readonly crescendo?: Crescendo;
  readonly wah?: Wah;
  readonly golpe?: Golpe;
  readonly rasgueado?: Rasgueado;
  readonly barre?: Barre;
  /** Drawn as a rhythm slash. */
  readonly slashed?: true;
  readonly whammy?: Whammy;
  readonly ottava?: Ottava;
  readonly deadSlapped?: true;
  /** A box with the elapsed time is shown at the beat. */
  readonly showTimer?: true;
  readonly timer?: number;
  /** The stem direction that the user chose. */
  readonly beamDirection?: StemDirection;
  /** The stem direction of an imported file. It holds only for the pitches it came with. */
  readonly computedBeamDirection?: StemDirection;
  readonly beamingMode?: BeamingMode;
  /** Turns the automatic stem direction round. */
  readonly invertBeamDirection?: true;
  readonly isRest?: true;
  readonly grace?: GraceModel;
}

/** Whether nothing but silence is lost with the beat: it has no text, chord or the like. */
export const isPlainRest = (beat: BeatModel): boolean =>
  beat.isRest === true && Object.keys(beat).every((field) => SILENCE.has(field));

/** How the notes of a beat are played. It goes with the last of them, and says nothing at a rest. */
export const PLAYING_FIELDS = [
  "strum",
  "pickStroke",
  "tremoloPicking",
  "slap",
  "pop",
  "tap",
  "fade",
  "wah",
  "golpe",
  "rasgueado",
  "slashed",
  "whammy",
] as const satisfies readonly (keyof BeatModel)[];

/** What is held over beats, rests between the notes included. */
export const HELD_FIELDS = ["crescendo", "ottava", "barre"] as const satisfies readonly (keyof BeatModel)[];

/** What is written at a beat and not played. It also stands over the sign of a bar that repeats others. */
export const WORD_FIELDS = ["chord", "lyrics", "text"] as const satisfies readonly (keyof BeatModel)[];

/** What a rest may have and still be plain, with the stems and beams that files give to rests, too. */
const SILENCE: ReadonlySet<string> = new Set([
  ...PLAYING_FIELDS,
  ...HELD_FIELDS,
  "duration",
  "notes",
  "dots",
  "tuplet",
  "isRest",
  "dynamics",
  "chosenDynamics",
  "timer",
  "beamDirection",
  "computedBeamDirection",
  "beamingMode",
  "invertBeamDirection",
] satisfies readonly (keyof BeatModel)[]);

/** The grace notes of a beat: a first step and, in a run, further ones. */
export interface GraceModel {
  readonly type: GraceType;
  /** The first step; at least one note. */
  readonly notes: readonly GraceNoteModel[];
  /** How every step is drawn. In a run it follows the number of steps: `graceDurationFor`. */
  readonly duration: NoteValue;
  /** The first step's stem direction in an imported file. */
  readonly computedBeamDirection?: StemDirection;
  /** The further steps; never empty. */
  readonly run?: readonly GraceStepModel[];
}

/** A further step of a run of grace notes. */
export interface GraceStepModel {
  readonly notes: readonly GraceNoteModel[];
  readonly computedBeamDirection?: StemDirection;
}

export const GRACE_TYPES = ["beforeBeat", "onBeat"] as const;

/** "beforeBeat" takes its time from the previous beat, "onBeat" from its own. */
export type GraceType = (typeof GRACE_TYPES)[number];

/** The beat lasts its plain length × denominator / numerator: 3 and 2 make a triplet. */
export interface Tuplet {
  readonly numerator: number;
  readonly denominator: number;
}

export const DYNAMICS = ["ppp", "pp", "p", "mp", "mf", "f", "ff", "fff"] as const;

export type Dynamics = (typeof DYNAMICS)[number];

/** A chord name with its diagram. */
export interface Chord {
  /** May be empty. */
  readonly name: string;
  /** The diagram's top fret, from 2. Absent: the diagram starts at the nut. */
  readonly firstFret?: number;
  /** The fret on each string, highest string first; −1: not played. */
  readonly strings?: readonly number[];
  /** The frets that carry a barre. */
  readonly barreFrets?: readonly number[];
  readonly showName?: false;
  readonly showDiagram?: false;
  readonly showFingering?: false;
}

export interface Strum {
  readonly direction: StrumDirection;
  readonly speed: StrumSpeed;
}

export const STRUM_DIRECTIONS = ["down", "up", "arpeggioDown", "arpeggioUp"] as const;

export type StrumDirection = (typeof STRUM_DIRECTIONS)[number];

export const STRUM_SPEEDS = ["fast", "slow"] as const;

export type StrumSpeed = (typeof STRUM_SPEEDS)[number];

export const PICK_STROKES = ["down", "up"] as const;

export type PickStroke = (typeof PICK_STROKES)[number];

export const OTTAVAS = ["8va", "15ma", "8vb", "15mb"] as const;

export type Ottava = (typeof OTTAVAS)[number];

export const FADES = ["fadeIn", "fadeOut", "volumeSwell"] as const;

export type Fade = (typeof FADES)[number];

export const CRESCENDOS = ["crescendo", "decrescendo"] as const;

export type Crescendo = (typeof CRESCENDOS)[number];

export const WAHS = ["open", "closed"] as const;

export type Wah = (typeof WAHS)[number];

export const GOLPES = ["thumb", "finger"] as const;

export type Golpe = (typeof GOLPES)[number];

export const RASGUEADOS = [
  "ii",
  "mi",
  "miiTriplet",
  "miiAnapaest",
  "pmpTriplet",
  "pmpAnapaest",
  "peiTriplet",
  "peiAnapaest",
  "paiTriplet",
  "paiAnapaest",
  "amiTriplet",
  "amiAnapaest",
  "ppp",
  "amii",
  "amip",
  "eami",
  "eamii",
  "peami",
] as const;

export type Rasgueado = (typeof RASGUEADOS)[number];

export interface Barre {
  readonly fret: number;
  /** Absent: a full barre. */
  readonly shape?: "half";
}

export interface Whammy {
  readonly type: WhammyType;
  readonly points: readonly WhammyPoint[];
}

export const WHAMMY_TYPES = ["dive", "dip", "hold", "predive", "prediveDive", "custom"] as const;

export type WhammyType = (typeof WHAMMY_TYPES)[number];

export interface WhammyPoint {
  /** 0 to 60 across the beat, never falling along the list. */
  readonly offset: number;
  /** −32 to 32 quarter tones. */
  readonly value: number;
}

export const STEM_DIRECTIONS = ["up", "down"] as const;

export type StemDirection = (typeof STEM_DIRECTIONS)[number];

export const BEAMING_MODES = [
  "forceMergeWithNext",
  "forceSplitToNext",
  "forceSplitOnSecondaryToNext",
] as const;

export type BeamingMode = (typeof BEAMING_MODES)[number];
