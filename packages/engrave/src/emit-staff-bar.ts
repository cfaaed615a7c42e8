import type { Primitive } from "@quavrelle/paint";
import {
  emitDots,
  emitStaffCell,
  emitStaffCellLedgers,
  fingeringGaps,
  ledgerExtension,
  stemDotsOf,
} from "./bar/cells.ts";
import { emitFrets } from "./bar/frets.ts";
import { emitCourtesy, emitStandardPrefix, emitTimeSignature } from "./bar/signatures.ts";
import { emitBends } from "./bends/emit-bends.ts";
import { emitWhammyHelpers } from "./bends/helper-heads.ts";
import { glyphInk } from "./draw.ts";
import { bodyX, cellStemX, headStartX } from "./heads.ts";
import { noteAnchorLookup } from "./links/note-anchors.ts";
import { isShared } from "./marks/bands.ts";
import { emitRepeatCount } from "./marks/bar-number.ts";
import { emitEffects } from "./marks/beat-symbols.ts";
import { closeTopLookup } from "./marks/close-marks.ts";
import { headX, signaturesRight } from "./marks/texts.ts";
import {
  beatLookup,
  beatPlaceLookup,
  beatSpanLookup,
  cellSiteLookup,
  cellSites,
  stemReachLookup,
  stemSpanLookup,
} from "./places.ts";
import { emitGraceStem, emitStems, tabStemSpanLookup, visibleVoices } from "./rhythm/emit-stems.ts";
import { emitEmptyBarRest, emitRest } from "./rhythm/rests.ts";
import { emitTuplets, withoutTwins } from "./rhythm/tuplets.ts";
import {
  drawsNoteheads,
  gapsBehind,
  type LineGap,
  staffBottomOf,
  stepsY,
  tabRhythmOffset,
} from "./staves.ts";
import { emitMultiRest } from "./system/multi-rest.ts";
import type { StaffBarScene } from "./types/aligned.ts";
import type { ColumnCell } from "./types/measured.ts";

/**
 * Draws one bar of one staff. What it draws depends on the scene alone. Gives the holes that frets, fingers and
 * values need in its lines.
 */
export function emitStaffBar(scene: StaffBarScene, draw: Draw): readonly LineGap[] {
  const { staffBar, staff, metrics, pxPerSpace } = scene;
  const { kind, top: staffTop } = staff;
  const hasNoteheads = drawsNoteheads(kind);
  const staffBottom = staffBottomOf(staff);
  const stemBase = hasNoteheads ? staffBottom : staffBottom + tabRhythmOffset(metrics) * pxPerSpace;

  const sites = cellSites(staffBar, pxPerSpace);
  const placeOf = beatPlaceLookup(sites, kind, pxPerSpace);
  const anchorOf = noteAnchorLookup(staffBar, staff, metrics, pxPerSpace);

  emitFurniture(scene, draw);
  const gaps = [...emitCells(scene, stemBase, draw)];
  draw(
    emitStems({
      beams: visibleVoices(staffBar.beams, kind),
      plan: staffBar.stemPlan,
      placeOf,
      dotsOf: kind === "tab" ? beatLookup(sites, ({ cell }) => stemDotsOf(cell)) : undefined,
      staffTop,
      staffBottom: stemBase,
      metrics,
      pxPerSpace,
    }),
  );
  if (staffBar.tuplets.length > 0) {
    draw(
      emitTuplets({
        tuplets: hasNoteheads ? staffBar.tuplets : withoutTwins(visibleVoices(staffBar.tuplets, kind)),
        placeOf,
        centerOnStems: !hasNoteheads,
        stemReachOf: stemReachLookup(staffBar, staffTop, pxPerSpace),
        staffTop,
        staffBottom: stemBase,
        metrics,
        pxPerSpace,
      }),
    );
  }
  if (staffBar.effects.bands.length + staffBar.effects.marks.length > 0) {
    draw(
      emitEffects({
        effects: staffBar.effects,
        placeOf,
        closeTopOf: closeTopLookup(staffBar, staff, metrics, pxPerSpace),
        spanOf: beatSpanLookup(sites, staff),
        stemSpanOf: hasNoteheads
          ? stemSpanLookup(staffBar, staffTop, pxPerSpace)
          : tabStemSpanLookup(visibleVoices(staffBar.beams, kind), stemBase, metrics, pxPerSpace),
        staff,
        metrics,
        pxPerSpace,
      }),
    );
  }
  draw(emitWhammyHelpers(staffBar, staff, metrics, pxPerSpace));
  if (staffBar.bends.length > 0) {
    const bends = emitBends({
      graphs: staffBar.bends,
      anchorOf,
      siteOf: cellSiteLookup(sites),
      staff,
      metrics,
      pxPerSpace,
    });
    draw(bends.primitives);
    gaps.push(...bends.gaps);
  }
  return gaps;
}

