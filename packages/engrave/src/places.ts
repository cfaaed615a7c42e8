import type { StemDirection } from "@quavrelle/model";
import { glyphAdvance } from "@quavrelle/paint";
import { bodyX, cellStemX, hasDisplacedHead, headStartX, headWidthOf, widestHead } from "./heads.ts";
import { restGlyph } from "./rhythm/rests.ts";
import { drawsNoteheads, stringLine } from "./staves.ts";
import type { AlignedStaff, PlacedColumn, StaffBarLayout } from "./types/aligned.ts";
import type { StaffKind } from "./types/context.ts";
import { type ColumnCell, staffBeatKey } from "./types/measured.ts";

/*
 * Where the beats of one staff bar were placed. The emitters of stems, tuplets, effects, bends and links ask
 * here; every lookup gives undefined for a beat that was not drawn. Pixels from the system's top left.
 */

/** A cell with the x at which its body begins. */
export interface CellSite {
  readonly x: number;
  readonly placed: PlacedColumn;
  readonly cell: ColumnCell;
}

interface BeatSites {
  main: CellSite | undefined;
  readonly graces: CellSite[];
}

/** The cells of a staff bar by voice and beat. */
type CellSites = readonly (readonly (Readonly<BeatSites> | undefined)[])[];

export function cellSites(staffBar: StaffBarLayout, pxPerSpace: number): CellSites {
  const voices: BeatSites[][] = [];
  for (const placed of staffBar.columns) {
    const x = bodyX(placed, pxPerSpace);
    for (const cell of placed.column.cells) {
      voices[cell.voiceIndex] ??= [];
      const beats = voices[cell.voiceIndex]!;
      beats[cell.beatIndex] ??= { main: undefined, graces: [] };
      const beat = beats[cell.beatIndex]!;
      const site = { x, placed, cell };
      if (cell.isGrace) beat.graces[cell.graceIndex] = site;
      else beat.main = site;
    }
  }
  return voices;
}

export type CellSiteLookup = (
  voiceIndex: number,
  beatIndex: number,
  /** Undefined for the beat itself. */
  graceIndex: number | undefined,
) => CellSite | undefined;

export const cellSiteLookup =
  (sites: CellSites): CellSiteLookup =>
  (voiceIndex, beatIndex, graceIndex) => {
    const beat = sites[voiceIndex]?.[beatIndex];
    return graceIndex === undefined ? beat?.main : beat?.graces[graceIndex];
  };

export type BeatLookup<Value> = (voiceIndex: number, beatIndex: number) => Value | undefined;

/** What `pick` says of each beat. */
export const beatLookup =
  <Value>(sites: CellSites, pick: (site: CellSite) => Value | undefined): BeatLookup<Value> =>
  (voiceIndex, beatIndex) => {
    const site = sites[voiceIndex]?.[beatIndex]?.main;
    return site && pick(site);
  };

/** Where a beat stands, from left to right but for its stem. */
export interface BeatPlace {
  /** Where its column begins, with the room for a strum or a slide into it. */
  readonly column: number;
  /** Where its first grace note begins, if it has any. */
  readonly entry: number;
  /** Where it begins itself, with its accidentals. */
  readonly body: number;
  /** Where its notes begin. */
  readonly notes: number;
  /** The middle of its notes, at which it sounds. */
  readonly middle: number;
  readonly notesEnd: number;
  /** Where its column ends. */
  readonly end: number;
  readonly stem: number;
}

export const beatPlaceLookup =
  (sites: CellSites, kind: StaffKind, px: number): BeatLookup<BeatPlace> =>
  (voiceIndex, beatIndex) => {
    const beat = sites[voiceIndex]?.[beatIndex];
    if (!beat?.main) return undefined;
    const { cell, placed, x } = beat.main;
    return {
      column: placed.x,
      entry: beat.graces[0]?.x ?? x,
      body: x,
      notes: headStartX(cell, x, px),
      middle: cellOnTimeX(cell, placed, kind, px),
      notesEnd: notesEndX(beat.main, kind, px),
      end: placed.x + placed.width,
      stem: cellStemX(cell, x, kind, px),
    };
  };

