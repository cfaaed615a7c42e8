import type { Primitive } from "@quavrelle/paint";
import { emitBarNumber, emitRepeatCount } from "./bar/bar-number.ts";
import { emitDots, emitStaffCell, emitStaffCellLedgers } from "./bar/emit-cells.ts";
import { emitFrets, type LineGap } from "./bar/emit-frets.ts";
import { emitCourtesyKeySignature, emitStandardPrefix } from "./bar/prefix.ts";
import { emitTimeSignature } from "./bar/time-signature.ts";
import { emitBends } from "./bends/emit-bends.ts";
import { emitWhammyHelpers } from "./bends/emit-whammy-helpers.ts";
import { glyph } from "./draw.ts";
import { emitBeatText } from "./effects/emit-beat-texts.ts";
import { emitEffects } from "./effects/emit-effects.ts";
import { emitVolta } from "./effects/emit-volta.ts";
import { emitFermata } from "./effects/fermata.ts";
import { emitNavigation } from "./effects/navigation.ts";
import { emitSection } from "./effects/section.ts";
import { emitSimile } from "./effects/simile.ts";
import { emitSustainPedal } from "./effects/sustain-pedal.ts";
import { emitTempo } from "./effects/tempo.ts";
import { bodyX, cellStemX, staffBottomOf, stepsY } from "./heads.ts";
import { type NoteAnchorLookup, noteAnchorLookup } from "./links/note-anchors.ts";
import {
  type BeatXLookups,
  beatSpanLookup,
  beatXLookup,
  beatXLookups,
  bendHeadLookup,
  cellSites,
  stemReachLookup,
  stemSpanLookup,
  type TupletXLookup,
  tupletXLookup,
  type WhammyXLookup,
  whammyXLookup,
} from "./lookups.ts";
import type { EngraveMetrics } from "./options.ts";
import { emitGraceStem, emitStems, visibleVoices } from "./rhythm/emit-stems.ts";
import { emitTuplets } from "./rhythm/emit-tuplets.ts";
import { emitEmptyBarRest, restBaseLine, restGlyph } from "./rhythm/rests.ts";
import { drawsNoteheads, tabRhythmOffset } from "./staff-kinds.ts";
import { emitMultiRest } from "./system/multi-rest.ts";
import type { AlignedBar, AlignedStaff, PlacedColumn, StaffBarLayout } from "./types/aligned.ts";
import type { ColumnCell } from "./types/columns.ts";
import type { BeatGeometryEntry, EngravedAddress } from "./types/document.ts";

export interface StaffBarScene {
  readonly bar: AlignedBar;
  readonly staffBar: StaffBarLayout;
  readonly staff: AlignedStaff;
  /** What belongs to the whole score is drawn over the first staff only. */
  readonly isFirstStaff: boolean;
  readonly systemLeft: number;
  readonly systemRight: number;
  readonly metrics: EngraveMetrics;
  readonly pxPerSpace: number;
}

/** One bar of one staff as it was drawn, with what the lines that cross bars need to know of it. */
export interface EmittedStaffBar {
  readonly primitives: readonly Primitive[];
  readonly beats: readonly BeatGeometryEntry[];
  /** Holes in the lines of a tablature. */
  readonly gaps: readonly LineGap[];
  readonly xOf: BeatXLookups;
  readonly notesXOf: TupletXLookup;
  readonly whammyXOf: WhammyXLookup;
  readonly anchorOf: NoteAnchorLookup;
}

function addressOf(trackIndex: number, barIndex: number, cell: ColumnCell): EngravedAddress {
  const { voiceIndex, beatIndex, graceIndex } = cell;
  if (!cell.isGrace) return { trackIndex, barIndex, voiceIndex, beatIndex };
  if (graceIndex === 0) return { trackIndex, barIndex, voiceIndex, beatIndex, isGrace: true };
  return { trackIndex, barIndex, voiceIndex, beatIndex, isGrace: true, graceIndex };
}

