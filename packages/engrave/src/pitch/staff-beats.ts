import {
  type Accent,
  type BarModel,
  type BeatModel,
  beatStartingAt,
  beatStarts,
  byWord,
  type Clef,
  type Finger,
  type NoteModel,
  type Ottava,
  overtoneOf,
  writtenPitch,
} from "@quavrelle/model";
import { type GlyphName, glyphAdvance } from "@quavrelle/paint";
import { advanceBendCarry, carriedBendOf, carriedWhammyOf, EMPTY_BEND_CARRY } from "../bends/carry.ts";
import { whammyPointsOf } from "../bends/shapes.ts";
import { bendPrefixLayout, diamondGlyph, headWidthOf, noteheadGlyph } from "../heads.ts";
import type { BendCarry, BendHead } from "../types/bends.ts";
import type { StaffPitch } from "../types/context.ts";
import type { ArticulationName, NoteHead, StaffBeat } from "../types/measured.ts";
import {
  AccidentalScope,
  initialBendValue,
  noteLineOf,
  type PlacedPitch,
  type WrittenNote,
} from "./accidentals.ts";
import { type BarStep, barSteps, inReadingOrder } from "./bar-steps.ts";
import {
  type PitchedNote,
  resolveBendHeads,
  resolveWhammyPointHeads,
  resolveWhammyPreHeads,
  tieOriginStrings,
} from "./bend-heads.ts";
import { buildPrefix } from "./head-columns.ts";

/**
 * The heads of every beat and grace step of a bar of standard notation, in the order in which they are read.
 * Stem directions and displaced heads follow in `applyDisplacements`.
 */
export function buildStaffBeats(bar: BarModel, options: StaffBeatOptions): readonly StaffBeat[] {
  const scope = new AccidentalScope(options.accidentals, options.clef);
  const ottavaOf = ottavaFinder(bar);
  let carry = options.bendCarry ?? EMPTY_BEND_CARRY;
  // An accidental holds for what is read after it, whichever voice it stands in.
  return inReadingOrder(bar, barSteps(bar)).map((step) => {
    const surroundings = { ottava: ottavaOf(step), beside: struckWith(bar, step) };
    const staffBeat = resolveStaffBeat(step, bar, scope, { ...options, ...surroundings }, carry);
    carry = advanceBendCarry(carry, step.voiceIndex, step.beat);
    return staffBeat;
  });
}

export interface StaffBeatOptions {
  readonly clef: Clef;
  readonly clefOttava: Ottava | undefined;
  /** Of the key signature in force. */
  readonly accidentals: number;
  /** It changes at this bar. */
  readonly isNewKey: boolean;
  readonly pitch: StaffPitch;
  readonly graceScale: number;
  readonly bendCarry: BendCarry | undefined;
}

/** Finds the ottava line under which a step stands: its beat's own, or that of another voice which sounds there. */
function ottavaFinder({ voices }: BarModel): (step: BarStep) => Ottava | undefined {
  const isShared = voices.length > 1 && voices.some(({ beats }) => beats.some((beat) => beat.ottava));
  if (!isShared) return ({ main }) => main.ottava;
  const starts = voices.map(beatStarts);
  const lines = voices.flatMap(({ beats }, voice) =>
    beats.map(({ ottava }, beat) => ({
      ottava,
      start: starts[voice]![beat]!,
      end: starts[voice]![beat + 1]!,
    })),
  );
  return ({ main, voiceIndex, beatIndex }) => {
    const tick = starts[voiceIndex]![beatIndex]!;
    const over = lines.find(({ ottava, start, end }) => ottava && start <= tick && tick < end);
    return main.ottava ?? over?.ottava;
  };
}

/** The notes of other voices that are struck together with a step. */
function struckWith({ voices }: BarModel, { voiceIndex, beatIndex, isGrace }: BarStep): readonly NoteModel[] {
  if (isGrace || voices.length < 2) return NOTHING;
  const tick = beatStarts(voices[voiceIndex]!)[beatIndex]!;
  return voices.flatMap((voice, index) =>
    index === voiceIndex ? NOTHING : (beatStartingAt(voice, tick)?.notes ?? NOTHING),
  );
}