/** Takes primitives in painting order. */
type Draw = (primitives: readonly Primitive[]) => void;

/** Signatures and the marks that stand once in a bar. */
function emitFurniture(scene: StaffBarScene, draw: Draw): void {
  const { bar, staffBar, staff, metrics, pxPerSpace: px } = scene;
  const { ornaments } = bar;
  const rightLineX = bar.x + bar.width - ornaments.right.width * px;
  const drawMarks = (onStaff: boolean) => {
    for (const mark of staffBar.marks) {
      const isMeant = (mark.bands.length === 0) === onStaff && (scene.isFirstStaff || !isShared(mark));
      if (mark.emit && isMeant) draw(mark.emit(scene));
    }
  };
  draw(emitTimeSignature(staffBar.timeSignature, signaturesRight(scene), staff, px));
  drawMarks(true);
  if (staffBar.emptyBarRest && bar.restBars === 0) draw([emitEmptyBarRest(bar, staff, px)]);
  draw(emitStandardPrefix(staffBar.prefix, headX(bar, px), staff, px));
  if (staffBar.courtesy) draw(emitCourtesy(staffBar.courtesy, rightLineX, staff, px));
  if (scene.isFirstStaff) draw(emitRepeatCount(ornaments.repeatCount, bar, staff, metrics, px));
  drawMarks(false);
  if (bar.restBars > 0) draw(emitMultiRest(bar, staff, px));
}

/** Draws notes and rests, on top of the ledger lines of the whole bar. Gives the holes in the staff's lines. */
function emitCells(scene: StaffBarScene, stemBase: number, draw: Draw): readonly LineGap[] {
  const { bar, staffBar, staff, metrics, pxPerSpace: px } = scene;
  const hasNoteheads = drawsNoteheads(staff.kind);
  const gaps: LineGap[] = [];
  if (hasNoteheads) {
    const extension = ledgerExtension(staffBar.columns, staff, metrics, px);
    for (const placed of staffBar.columns) {
      for (const cell of placed.column.cells) {
        const scale = cell.isGrace ? px * metrics.graceScale : px;
        if (cell.isRest) continue;
        draw(emitStaffCellLedgers(cell, bodyX(placed, px), staff, metrics, scale, extension));
      }
    }
  }
  for (const placed of staffBar.columns) {
    const x = bodyX(placed, px);
    for (const cell of placed.column.cells) {
      if (cell.isRest && (bar.restBars > 0 || cell.uselessRest)) continue;
      const scale = cell.isGrace ? px * metrics.graceScale : px;
      if (cell.isRest) {
        if (!cell.deadSlapped) draw(emitRest(cell, headStartX(cell, x, px), staff, metrics, px));
      } else if (hasNoteheads) {
        draw(emitStaffCell(cell, x, cell.stemDirection, staff, metrics, scale));
        if (cell.fingerings.length > 0) gaps.push(...fingeringGaps(cell, x, staff, scale));
      } else {
        const frets = emitFrets(cell, x, staff, metrics, px);
        draw(frets.primitives);
        for (const gap of frets.gaps) gaps.push(gap);
      }
      if (cell.dots > 0) {
        const dots = emitDots(cell, x, staff, metrics, px);
        draw(dots);
        // On its string, a dot would hardly be seen.
        if (!hasNoteheads) for (const dot of dots) gaps.push(...gapsBehind(glyphInk(dot), staff, px));
      }
      if (cell.isGrace && !cell.isRest) draw(emitStemOfGrace(scene, cell, x, stemBase, scale));
    }
  }
  return gaps;
}

function emitStemOfGrace(
  { staff, metrics }: StaffBarScene,
  cell: ColumnCell,
  x: number,
  stemBase: number,
  scale: number,
): readonly Primitive[] {
  if (cell.frets.length === 0 && cell.heads.length === 0) return [];
  const steps = cell.heads.map((head) => head.steps);
  const highest = stepsY(staff, Math.min(...steps));
  const lowest = stepsY(staff, Math.max(...steps));
  const isUp = cell.stemDirection === "up";
  return emitGraceStem({
    x: cellStemX(cell, x, staff.kind, scale),
    direction: cell.stemDirection,
    duration: cell.duration,
    isCrossed: cell.isAcciaccatura && steps.length > 0,
    heads: steps.length > 0 ? { foot: isUp ? lowest : highest, far: isUp ? highest : lowest } : undefined,
    staffTop: staff.top,
    staffBottom: stemBase,
    metrics,
    pxPerSpace: scale,
  });
}