function geometryOf(
  { bar, staff, pxPerSpace }: StaffBarScene,
  placed: PlacedColumn,
  cell: ColumnCell,
): BeatGeometryEntry {
  const { trackIndex, kind, top } = staff;
  const height = staffBottomOf(staff) - top;
  return {
    trackIndex,
    kind,
    geometry: {
      address: addressOf(trackIndex, bar.barIndex, cell),
      rect: { x: placed.x, y: top, width: placed.width, height },
      bodyRect: { x: bodyX(placed, pxPerSpace), y: top, width: cell.bodyWidth * pxPerSpace, height },
      tick: placed.column.tick,
    },
  };
}

/** Signatures and the marks that stand once in a bar. */
function emitFurniture(context: StaffBarScene): Primitive[] {
  const { bar, staffBar, staff, metrics, pxPerSpace: px } = context;
  const { ornaments } = bar;
  const timeSignatureRight = bar.contentX - staffBar.barNumber.width;
  const timeSignatureWidth = staffBar.timeSignature ? (1 + staffBar.timeSignature.width) * px : 0;
  const prefixX = timeSignatureRight - timeSignatureWidth - (staffBar.prefix?.width ?? 0);
  const rightLineX = bar.x + bar.width - ornaments.right.width * px;
  const { systemLeft, systemRight } = context;
  return [
    ...emitTimeSignature(staffBar.timeSignature, timeSignatureRight, staff, px),
    ...emitRepeatCount(ornaments.repeatCount, bar, staff, metrics, px),
    ...emitSimile(staffBar.simile, bar, staff, px),
    ...(staffBar.emptyBarRest && !bar.multiRest ? [emitEmptyBarRest(bar, staff, px)] : []),
    ...emitStandardPrefix(staffBar.prefix, prefixX, staff, px),
    ...emitCourtesyKeySignature(staffBar.courtesy, rightLineX, staff, px),
    ...(context.isFirstStaff
      ? [
          ...emitBarNumber(staffBar.barNumber, bar, staff, metrics, px),
          ...emitVolta(ornaments.volta, bar, staff, metrics, px),
          ...emitSection(ornaments.section, bar, staff, metrics, px),
          ...emitTempo(ornaments.tempo, bar, staff, metrics, px),
          ...emitNavigation(ornaments.navigation, bar, staff, metrics, px),
        ]
      : []),
    ...emitFermata(staffBar.fermata, staffBar, staff, metrics, px),
    ...emitSustainPedal(staffBar.sustainPedal, bar, staffBar, staff, metrics, px),
    ...emitBeatText({
      layout: staffBar.beatText,
      staffBar,
      staff,
      systemLeft,
      systemRight,
      metrics,
      pxPerSpace: px,
    }),
    ...(bar.multiRest ? emitMultiRest(bar.multiRest, bar, staff, px) : []),
  ];
}

function emitRest(context: StaffBarScene, cell: ColumnCell, x: number): readonly Primitive[] {
  const { staff, bar, pxPerSpace } = context;
  if (bar.multiRest || cell.deadSlapped || cell.uselessRest) return [];
  const line = restBaseLine(cell.duration, { ...staff, drawsNoteheads: drawsNoteheads(staff.kind) });
  const y = staff.top + (line + cell.restOffset) * staff.lineGap;
  return [glyph(restGlyph(cell.duration), x, y, pxPerSpace)];
}

function emitStemOfGrace(
  { staff, metrics }: StaffBarScene,
  cell: ColumnCell,
  x: number,
  stemBase: number,
  scale: number,
): readonly Primitive[] {
  if (cell.isRest || (cell.frets.length === 0 && cell.heads.length === 0)) return [];
  const steps = cell.heads.map((head) => head.steps);
  const highest = stepsY(staff, Math.min(...steps));
  const lowest = stepsY(staff, Math.max(...steps));
  const isUp = cell.stemDirection === "up";
  return emitGraceStem({
    x: cellStemX(cell, x, staff.kind, scale),
    direction: cell.stemDirection,
    duration: cell.duration,
    heads: steps.length > 0 ? { foot: isUp ? lowest : highest, far: isUp ? highest : lowest } : undefined,
    staffTop: staff.top,
    staffBottom: stemBase,
    metrics,
    pxPerSpace: scale,
  });
}

interface EmittedCells {
  readonly primitives: readonly Primitive[];
  readonly beats: readonly BeatGeometryEntry[];
  readonly gaps: readonly LineGap[];
}

