import {
  type Accidental,
  type BeatModel,
  byWord,
  type Clef,
  isPitchedNote,
  isStringNote,
  keySignatureOffset,
  midiNumberOf,
  type NoteModel,
  resolveSpelling,
  type Spelling,
  staffSteps,
} from "@quavrelle/model";
import type { GlyphName } from "@quavrelle/paint";
import { boundedSteps } from "../heads.ts";
import type { CarriedBend } from "../types/bends.ts";

/**
 * Remembers which accidental each step of a bar shows, so that it is drawn once. One for each bar of a
 * standard staff, shared by its voices: ask it in the order of time.
 */
export class AccidentalScope {
  private readonly accidentals: number;
  private readonly clef: Clef;
  private readonly registered = new Map<number, number>();

  constructor(accidentals: number, clef: Clef) {
    this.accidentals = accidentals;
    this.clef = clef;
  }

  /** Places a written MIDI number and registers the accidental that it shows. */
  resolve(value: number, forced?: Accidental, options: ScopeOptions = {}): PlacedPitch {
    const spelling = resolveSpelling(this.accidentals, value, forced);
    const steps = boundedSteps(staffSteps(this.clef, spelling));
    if (options.quarterTone) {
      return { steps, accidental: QUARTER_TONE_GLYPHS[Math.sign(spelling.accidentalOffset) + 1]! };
    }
    if (options.isDead) return { steps, accidental: null };
    const offset = spelling.accidentalOffset;
    const isShared = options.together?.some((other) => this.sharesPlace(spelling, other)) === true;
    const inForce = this.registered.get(steps) ?? keySignatureOffset(this.accidentals, spelling.degree);
    if (offset === inForce && !isShared) return { steps, accidental: null };
    const isHidden = options.isHeld === true && !isShared;
    this.registered.set(steps, isShared || isHidden ? NONE_HOLDS : offset);
    return { steps, accidental: isHidden ? null : accidentalGlyph(offset) };
  }

  /** Whether another pitch stands on the same line or in the same space. */
  private sharesPlace({ degree, octave, chroma }: Spelling, { value, accidental }: WrittenNote): boolean {
    const other = resolveSpelling(this.accidentals, value, accidental);
    return other.degree === degree && other.octave === octave && other.chroma !== chroma;
  }
}

/** After one that a held note keeps unseen, or two at once, the next note at the step shows its own accidental. */
const NONE_HOLDS = Number.NaN;

/** A written MIDI number, and the accidental that its note asks for. */
export interface WrittenNote {
  readonly value: number;
  readonly accidental: Accidental | undefined;
}

interface ScopeOptions {
  /** The pitch lies a quarter tone above the value. */
  readonly quarterTone?: boolean;
  /** A note that goes on with the one before it keeps its accidental unseen. */
  readonly isHeld?: boolean;
  /** A dead note neither shows an accidental nor sets one. */
  readonly isDead?: boolean;
  /** What stands in one place, itself included. F and F sharp share their line: each shows its accidental. */
  readonly together?: readonly WrittenNote[];
}

export interface PlacedPitch {
  readonly steps: number;
  readonly accidental: GlyphName | null;
}

/** A quarter tone above a flat, a natural and a sharp. */
const QUARTER_TONE_GLYPHS: readonly GlyphName[] = [
  "accidentalQuarterToneFlatArrowUp",
  "accidentalQuarterToneSharpNaturalArrowUp",
  "accidentalThreeQuarterTonesSharpArrowUp",
];

export function accidentalGlyph(offset: number): GlyphName | null {
  return ACCIDENTAL_GLYPHS[offset + 2] ?? null;
}

/** From a double flat to a double sharp. */
const ACCIDENTAL_GLYPHS: readonly GlyphName[] = [
  "accidentalDoubleFlat",
  "accidentalFlat",
  "accidentalNatural",
  "accidentalSharp",
  "accidentalDoubleSharp",
];

/** The step at which the clef's glyph is placed. */
export function clefSteps(clef: Clef, lineCount: number): number {
  return placeOf(clef).glyph ?? Math.max(0, lineCount - 1);
}

/** The steps of a key signature's accidentals, in drawing order. */
export function keySignatureSteps(clef: Clef, keyAccidentals: number): number[] {
  const { keyBase, sharps = SHARP_STEPS } = placeOf(clef);
  const pattern = keyAccidentals > 0 ? sharps : FLAT_STEPS;
  return pattern.slice(0, Math.abs(keyAccidentals)).map((step) => step + keyBase);
}

/** The steps of the naturals that cancel the key before; only a key without accidentals shows them. */
export function keySignatureNaturalSteps(clef: Clef, keyAccidentals: number, previous: number): number[] {
  return keyAccidentals === 0 ? keySignatureSteps(clef, previous) : [];
}

const SHARP_STEPS = [-1, 2, -2, 1, 4, 0, 3];
const FLAT_STEPS = [3, 0, 4, 1, 5, 2, 6];

interface ClefPlace {
  /** First step of the key signature's patterns. */
  readonly keyBase: number;
  /** The pattern of its sharps where the usual one would leave the staff. */
  readonly sharps?: readonly number[];
  /** Step of the clef's own glyph; undefined for the middle of the staff. */
  readonly glyph: number | undefined;
}

const TREBLE: ClefPlace = { keyBase: 1, glyph: 6 };

const CLEF_PLACES = byWord<Clef, ClefPlace>({
  g2: TREBLE,
  f4: { keyBase: 3, glyph: 2 },
  c3: { keyBase: 2, glyph: 4 },
  c4: { keyBase: 0, sharps: [6, 2, 5, 1, 4, 0, 3], glyph: 2 },
  neutral: { keyBase: 0, glyph: undefined },
});

/** A clef that a file made up counts as the treble clef. */
const placeOf = (clef: Clef): ClefPlace => CLEF_PLACES.get(clef) ?? TREBLE;

/**
 * Names what a note is played on by a number, as the engraver's records do: its string, or a negative number for
 * the pitch of a keyboard's note or for the drum.
 */
export function noteLineOf(note: NoteModel): number {
  if (isStringNote(note)) return note.string;
  return isPitchedNote(note) ? -1 - midiNumberOf(note) : -1 - note.articulation;
}

const NO_CARRIED_BEND: CarriedBend = { note: undefined, whammy: 0 };

/** Semitones by which a note's head is raised because it starts bent. */
export function initialBendValue(
  note: NoteModel,
  beat: Pick<BeatModel, "whammy">,
  carried: CarriedBend = NO_CARRIED_BEND,
): number {
  const quarterTones = note.bend
    ? (note.bend.points[0]?.quarterTones ?? 0)
    : (carried.note ?? (beat.whammy ? (beat.whammy.points[0]?.value ?? 0) : carried.whammy));
  return Math.floor(quarterTones / 2);
}
