import type { BarModel, NoteModel, NoteValue, PercussionArticulation, StemDirection } from "@quavrelle/model";
import type { GlyphName } from "@quavrelle/paint";
import { boundedSteps, defaultNoteheadGlyph, headWidthOf } from "../heads.ts";
import type { NoteHead, StaffBeat, TechniqueGlyph } from "../types/measured.ts";
import { noteLineOf } from "./accidentals.ts";
import { type BarStep, barSteps, voiceSteps } from "./bar-steps.ts";
import { articulationsOf, emptyStaffBeat, ghostWidth } from "./staff-beats.ts";

/** The heads of every beat of a bar of drums, from the track's kit, each beat's grace steps before it. */
export const buildPercussionBeats = (
  bar: BarModel,
  { articulations }: { readonly articulations: readonly PercussionArticulation[] },
): readonly StaffBeat[] => barSteps(bar).map((step) => resolvePercussionBeat(step, articulations));

function resolvePercussionBeat(step: BarStep, kit: readonly PercussionArticulation[]): StaffBeat {
  const { beat, voiceIndex, beatIndex, isGrace, graceIndex } = step;
  const empty = emptyStaffBeat(voiceIndex, beatIndex, isGrace, graceIndex);
  if (beat.isRest) return empty;
  const heads: NoteHead[] = [];
  const ghostSteps: number[] = [];
  const techniques: TechniqueGlyph[] = [];
  for (const note of beat.notes) {
    const { steps, glyph, technique } = resolveNote(note, kit, beat.duration);
    if (glyph) heads.push({ steps, glyph, column: 0, string: noteLineOf(note) });
    if (note.isGhost) ghostSteps.push(steps);
    if (technique) techniques.push(technique);
  }
  const beside = ghostWidth(ghostSteps);
  return {
    ...empty,
    dots: beat.dots ?? 0,
    heads,
    headWidth: headWidthOf(heads),
    ghostSteps,
    prefixWidth: beside,
    suffixWidth: beside,
    articulations: articulationsOf(beat),
    techniques,
  };
}

interface PercussionHead {
  readonly steps: number;
  readonly glyph: GlyphName | null;
  readonly technique: TechniqueGlyph | undefined;
}

/** How the kit draws a drum; a plain head on the top line for a drum that it lacks. */
function resolveNote(
  note: NoteModel,
  kit: readonly PercussionArticulation[],
  duration: NoteValue,
): PercussionHead {
  const articulation = kit[note.articulation ?? -1];
  if (!articulation) return { steps: 0, glyph: defaultNoteheadGlyph(duration), technique: undefined };
  const steps = boundedSteps(articulation.staffLine);
  const symbol = TECHNIQUE_GLYPHS.get(articulation.techniqueSymbol);
  const placement = articulation.techniqueSymbolPlacement ?? "inside";
  return {
    steps,
    glyph: headGlyphOf(headNameOf(articulation, duration), duration),
    technique: symbol && { glyph: symbol, placement, steps },
  };
}

function headNameOf(articulation: PercussionArticulation, duration: NoteValue): string | undefined {
  const { noteHeadDefault, noteHeadHalf, noteHeadWhole } = articulation;
  if (duration === "whole") return noteHeadWhole || noteHeadDefault;
  return (duration === "half" && noteHeadHalf) || noteHeadDefault;
}

function headGlyphOf(name: string | undefined, duration: NoteValue): GlyphName | null {
  if (!name) return null;
  const glyph = HEAD_GLYPHS.get(name);
  return glyph === undefined ? defaultNoteheadGlyph(duration) : glyph;
}