interface StepOptions extends StaffBeatOptions {
  readonly ottava: Ottava | undefined;
  readonly beside: readonly NoteModel[];
}

function resolveStaffBeat(
  step: BarStep,
  bar: BarModel,
  scope: AccidentalScope,
  options: StepOptions,
  carry: BendCarry,
): StaffBeat {
  const { beat, voiceIndex, beatIndex, isGrace, graceIndex } = step;
  if (beat.isRest) return emptyStaffBeat(voiceIndex, beatIndex, isGrace, graceIndex);
  const notes = pitchedNotesOf(step, options, carry);
  const whammy = whammyPointsOf(beat) && beat.whammy;
  const tieOrigins = tieOriginStrings(whammy && bar.voices[voiceIndex]!.beats[beatIndex + 1]);

  // Which accidentals show depends on this order.
  const preBent = resolveBendHeads(notes, "pre", scope);
  const preDived = resolveWhammyPreHeads(whammy, notes, scope);
  const { heads, accidentals, fingerings, ghostSteps } = resolveOwnHeads(step, notes, scope, options);
  const bendHeads = joined(joined(preBent, preDived), resolveBendHeads(notes, "point", scope));
  const whammyHeads = resolveWhammyPointHeads(whammy, notes, scope, tieOrigins);

  const beside = ghostWidth(ghostSteps);
  const preWidth = bendPrefixLayout(bendHeads, options.graceScale)?.width ?? 0;
  const prefix = buildPrefix(accidentals, fingerings, beside, preWidth);
  return {
    voiceIndex,
    beatIndex,
    isGrace,
    graceIndex,
    direction: "down",
    dots: beat.dots ?? 0,
    heads,
    accidentals: prefix.accidentals,
    accidentalWidth: prefix.accidentalWidth,
    headWidth: headWidthOf(heads),
    fingerings: prefix.fingerings,
    ghostSteps,
    prefixWidth: prefix.prefixWidth,
    suffixWidth: beside,
    articulations: articulationsOf(beat),
    stemEnd: undefined,
    bendHeads,
    whammyHeads,
    techniques: NOTHING,
  };
}

/** The heads of the notes themselves, with what they need before them. */
interface OwnHeads {
  readonly heads: NoteHead[];
  readonly accidentals: { readonly glyph: GlyphName; readonly steps: number }[];
  readonly fingerings: { readonly glyph: GlyphName; readonly steps: number }[];
  readonly ghostSteps: number[];
}

function resolveOwnHeads(
  { beat, beatIndex }: BarStep,
  notes: readonly PitchedNote[],
  scope: AccidentalScope,
  options: StepOptions,
): OwnHeads {
  const own: OwnHeads = { heads: [], accidentals: [], fingerings: [], ghostSteps: [] };
  const together = writtenTogether(notes, options);
  const add = ({ steps, accidental }: PlacedPitch, glyph: GlyphName, string: number | undefined) => {
    own.heads.push({ steps, glyph, column: 0, string });
    if (accidental) own.accidentals.push({ glyph: accidental, steps });
  };
  for (const { note, base, value } of notes) {
    const isNatural = note.harmonic?.type === "natural";
    const isDead = note.isDead === true;
    // A new key may spell a tied note otherwise, or alter its line, and a bent one may have another pitch.
    const isTheSame = !options.isNewKey && (beatIndex === 0 || value === base);
    const isHeld = note.tiedToPrevious === true && isTheSame;
    const placed = scope.resolve(value, note.accidental, { isHeld, isDead, together });
    add(placed, noteheadGlyph(beat.duration, isDead, isNatural), noteLineOf(note));
    for (const glyph of fingeringGlyphsOf(note)) own.fingerings.push({ glyph, steps: placed.steps });
    if (note.isGhost) own.ghostSteps.push(placed.steps);
    const interval = overtoneOf(note);
    if (interval > 0) add(scope.resolve(value + interval), diamondGlyph(beat.duration), undefined);
  }
  return own;
}

