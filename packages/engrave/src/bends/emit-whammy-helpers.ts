/*
 * Draws the small heads at the pitches of a whammy and joins them by pointed arcs.
 * emitWhammyHelpers walks the columns of a bar and hands their cells to emitCell, which follows
 * one string at a time: from a head before the note, if there is one, to the note and on through
 * the whammy's heads in list order. edgeOf turns these stops into points, and tent draws the arc
 * between two neighbours. Positions are in pixels, with y growing downwards.
 */
import type { StemDirection } from "@quavrelle/model";
import { glyphAdvance, glyphMetrics, type Point, type Primitive } from "@quavrelle/paint";
import { point } from "../draw.ts";
import { bodyX, headCenterX } from "../heads.ts";
import { arcHeight } from "../links/arcs.ts";
import type { EngraveMetrics } from "../metrics.ts";
import { stepsY } from "../staff-places.ts";
import type { AlignedStaff, StaffBarLayout } from "../types/aligned.ts";
import type { ColumnCell } from "../types/columns.ts";
import { smallHeadEndRoom } from "./head-places.ts";
import { smallHead, tentDirection, whammyHelperStrings } from "./helper-heads.ts";
import { bendPrefixLayout } from "./prefix-layout.ts";

/** A pointed arc between two heads; none between heads at one place. */
function tent(
  from: Point,
  to: Point,
  direction: StemDirection,
  metrics: EngraveMetrics,
  px: number,
): readonly Primitive[] {
  const dx = to.x - from.x;
  const dy = to.y - from.y;
  const length = Math.hypot(dx, dy);
  // Also keeps the divisions by length below from yielding NaN.
  if (length === 0) return [];
  const height = arcHeight(dx, metrics, px) * (direction === "up" ? 1 : -1);
  // The apex stands off the middle of the chord at a right angle. With dx 30, dy 40 and height 10
  // it moves by (8, -6) for "up", and by (-8, 6) for "down".
  const apex = point(
    (from.x + to.x) / 2 + (height * dy) / length,
    (from.y + to.y) / 2 - (height * dx) / length,
  );
  const thickness = metrics.bendLineThickness * px;
  return [{ kind: "path", role: "main", points: [from, apex, to], mode: "stroke", thickness }];
}

/** Where an arc meets a head: at its upper or lower edge. */
function edgeOf(
  x: number,
  y: number,
  name: Parameters<typeof glyphMetrics>[0],
  size: number,
  direction: StemDirection,
) {
  const { bbox } = glyphMetrics(name);
  return point(x, y + (direction === "up" ? bbox.y0 : bbox.y1) * size);
}

/** The small heads of one beat. `lastX` is the middle of the last of them. */
function emitCell(
  cell: ColumnCell,
  x: number,
  lastX: number,
  staff: AlignedStaff,
  metrics: EngraveMetrics,
  px: number,
): readonly Primitive[] {
  const small = px * metrics.graceScale;
  const halfSmall = (glyphAdvance("noteheadBlack") * small) / 2;
  const strings = whammyHelperStrings(cell);
  return strings.flatMap((string, index): readonly Primitive[] => {
    const direction = tentDirection(index, strings.length, cell.stemDirection);
    const note = cell.heads.find((head) => head.string === string);
    const noteX = note ? headCenterX(cell, note, x, cell.stemDirection, px) : lastX;
    // Without a note on this string this stays undefined, so the first small head gets no arc and
    // only starts the chain.
    let last = note && edgeOf(noteX, stepsY(staff, note.steps), note.glyph, px, direction);
    const primitives: Primitive[] = [];
    // Only the arc from this head is added here, not the head itself.
    const before = cell.bendHeads.find((head) => head.at === "pre" && head.whammy && head.string === string);
    if (before && last) {
      const headX = x + bendPrefixLayout(cell.bendHeads, metrics.graceScale)!.headX * px + halfSmall;
      const start = edgeOf(headX, stepsY(staff, before.steps), "noteheadBlack", small, direction);
      primitives.push(...tent(start, last, direction, metrics, px));
    }
    for (const reached of cell.whammyHeads) {
      if (reached.string !== string) continue;
      const centerX = reached.at === "end" ? lastX : (noteX + lastX) / 2;
      primitives.push(...smallHead(reached, centerX, staff, metrics, small));
      const head = edgeOf(centerX, stepsY(staff, reached.steps), "noteheadBlack", small, direction);
      if (last) primitives.push(...tent(last, head, direction, metrics, px));
      last = head;
    }
    return primitives;
  });
}

/** The small heads that show a whammy's pitches on a staff with noteheads. */
export function emitWhammyHelpers(
  staffBar: StaffBarLayout,
  staff: AlignedStaff,
  metrics: EngraveMetrics,
  pxPerSpace: number,
): readonly Primitive[] {
  const primitives: Primitive[] = [];
  for (const placed of staffBar.columns) {
    const lastX = placed.x + placed.width - smallHeadEndRoom(metrics) * pxPerSpace;
    for (const cell of placed.column.cells) {
      // Heads before the note are kept in bendHeads, so that list counts too. A cell that has only
      // other bend heads passes, but gives no strings and draws nothing.
      if (cell.isGrace || cell.bendHeads.length + cell.whammyHeads.length === 0) continue;
      primitives.push(...emitCell(cell, bodyX(placed, pxPerSpace), lastX, staff, metrics, pxPerSpace));
    }
  }
  return primitives;
}
