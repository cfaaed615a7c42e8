import type { NoteValue } from "../time/ticks.ts";

/** One note of a beat, in the form that its track's kind asks for. */
export type NoteModel = StringNoteModel | PitchedNoteModel | PercussionNoteModel;

export interface StringNoteModel
  extends StringPlace,
    CommonTechniques,
    PitchTechniques,
    StringTechniques,
    Without<PitchPlace & DrumPlace> {}

export interface PitchedNoteModel
  extends PitchPlace,
    CommonTechniques,
    PitchTechniques,
    Without<StringPlace & DrumPlace & StringTechniques> {}

export interface PercussionNoteModel
  extends DrumPlace,
    CommonTechniques,
    Without<StringPlace & PitchPlace & PitchTechniques & StringTechniques> {}

export type GraceNoteModel = StringGraceNoteModel | PitchedGraceNoteModel | PercussionGraceNoteModel;

export interface StringGraceNoteModel extends StringPlace, Without<PitchPlace & DrumPlace> {
  readonly hammerPullToNext?: true;
  readonly slide?: Slide;
  readonly isDead?: true;
  readonly bend?: Bend;
}

export interface PitchedGraceNoteModel
  extends PitchPlace,
    Without<StringPlace & DrumPlace & Pick<StringGraceNoteModel, "hammerPullToNext" | "slide" | "isDead">> {
  readonly bend?: Bend;
}

export interface PercussionGraceNoteModel
  extends DrumPlace,
    Without<
      StringPlace & PitchPlace & Pick<StringGraceNoteModel, "hammerPullToNext" | "slide" | "isDead" | "bend">
    > {}

/** The forms are told apart by which key is present, whatever its value. */
export const isStringNote = (note: NoteModel): note is StringNoteModel => "string" in note;

export const isPitchedNote = (note: NoteModel): note is PitchedNoteModel => "octave" in note;

export const isPercussionNote = (note: NoteModel): note is PercussionNoteModel => "articulation" in note;

export const isStringGraceNote = (note: GraceNoteModel): note is StringGraceNoteModel => "string" in note;

/** The MIDI number of a note with an octave and a tone: middle C, 60, is octave 5, tone 0. */
export const midiNumberOf = ({ octave = 0, tone = 0 }: Pick<NoteModel, "octave" | "tone">): number =>
  octave * 12 + tone;

/** The octave and tone of a MIDI number. */
export const pitchOfMidi = (midi: number): PitchPlace => ({ octave: Math.floor(midi / 12), tone: midi % 12 });

/*
 * Where a note is, and how it is played.
 */

interface StringPlace {
  /** 1 is the highest-sounding string, the top line of the tablature. */
  readonly string: number;
  /** 0 is the open string. */
  readonly fret: number;
}

/** The highest fret of notes, grace notes, barres and trills. */
export const MAX_FRET = 40;

export interface PitchPlace {
  /** 0 to 10. The MIDI number is octave × 12 + tone, so middle C is octave 5, tone 0. */
  readonly octave: number;
  /** 0 (C) to 11 (B). */
  readonly tone: number;
}

interface DrumPlace {
  /** Index into the track's drum kit. */
  readonly articulation: number;
}

/** Fields of the other forms: always absent, so that any note can be asked for any of them. */
type Without<Fields> = { readonly [Key in keyof Fields]?: never };

/** What every note can carry. */
interface CommonTechniques {
  /** Goes on from the previous note of the same string or pitch; not struck again. */
  readonly tiedToPrevious?: true;
  readonly isDead?: true;
  readonly isGhost?: true;
  readonly isPalmMute?: true;
  readonly isLetRing?: true;
  readonly isStaccato?: true;
  readonly isTapping?: true;
  readonly accent?: Accent;
  readonly ornament?: Ornament;
}

interface PitchTechniques {
  readonly bend?: Bend;
  readonly vibrato?: Vibrato;
  readonly fingering?: Fingering;
  /** The spelling that an imported file chose. */
  readonly accidental?: Accidental;
}

interface StringTechniques {
  /** Hammer-on or pull-off to the next note on the string. */
  readonly hammerPullToNext?: true;
  readonly slide?: Slide;
  readonly harmonic?: Harmonic;
  readonly trill?: Trill;
  readonly showStringNumber?: true;
}

/** How many bars away a tie, a slide or a hammer-on finds its other end. */
export const LINK_REACH_BARS = 3;

/** At least one of the two is present. */
export interface Slide {
  readonly out?: SlideOut;
  readonly in?: SlideIn;
}

export const SLIDE_OUTS = ["shift", "legato", "outDown", "outUp", "pickSlideDown", "pickSlideUp"] as const;

/** "shift" picks the note it leads to, "legato" does not. */
export type SlideOut = (typeof SLIDE_OUTS)[number];

/** Whether the slide leads to the next note on the string; all others lead away from it. */
export const leadsToNext = (out: SlideOut | undefined): out is "shift" | "legato" =>
  out === "shift" || out === "legato";

export const SLIDE_INS = ["fromBelow", "fromAbove"] as const;

export type SlideIn = (typeof SLIDE_INS)[number];

export interface Harmonic {
  readonly type: HarmonicType;
  /** The harmonic's fret value of an imported file. */
  readonly artificialKey?: number;
}

export const HARMONIC_TYPES = ["natural", "artificial", "pinch", "tap", "semi", "feedback"] as const;

export type HarmonicType = (typeof HARMONIC_TYPES)[number];

export interface Trill {
  /** The fret alternated with, on the same string. */
  readonly fret: number;
  readonly speed: NoteValue;
}

export interface Bend {
  readonly type: BendType;
  readonly points: readonly BendPoint[];
}

export const BEND_TYPES = [
  "bend",
  "bendRelease",
  "prebend",
  "prebendRelease",
  "prebendBend",
  "hold",
  "release",
  "custom",
] as const;

export type BendType = (typeof BEND_TYPES)[number];

export interface BendPoint {
  /** 0 to 60 across the beat, never falling along the list. */
  readonly offset: number;
  /** 0 to 12; 2 is a semitone. */
  readonly quarterTones: number;
}

export const VIBRATOS = ["slight", "wide"] as const;

export type Vibrato = (typeof VIBRATOS)[number];

/** At least one of the two is present. */
export interface Fingering {
  readonly left?: Finger;
  readonly right?: Finger;
}

export const FINGERS = ["thumb", "index", "middle", "annular", "little", "noneOrDead"] as const;

export type Finger = (typeof FINGERS)[number];

export const ACCIDENTALS = ["sharp", "flat", "doubleSharp", "doubleFlat"] as const;

export type Accidental = (typeof ACCIDENTALS)[number];

export const ACCENTS = ["normal", "heavy", "tenuto"] as const;

export type Accent = (typeof ACCENTS)[number];

export const ORNAMENTS = ["turn", "invertedTurn", "upperMordent", "lowerMordent"] as const;

export type Ornament = (typeof ORNAMENTS)[number];