/** The heads that a kit may name; null draws none. */
const HEAD_GLYPHS: ReadonlyMap<string, GlyphName | null> = new Map<string, GlyphName | null>([
  ["NoteheadNull", null],
  ["NoteheadBlack", "noteheadBlack"],
  ["NoteheadHalf", "noteheadHalf"],
  ["NoteheadWhole", "noteheadWhole"],
  ["NoteheadXBlack", "noteheadXBlack"],
  ["NoteheadXHalf", "noteheadXHalf"],
  ["NoteheadXWhole", "noteheadXWhole"],
  ["NoteheadTriangleUpBlack", "noteheadTriangleUpBlack"],
  ["NoteheadTriangleUpHalf", "noteheadTriangleUpHalf"],
  ["NoteheadTriangleUpWhole", "noteheadTriangleUpWhole"],
  ["NoteheadHeavyX", "noteheadHeavyX"],
  ["NoteheadHeavyXHat", "noteheadHeavyXHat"],
  ["NoteheadDiamondWhite", "noteheadDiamondWhite"],
  ["NoteheadParenthesis", "noteheadParenthesis"],
  ["NoteheadCircleSlash", "noteheadCircleSlash"],
  ["NoteheadCircleX", "noteheadCircleX"],
  ["NoteheadSlashedBlack2", "noteheadSlashedBlack2"],
]);

const TECHNIQUE_GLYPHS: ReadonlyMap<string | undefined, GlyphName> = new Map([
  ["PictEdgeOfCymbal", "pictEdgeOfCymbal"],
  ["ArticStaccatoAbove", "articStaccatoAbove"],
  ["StringsUpBow", "stringsUpBow"],
  ["StringsDownBow", "stringsDownBow"],
  ["GuitarGolpe", "guitarGolpe"],
  ["NoteheadParenthesis", "noteheadParenthesis"],
]);

export function techniqueStack(
  techniques: readonly TechniqueGlyph[],
  stemDirection: StemDirection,
): TechniqueStack {
  if (techniques.length === 0) return EMPTY_STACK;
  const awayFromStem = stemDirection === "up" ? "below" : "above";
  const sides = { above: new Set<GlyphName>(), below: new Set<GlyphName>() };
  const inside: TechniqueGlyph[] = [];
  for (const technique of techniques) {
    const { placement, glyph } = technique;
    if (placement === "inside") inside.push(technique);
    else sides[placement === "above" || placement === "below" ? placement : awayFromStem].add(glyph);
  }
  return { above: [...sides.above], below: [...sides.below], inside };
}

/** The technique glyphs of a beat by the side on which they stand, each once on a side. */
export interface TechniqueStack {
  readonly above: readonly GlyphName[];
  readonly below: readonly GlyphName[];
  readonly inside: readonly TechniqueGlyph[];
}

const EMPTY_STACK: TechniqueStack = { above: [], below: [], inside: [] };

/** The rhythm slashes of a bar's first voice. */
export const buildSlashBeats = (bar: BarModel, steps: number): readonly StaffBeat[] =>
  voiceSteps(bar, 0).map((step) => resolveSlashBeat(step, steps));

/** The step of the middle line, where rhythm slashes stand. */
export const slashNoteSteps = (lineCount: number): number => Math.max(0, lineCount - 1);

function resolveSlashBeat({ beat, beatIndex, isGrace, graceIndex }: BarStep, steps: number): StaffBeat {
  const empty = emptyStaffBeat(0, beatIndex, isGrace, graceIndex);
  if (beat.isRest || beat.notes.length === 0) return empty;
  const heads = [{ steps, glyph: slashGlyphOf(beat.duration), column: 0, string: SLASH_STRING }];
  return { ...empty, heads, headWidth: headWidthOf(heads) };
}

function slashGlyphOf(duration: NoteValue): GlyphName {
  if (duration === "whole") return "noteheadSlashWhiteWhole";
  return duration === "half" ? "noteheadSlashWhiteHalf" : "noteheadSlashHorizontalEnds";
}

/** All slashes stand on one string. */
const SLASH_STRING = 1;

/**
 * The rhythm of a bar's first voice as notes of one string, by which its slashes are tied: where the whole chord is
 * held.
 */
export const slashRhythm = ({ voices }: BarModel): BarModel => ({
  voices: voices.slice(0, 1).map(({ beats }) => ({
    beats: beats.map(({ duration, isRest, notes }) => {
      const isHeld = notes.length > 0 && notes.every((note) => note.tiedToPrevious);
      const slash = { string: SLASH_STRING, fret: 0, ...(isHeld && { tiedToPrevious: true as const }) };
      return { duration, ...(isRest && { isRest }), notes: notes.length > 0 ? [slash] : [] };
    }),
  })),
});