/** The pitches that stand at once, where there are several. Dead notes have none. */
function writtenTogether(
  notes: readonly PitchedNote[],
  { beside, pitch, ottava, clefOttava }: StepOptions,
): readonly WrittenNote[] {
  if (notes.length + beside.length < 2) return NOTHING;
  const others = beside.map((note) => ({ note, value: writtenPitch(note, pitch, ottava, clefOttava) }));
  return [...notes, ...others].flatMap(({ note, value }) =>
    value === null || note.isDead ? [] : [{ value, accidental: note.accidental }],
  );
}

/** The notes of a step with a written pitch. */
function pitchedNotesOf(
  { beat, voiceIndex, isGrace }: BarStep,
  { pitch, clefOttava, ottava }: StepOptions,
  carry: BendCarry,
): readonly PitchedNote[] {
  const notes: PitchedNote[] = [];
  for (const note of beat.notes) {
    const base = writtenPitch(note, pitch, ottava, clefOttava);
    if (base === null) continue;
    const carried = {
      note: carriedBendOf(carry, voiceIndex, note),
      // The bar has come back when a note is struck anew.
      whammy: note.tiedToPrevious && !isGrace ? carriedWhammyOf(carry, voiceIndex) : 0,
    };
    notes.push({ note, base, value: base + initialBendValue(note, beat, carried) });
  }
  return notes;
}

const joined = (before: readonly BendHead[], after: readonly BendHead[]): readonly BendHead[] =>
  before.length + after.length === 0 ? before : [...before, ...after];

/** A beat without heads. */
export function emptyStaffBeat(
  voiceIndex: number,
  beatIndex: number,
  isGrace: boolean,
  graceIndex = 0,
): StaffBeat {
  return {
    voiceIndex,
    beatIndex,
    isGrace,
    graceIndex,
    direction: "down",
    dots: 0,
    heads: NOTHING,
    accidentals: NOTHING,
    accidentalWidth: 0,
    headWidth: 0,
    fingerings: NOTHING,
    ghostSteps: NOTHING,
    prefixWidth: 0,
    suffixWidth: 0,
    articulations: NOTHING,
    stemEnd: undefined,
    bendHeads: NOTHING,
    whammyHeads: NOTHING,
    techniques: NOTHING,
  };
}

const LEFT_HAND = byWord<Finger, GlyphName>({
  noneOrDead: "fingering0",
  thumb: "fingeringTLower",
  index: "fingering1",
  middle: "fingering2",
  annular: "fingering3",
  little: "fingering4",
});

const RIGHT_HAND = byWord<Exclude<Finger, "noneOrDead">, GlyphName>({
  thumb: "fingeringPLower",
  index: "fingeringILower",
  middle: "fingeringMLower",
  annular: "fingeringALower",
  little: "fingeringCLower",
});

const NO_FINGERS: readonly GlyphName[] = [];

/** The fingers of a note: left hand, then right hand. */
function fingeringGlyphsOf({ fingering }: NoteModel): readonly GlyphName[] {
  if (!fingering) return NO_FINGERS;
  const hands = [LEFT_HAND.get(fingering.left), RIGHT_HAND.get(fingering.right)];
  return hands.filter((glyph) => glyph !== undefined);
}

const ARTICULATIONS = byWord<Accent, ArticulationName>({
  normal: "accent",
  heavy: "marcato",
  tenuto: "tenuto",
});

const NO_ARTICULATIONS: readonly ArticulationName[] = [];

/** What a beat is struck with: staccato when any note has it, and the accent of the first note with one. */
export function articulationsOf(beat: BeatModel): readonly ArticulationName[] {
  const isStaccato = beat.notes.some((note) => note.isStaccato);
  const accent = ARTICULATIONS.get(beat.notes.find((note) => note.accent)?.accent);
  if (!isStaccato && !accent) return NO_ARTICULATIONS;
  return [...(isStaccato ? ["staccato" as const] : []), ...(accent ? [accent] : [])];
}

/** Room for the parenthesis of a ghost note, on each side of the heads. */
export const ghostWidth = (ghostSteps: readonly number[]): number =>
  ghostSteps.length > 0 ? glyphAdvance("noteheadParenthesisLeft") + 0.2 : 0;

const NOTHING: readonly never[] = [];
