import type { Accent, BeatModel, Finger, NoteModel } from "@quavrelle/model";
import { type GlyphName, glyphAdvance } from "@quavrelle/paint";
import type { ArticulationName } from "../types/staff-beat.ts";

const LEFT_HAND: ReadonlyMap<Finger | undefined, GlyphName> = new Map([
  ["noneOrDead", "fingering0"],
  ["thumb", "fingeringTLower"],
  ["index", "fingering1"],
  ["middle", "fingering2"],
  ["annular", "fingering3"],
  ["little", "fingering4"],
]);

const RIGHT_HAND: ReadonlyMap<Finger | undefined, GlyphName> = new Map([
  ["thumb", "fingeringPLower"],
  ["index", "fingeringILower"],
  ["middle", "fingeringMLower"],
  ["annular", "fingeringALower"],
  ["little", "fingeringCLower"],
]);

const NO_FINGERS: readonly GlyphName[] = [];

/** The fingers of a note: left hand, then right hand. */
export function fingeringGlyphsOf({ fingering }: NoteModel): readonly GlyphName[] {
  if (!fingering) return NO_FINGERS;
  const hands = [LEFT_HAND.get(fingering.left), RIGHT_HAND.get(fingering.right)];
  return hands.filter((glyph) => glyph !== undefined);
}

const ARTICULATIONS: ReadonlyMap<Accent | undefined, ArticulationName> = new Map([
  ["normal", "accent"],
  ["heavy", "marcato"],
  ["tenuto", "tenuto"],
]);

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