/** Notes and rests, on top of the ledger lines of the whole bar. */
function emitCells(context: StaffBarScene, stemBase: number): EmittedCells {
  const { staffBar, staff, metrics, pxPerSpace: px } = context;
  const hasNoteheads = drawsNoteheads(staff.kind);
  const ledgers: Primitive[] = [];
  const notes: Primitive[] = [];
  const beats: BeatGeometryEntry[] = [];
  const gaps: LineGap[] = [];
  for (const placed of staffBar.columns) {
    const x = bodyX(placed, px);
    for (const cell of placed.column.cells) {
      const scale = cell.isGrace ? px * metrics.graceScale : px;
      beats.push(geometryOf(context, placed, cell));
      if (cell.isRest) {
        notes.push(...emitRest(context, cell, x));
      } else if (hasNoteheads) {
        ledgers.push(...emitStaffCellLedgers(cell, x, staff, metrics, scale));
        notes.push(...emitStaffCell(cell, x, cell.stemDirection, staff, metrics, scale));
      } else {
        const frets = emitFrets(cell, x, staff, metrics, px);
        notes.push(...frets.primitives);
        gaps.push(...frets.gaps);
      }
      notes.push(...emitDots(cell, x, staff, metrics, px));
      if (cell.isGrace) notes.push(...emitStemOfGrace(context, cell, x, stemBase, scale));
    }
  }
  return { primitives: [...ledgers, ...notes], beats, gaps };
}

/** Draws one bar of one staff. The result depends on the context alone. */
export function emitStaffBar(context: StaffBarScene): EmittedStaffBar {
  const { staffBar, staff, metrics, pxPerSpace } = context;
  const { kind, top: staffTop } = staff;
  const hasNoteheads = drawsNoteheads(kind);
  const staffBottom = staffBottomOf(staff);
  const stemBase = hasNoteheads ? staffBottom : staffBottom + tabRhythmOffset(metrics) * pxPerSpace;

  const sites = cellSites(staffBar, pxPerSpace);
  const xOf = beatXLookups(sites);
  const notesXOf = tupletXLookup(sites, kind, pxPerSpace);
  const whammyXOf = whammyXLookup(sites, kind, pxPerSpace);
  const anchorOf = noteAnchorLookup(staffBar, staff, metrics, pxPerSpace);
  const cells = emitCells(context, stemBase);

  const primitives: Primitive[] = [
    ...emitFurniture(context),
    ...cells.primitives,
    ...emitStems({
      beams: visibleVoices(staffBar.beams, kind),
      plan: staffBar.stemPlan,
      xOf: beatXLookup(sites, kind, pxPerSpace),
      staffTop,
      staffBottom: stemBase,
      metrics,
      pxPerSpace,
    }),
    ...emitTuplets({
      tuplets: visibleVoices(staffBar.tuplets, kind),
      stemXOf: notesXOf.stem,
      onNotesOf: notesXOf.onNotes,
      postNotesOf: notesXOf.postNotes,
      centerOnStems: !hasNoteheads,
      stemReachOf: stemReachLookup(staffBar, staffTop, pxPerSpace),
      staffTop,
      staffBottom: stemBase,
      metrics,
      pxPerSpace,
    }),
    ...emitEffects({
      effects: staffBar.effects,
      xOf: xOf.body,
      columnXOf: xOf.column,
      stemXOf: notesXOf.stem,
      middleXOf: whammyXOf.middle,
      spanOf: beatSpanLookup(sites, staff),
      stemSpanOf: stemSpanLookup(staffBar, staffTop, pxPerSpace),
      staff,
      metrics,
      pxPerSpace,
    }),
    ...emitWhammyHelpers(staffBar, staff, metrics, pxPerSpace),
    ...emitBends({
      graphs: staffBar.bends,
      anchorOf,
      endXOf: xOf.end,
      bendHeadsOf: bendHeadLookup(sites),
      middleXOf: whammyXOf.middle,
      staff,
      metrics,
      pxPerSpace,
    }),
  ];
  return { primitives, beats: cells.beats, gaps: cells.gaps, xOf, notesXOf, whammyXOf, anchorOf };
}
