import type { BarModel, NoteValue } from "@quavrelle/model";
import { type GlyphName, glyphMetrics } from "@quavrelle/paint";
import { headWidthOf } from "../heads.ts";
import type { StaffBeat } from "../types/staff-beat.ts";
import { type BarStep, voiceSteps } from "./bar-steps.ts";
import { emptyStaffBeat } from "./staff-beats.ts";

/** The step of the middle line, where rhythm slashes stand. */
export const slashNoteSteps = (lineCount: number): number => Math.max(0, lineCount - 1);

const SLASHES: ReadonlySet<GlyphName> = new Set([
  "noteheadSlashWhiteWhole",
  "noteheadSlashWhiteHalf",
  "noteheadSlashHorizontalEnds",
]);

function slashGlyphOf(duration: NoteValue): GlyphName {
  if (duration === "whole") return "noteheadSlashWhiteWhole";
  return duration === "half" ? "noteheadSlashWhiteHalf" : "noteheadSlashHorizontalEnds";
}

/** Where a stem leaves a head, in staff spaces below its middle: a slash is joined at its upper end. */
export const stemStart = (head: GlyphName): number => (SLASHES.has(head) ? glyphMetrics(head).bbox.y0 : 0);

/** All slashes stand on one string. */
const SLASH_STRING = 1;

function resolveSlashBeat({ beat, beatIndex, isGrace, graceIndex }: BarStep, steps: number): StaffBeat {
  const empty = emptyStaffBeat(0, beatIndex, isGrace, graceIndex);
  if (beat.isRest || beat.notes.length === 0) return empty;
  const heads = [{ steps, glyph: slashGlyphOf(beat.duration), displaced: false, string: SLASH_STRING }];
  return { ...empty, heads, headWidth: headWidthOf(heads) };
}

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

/** The rhythm slashes of a bar's first voice. */
export const buildSlashBeats = (bar: BarModel, steps: number): readonly StaffBeat[] =>
  voiceSteps(bar, 0).map((step) => resolveSlashBeat(step, steps));