function notesEndX({ cell, x }: CellSite, kind: StaffKind, px: number): number {
  if (!drawsNoteheads(kind)) return x + (cell.isRest ? cell.contentWidth : cell.fretAxisWidth) * px;
  return cell.heads.length > 0
    ? headStartX(cell, x, px) + headWidthOf(cell.heads) * px
    : x + cell.contentWidth * px;
}

/** The beam group of every beat that has a stem, by `staffBeatKey`. */
function groupIndexes({ beams }: StaffBarLayout): ReadonlyMap<string, number> {
  const groups = new Map<string, number>();
  beams.forEach((group, index) => {
    for (const beat of group.beats) groups.set(staffBeatKey(beat.voiceIndex, beat.beatIndex), index);
  });
  return groups;
}

/** The y where a beat's stem meets its head and where it ends. No lookup at all without a stem plan. */
export function stemSpanLookup(
  staffBar: StaffBarLayout,
  staffTop: number,
  px: number,
): BeatLookup<{ readonly foot: number; readonly tip: number }> | undefined {
  const plan = staffBar.stemPlan;
  if (!plan) return undefined;
  const groups = groupIndexes(staffBar);
  return (voiceIndex, beatIndex) => {
    const key = staffBeatKey(voiceIndex, beatIndex);
    const foot = plan.feet.get(key);
    const tip = plan.tips[groups.get(key) ?? -1];
    if (foot === undefined || tip === undefined) return undefined;
    return { foot: staffTop + foot * px, tip: staffTop + tip * px };
  };
}

/**
 * How far a beat reaches up or down with its stem; against the stem, half a space beyond its foot. No lookup
 * at all without a stem plan.
 */
export function stemReachLookup(
  staffBar: StaffBarLayout,
  staffTop: number,
  px: number,
): ((voiceIndex: number, beatIndex: number, direction: StemDirection) => number | undefined) | undefined {
  const plan = staffBar.stemPlan;
  if (!plan) return undefined;
  const groups = groupIndexes(staffBar);
  return (voiceIndex, beatIndex, direction) => {
    const key = staffBeatKey(voiceIndex, beatIndex);
    const groupIndex = groups.get(key);
    if (groupIndex === undefined) return undefined;
    if (staffBar.beams[groupIndex]!.direction === direction) {
      return staffTop + plan.extents[groupIndex]! * px;
    }
    const foot = plan.feet.get(key);
    return foot === undefined ? undefined : staffTop + (foot + (direction === "up" ? -0.5 : 0.5)) * px;
  };
}

/** The y of a beat's highest and lowest note. */
export function beatSpanLookup(
  sites: CellSites,
  staff: AlignedStaff,
): BeatLookup<{ readonly top: number; readonly bottom: number }> {
  return beatLookup(sites, ({ cell }) => {
    const lines = drawsNoteheads(staff.kind)
      ? cell.heads.map((head) => head.steps / 2)
      : cell.frets.map((fret) => stringLine(fret.string, staff.lineCount));
    if (lines.length === 0) return undefined;
    return {
      top: staff.top + Math.min(...lines) * staff.lineGap,
      bottom: staff.top + Math.max(...lines) * staff.lineGap,
    };
  });
}

/**
 * The x at which a beat sounds: the middle of its heads, of its frets or of its rest. A head that had to go to
 * the other side of the stem doesn't count.
 */
export function cellOnTimeX(cell: ColumnCell, placed: PlacedColumn, kind: StaffKind, px: number): number {
  const x = bodyX(placed, px);
  if (cell.isRest) return x + (glyphAdvance(restGlyph(cell.duration)) * px) / 2;
  if (!drawsNoteheads(kind)) return x + (cell.fretAxisWidth * px) / 2;
  const isRightOfOthers = cell.stemDirection === "down" && hasDisplacedHead(cell.heads);
  return headStartX(cell, x, px) + widestHead(cell.heads) * px * (isRightOfOthers ? 1.5 : 0.5);
}

/** The same for a column, which sounds with its first beat that is no grace note. */
export function columnOnTimeX(placed: PlacedColumn, kind: StaffKind, px: number): number {
  const cell = placed.column.cells.find((candidate) => !candidate.isGrace);
  return cell ? cellOnTimeX(cell, placed, kind, px) : bodyX(placed, px);
}
