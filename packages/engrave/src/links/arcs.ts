import type { CurvePrimitive, Point } from "@quavrelle/paint";
import { point } from "../draw.ts";
import type { EngraveMetrics } from "../metrics.ts";
import { stringLine } from "../staves.ts";
import type { ArcSide, BarLink, LinkAnchor, SystemLink, TickColumn } from "../types/measured.ts";

/**
 * A crescent from one point to another, thickest at its middle. Its first segment is the inner edge. Undefined
 * when the points coincide.
 */
export function tieCurve(
  a: Point,
  b: Point,
  isDown: boolean,
  height: number,
  thickness: number,
): CurvePrimitive | undefined {
  const [left, right] = a.x <= b.x ? [a, b] : [b, a];
  const dx = right.x - left.x;
  const dy = right.y - left.y;
  const length = Math.hypot(dx, dy);
  if (length === 0) return undefined;
  const side = isDown ? -1 : 1;
  const at = (fraction: number, above: number) =>
    point(
      left.x + fraction * dx + (above * side * dy) / length,
      left.y + fraction * dy - (above * side * dx) / length,
    );
  const outer = height + thickness;
  return {
    kind: "curve",
    role: "main",
    start: left,
    segments: [
      { control1: at(0.25, height), control2: at(0.75, height), to: right },
      { control1: at(0.75, outer), control2: at(0.25, outer), to: left },
    ],
    mode: "fill",
    thickness: 0,
  };
}

/** How far a curve bulges, as a part of the way to its control points. */
export const BULGE = 0.75;

/** How high an arc over a horizontal distance is, in pixels. */
export const arcHeight = (distance: number, metrics: EngraveMetrics, px: number): number =>
  Math.min(metrics.tieHeight * px, Math.abs(distance) * metrics.tieHeightSpanRatio);

/** The middle of a curve's first segment. */
export function curveMiddle({ start, segments }: CurvePrimitive): Point {
  const { control1, control2, to } = segments[0]!;
  const middle = (axis: "x" | "y") => (start[axis] + 3 * control1[axis] + 3 * control2[axis] + to[axis]) / 8;
  return point(middle("x"), middle("y"));
}

/*
 * On tablature an arc bulges between the strings, towards the middle of the staff. Where a fret number stands in its
 * way it takes the other side, or leaves the staff over the top string.
 */

/** The links of a bar of tablature with the sides on which their arcs find room. */
export function withArcSides(
  links: readonly BarLink[],
  columns: readonly TickColumn[],
  lineCount: number,
): readonly BarLink[] {
  const sided = links.map((link) =>
    link.variant === "shift" ? link : { ...link, side: arcSide(link, columns, lineCount) },
  );
  return sided.map((link) => (link.side ? { ...link, side: sideInChord(link, sided) } : link));
}

const arcSide = (link: BarLink, columns: readonly TickColumn[], lineCount: number): ArcSide =>
  freeSide(link, link.string <= lineCount / 2 ? "down" : "up", columnsBetween(link, columns));

/** The side of an arc over a bar line: the frets before its target may stand in its way, too. */
export const sideOverBarLine = (
  link: Pick<SystemLink, "string" | "voiceIndex" | "from" | "to" | "side">,
  source: readonly TickColumn[],
  target: readonly TickColumn[],
): ArcSide | undefined =>
  link.side &&
  freeSide(link, link.side, [
    ...columnsBetween({ ...link, to: undefined }, source),
    ...columnsBetween({ ...link, from: undefined }, target),
  ]);

/** The columns of a bar that an arc passes. */
function columnsBetween(
  { voiceIndex, from, to }: Pick<BarLink, "voiceIndex" | "from" | "to">,
  columns: readonly TickColumn[],
): readonly TickColumn[] {
  const start = from ? columnOf(columns, voiceIndex, from) + 1 : 0;
  return columns.slice(start, columnOf(columns, voiceIndex, to));
}

/** The side that an arc would like best, unless it would cross out a fret of the columns that it passes. */
function freeSide(link: Pick<BarLink, "string">, wanted: ArcSide, passed: readonly TickColumn[]): ArcSide {
  if (wanted === "over") return wanted;
  const strings = passed.flatMap(({ cells }) =>
    cells.flatMap(({ frets }) => frets.map((fret) => fret.string)),
  );
  const isFree = (side: "up" | "down") =>
    !strings.some((string) => {
      const distance = side === "down" ? string - link.string : link.string - string;
      return distance > 0 && distance <= COVERED_STRINGS;
    });
  if (isFree(wanted)) return wanted;
  const other = wanted === "down" ? "up" : "down";
  return isFree(other) ? other : "over";
}

/** The index of the column in which a note stands, or of the end of the bar for a note beyond it. */
function columnOf(columns: readonly TickColumn[], voiceIndex: number, note: LinkAnchor | undefined): number {
  if (!note) return columns.length;
  return columns.findIndex(({ cells }) =>
    cells.some(
      (cell) =>
        cell.voiceIndex === voiceIndex &&
        cell.beatIndex === note.beat &&
        (cell.isGrace ? cell.graceIndex : undefined) === note.graceIndex,
    ),
  );
}

/** So many strings beside its own an arc covers with its label. */
const COVERED_STRINGS = 3;

/** The side of a link between two chords. All links take that of most of them where two would cross. */
function sideInChord(link: BarLink, links: readonly BarLink[]): ArcSide | undefined {
  const chord = links.filter((other) => other.side && joinSameBeats(other, link));
  if (!chord.some((upper) => chord.some((lower) => faceEachOther(upper, lower)))) return link.side;
  return 2 * chord.filter(({ side }) => side === "down").length > chord.length ? "down" : "up";
}

/** Whether two links lead from one chord to the same other one. */
export const joinSameBeats = (a: BarLink, b: BarLink): boolean =>
  a.voiceIndex === b.voiceIndex && isSameNote(a.from, b.from) && isSameNote(a.to, b.to);

const isSameNote = (a: LinkAnchor | undefined, b: LinkAnchor | undefined): boolean =>
  a?.beat === b?.beat && a?.graceIndex === b?.graceIndex;

/** Whether two arcs would meet in the room between their strings, with their label or without. */
const faceEachOther = (upper: BarLink, lower: BarLink): boolean =>
  upper.side === "down" &&
  lower.side === "up" &&
  lower.string > upper.string &&
  lower.string <= upper.string + COVERED_STRINGS;

/** How far the arcs of a tablature and their labels reach above its top line, in staff spaces. */
export function tabArcReach(
  links: readonly Pick<BarLink, "side" | "string">[],
  lineCount: number,
  metrics: EngraveMetrics,
): number {
  const arc = metrics.tabTextSize / 2 + BULGE * (metrics.tieHeight + metrics.tieThickness);
  const label = metrics.onNoteGap + metrics.effectTextSize;
  let reach = 0;
  for (const { side, string } of links) {
    if (side !== "up" && side !== "over") continue;
    const line = side === "over" ? 0 : stringLine(string, lineCount);
    reach = Math.max(reach, arc + label - line * metrics.tabLineGap);
  }
  return reach;
}
