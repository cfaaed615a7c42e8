import type { LinePrimitive, Point, Primitive, TextPrimitive } from "@quavrelle/paint";
import { line, point, text, textWidth } from "../draw.ts";
import { bandOffset } from "../marks/bands.ts";
import type { EngraveMetrics } from "../metrics.ts";
import type { BeatLookup, BeatPlace } from "../places.ts";
import type { AlignedStaff } from "../types/aligned.ts";
import type { BendEntry, RenderPoint, WhammyGraph } from "../types/bends.ts";
import { AboveBand } from "../types/marks.ts";
import { type Box, knockOut } from "./cutting.ts";
import { pointX } from "./emit-bends.ts";
import { whammyHeight, whammyShape } from "./shapes.ts";

/** The whammy graphs above one staff of a system. */
export function emitWhammies(context: WhammyEmitContext): readonly Primitive[] {
  const { bars, staff, metrics, pxPerSpace: px } = context;
  const zeroY = staff.top - bandOffset(staff.bands, AboveBand.whammyRise);
  const graphs = bars.flatMap((bar, index) => {
    const following = bars[index + 1];
    const nextBar = following?.barIndex === bar.barIndex + 1 ? following : undefined;
    return bar.graphs.flatMap((graph): EmittedGraph[] => {
      if (graph.kind !== "whammy") return [];
      const startX = bar.placeOf(graph.voiceIndex, graph.beatIndex)?.middle;
      if (startX === undefined) return [];
      const endX = Math.max(startX, whammyEndX(graph, bar, nextBar, context) ?? startX);
      return [emitWhammyGraph(graph, startX, endX, zeroY, metrics, px)];
    });
  });
  const labels = graphs.flatMap((graph) => graph.labels);
  const boxes = labels.map((label) => labelBox(label, metrics, px));
  const lines = graphs.flatMap((graph) => graph.lines);
  return [...lines.flatMap((piece) => knockOut(piece, boxes, SHORTEST_REMNANT * px)), ...labels];
}

interface WhammyEmitContext {
  /** In order, so that a graph can run on into the next bar. */
  readonly bars: readonly WhammyBar[];
  readonly staff: AlignedStaff;
  readonly metrics: EngraveMetrics;
  readonly pxPerSpace: number;
}

/** One bar of a staff with whammies. */
interface WhammyBar {
  readonly barIndex: number;
  readonly graphs: readonly BendEntry[];
  readonly placeOf: BeatLookup<BeatPlace>;
}

interface EmittedGraph {
  readonly lines: readonly LinePrimitive[];
  readonly labels: readonly TextPrimitive[];
}

function emitWhammyGraph(
  graph: WhammyGraph,
  startX: number,
  endX: number,
  zeroY: number,
  metrics: EngraveMetrics,
  px: number,
): EmittedGraph {
  const { strokes, labels } = whammyShape(graph);
  const at = ({ offset, value }: RenderPoint) =>
    point(pointX(startX, endX, offset), zeroY - whammyHeight(value, metrics) * px);
  const size = metrics.effectTextSize * px;
  return {
    lines: strokes.flatMap(({ from, to }) => {
      if (from.value === 0 && to.value === 0) return [];
      const [start, end] = [at(from), at(to)];
      return from.value === to.value || from.offset === to.offset
        ? dashedSegment(start, end, metrics, px)
        : [line(start.x, start.y, end.x, end.y, metrics.bendLineThickness * px)];
    }),
    labels: labels.map((label) => {
      const { x, y } = at(label);
      return text(label.text, x, y - metrics.whammyLabelPadding * px - size / 2, size, "middle");
    }),
  };
}

/** Dashes from one point to another; the gaps are stretched so that the last dash ends there. */
function dashedSegment(from: Point, to: Point, metrics: EngraveMetrics, px: number): LinePrimitive[] {
  const thickness = metrics.bendLineThickness * px;
  const dash = metrics.whammyDashLength * px;
  const length = Math.hypot(to.x - from.x, to.y - from.y);
  const count = Math.round((length + metrics.whammyDashGap * px) / (dash + metrics.whammyDashGap * px));
  if (!(count >= 2)) return [line(from.x, from.y, to.x, to.y, thickness)];
  const gap = (length - count * dash) / (count - 1);
  const at = (distance: number) => {
    const fraction = distance / length;
    return point(from.x + (to.x - from.x) * fraction, from.y + (to.y - from.y) * fraction);
  };
  return Array.from({ length: count }, (_, index) => {
    const start = at(index * (dash + gap));
    const end = at(index * (dash + gap) + dash);
    return line(start.x, start.y, end.x, end.y, thickness);
  });
}

/** Where the beat after a whammy, or the whammy itself, lets its line end. */
function whammyEndX(
  { voiceIndex, beatIndex, next }: WhammyGraph,
  bar: WhammyBar,
  nextBar: WhammyBar | undefined,
  { metrics, pxPerSpace }: WhammyEmitContext,
): number | undefined {
  if (next === "whammy") return bar.placeOf(voiceIndex, beatIndex + 1)?.middle;
  if (next === "plain") return bar.placeOf(voiceIndex, beatIndex + 1)?.entry;
  const runsOn = nextBar?.graphs.some(
    (graph) =>
      graph.kind === "whammy" &&
      graph.voiceIndex === voiceIndex &&
      graph.beatIndex === 0 &&
      !graph.afterGrace,
  );
  if (runsOn) return nextBar!.placeOf(voiceIndex, 0)?.middle;
  const columnEnd = bar.placeOf(voiceIndex, beatIndex)?.end;
  return columnEnd === undefined ? undefined : columnEnd - metrics.bendEndPadding * pxPerSpace;
}

/** Above the tip of a dip, a value covers all of it but this much. Staff spaces. */
const SHORTEST_REMNANT = 0.8;

function labelBox({ text: content, x, y, size }: TextPrimitive, metrics: EngraveMetrics, px: number): Box {
  const halfWidth = textWidth(content, size, metrics.textAdvanceRatios) / 2 + 0.1 * px;
  const halfHeight = size / 2 + 0.1 * px;
  return { left: x - halfWidth, right: x + halfWidth, top: y - halfHeight, bottom: y + halfHeight };
}
