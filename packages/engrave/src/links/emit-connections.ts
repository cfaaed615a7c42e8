import type { CurvePrimitive, LinePrimitive, Point, Primitive, TextPrimitive } from "@quavrelle/paint";
import { line, point, text } from "../draw.ts";
import type { EngraveMetrics } from "../metrics.ts";
import { staffBottomOf } from "../staff-places.ts";
import { textWidth } from "../text.ts";
import type { AlignedStaff } from "../types/aligned.ts";
import type { LinkEnd, SystemLink, SystemMark } from "../types/connections.ts";
import { arcHeight, curveMiddle, tieCurve } from "./arcs.ts";
import { besideBarLines, besideLines } from "./label-place.ts";
import type { NoteAnchor, NoteAnchorLookup } from "./note-anchors.ts";
import { emitSlideMark } from "./slide-marks.ts";

/** Pixels from the system's top. */
interface ConnectionContext {
  readonly links: readonly SystemLink[];
  readonly marks: readonly SystemMark[];
  /** Undefined for a bar outside the system. */
  readonly anchorsOf: (barIndex: number) => NoteAnchorLookup | undefined;
  readonly staff: AlignedStaff;
  readonly systemLeft: number;
  readonly systemRight: number;
  /** Where bars meet. */
  readonly barLines: readonly number[];
  readonly metrics: EngraveMetrics;
  readonly pxPerSpace: number;
}

/** A link between the notes that it was drawn for. */
interface PlacedLink {
  readonly link: SystemLink;
  /** The start, or the end of a link that comes in from the system before. */
  readonly reference: NoteAnchor;
  readonly start: Point;
  readonly end: Point;
  /** Where slides and slurs must end to stay clear of accidentals. */
  readonly clearEnd: number;
  /** One end lies outside the system. */
  readonly isOpen: boolean;
}

/** Undefined when a note of the link is not drawn. */
function placeLink(link: SystemLink, context: ConnectionContext): PlacedLink | undefined {
  const { metrics, pxPerSpace: px, systemLeft, systemRight } = context;
  const anchorOf = (end: LinkEnd | undefined) =>
    end && context.anchorsOf(end.bar)?.(link.voiceIndex, end.beat, link.string, end.graceIndex);
  const from = anchorOf(link.from);
  const to = anchorOf(link.to);
  const reference = from ?? to;
  if (!reference || (link.from && !from) || (link.to && !to)) return undefined;
  const stub = metrics.connectionStubLength * px + reference.halfWidth;
  const start = from
    ? point(from.x + from.halfWidth, from.y)
    : point(Math.max(systemLeft, reference.x - stub), reference.y);
  const end = to
    ? point(to.x - to.halfWidth, to.y)
    : point(Math.min(systemRight, reference.x + stub), reference.y);
  const clearEnd = Math.min(end.x, (to?.preNotesX ?? Number.POSITIVE_INFINITY) - 0.2 * px);
  return { link, reference, start, end, clearEnd, isOpen: !from || !to };
}

/** Also a slide into another system slants: a level line would vanish on its string. */
function emitSlide(placed: PlacedLink, metrics: EngraveMetrics, px: number): LinePrimitive {
  const { link, start, end, clearEnd } = placed;
  const rise = link.ascending ? metrics.slideRise * px : -metrics.slideRise * px;
  return line(start.x, start.y + rise, clearEnd, end.y - rise, metrics.spannerLineThickness * px);
}

/** Where it has no side of its own, an arc keeps away from its stem. */
const bulgesDown = ({ reference, link }: PlacedLink): boolean =>
  link.side ? link.side === "down" : reference.stemDirection === "up";

function emitArc(
  { link, reference, start, end, clearEnd }: PlacedLink,
  isDown: boolean,
  { staff, metrics, pxPerSpace: px }: ConnectionContext,
): CurvePrimitive | undefined {
  const edge = isDown ? reference.halfHeight : -reference.halfHeight;
  const yOf = ({ y }: Point) => (link.side === "over" ? staff.top : y) + edge;
  const endX = link.kind === "tie" ? end.x : clearEnd;
  return tieCurve(
    point(start.x, yOf(start)),
    point(endX, yOf(end)),
    isDown,
    arcHeight(endX - start.x, metrics, px),
    metrics.tieThickness * px,
  );
}

function labelOf({ link, isOpen }: PlacedLink): string | undefined {
  if (isOpen) return undefined;
  if (link.kind === "hammerPull") return link.ascending ? "H" : "P";
  return link.variant === "legato" ? "sl." : undefined;
}

/** An arc that could carry a label. */
interface LabelSite {
  readonly middle: Point;
  /** How steep it is there. */
  readonly slope: number;
  readonly isDown: boolean;
}

/** The outermost arc on the side that most arcs take. */
function pickLabelSite(sites: readonly LabelSite[]): LabelSite {
  const below = sites.filter((site) => site.isDown);
  const isDown = 2 * below.length >= sites.length;
  const candidates = isDown ? below : sites.filter((site) => !site.isDown);
  const isOutside = (a: LabelSite, b: LabelSite) =>
    isDown ? a.middle.y > b.middle.y : a.middle.y < b.middle.y;
  return candidates.reduce((best, site) => (isOutside(site, best) ? site : best));
}

function emitLabel(
  label: string,
  { middle, slope, isDown }: LabelSite,
  { staff, barLines, metrics, pxPerSpace: px }: ConnectionContext,
): TextPrimitive {
  const size = metrics.effectTextSize * px;
  const width = textWidth(label, size, metrics.textAdvanceRatios);
  const distance = metrics.onNoteGap * px + size / 2 + (slope * width) / 2;
  const y = besideLines(middle.y + (isDown ? distance : -distance), isDown, staff);
  const isOnStaff = y > staff.top && y < staffBottomOf(staff);
  return text(label, isOnStaff ? besideBarLines(middle.x, width, barLines, px) : middle.x, y, size, "middle");
}

/** Ties, hammer-ons and slides of one staff of a system. */
export function emitConnections(context: ConnectionContext): readonly Primitive[] {
  const { metrics, pxPerSpace: px } = context;
  const primitives: Primitive[] = [];
  /** A chord has one label for each text. */
  const labels = new Map<string, { readonly label: string; readonly sites: LabelSite[] }>();
  for (const link of context.links) {
    const placed = placeLink(link, context);
    if (!placed) continue;
    if (link.kind === "slide") primitives.push(emitSlide(placed, metrics, px));
    if (link.variant === "shift") continue;
    const isDown = bulgesDown(placed);
    const arc = emitArc(placed, isDown, context);
    if (!arc) continue;
    primitives.push(arc);
    const label = labelOf(placed);
    if (!label) continue;
    const { from, to, voiceIndex } = link;
    const key = [voiceIndex, from?.bar, from?.beat, from?.graceIndex, to?.bar, to?.beat, label].join(":");
    const sites = labels.get(key)?.sites ?? [];
    const { start, segments } = arc;
    const { to: end } = segments[0]!;
    const slope = Math.abs(end.y - start.y) / Math.max(px, end.x - start.x);
    sites.push({ middle: curveMiddle(arc), slope, isDown });
    labels.set(key, { label, sites });
  }
  for (const { label, sites } of labels.values()) {
    primitives.push(emitLabel(label, pickLabelSite(sites), context));
  }
  for (const { bar, voiceIndex, beat, string, variant } of context.marks) {
    const note = context.anchorsOf(bar)?.(voiceIndex, beat, string);
    if (note) primitives.push(...emitSlideMark(variant, note, metrics, px));
  }
  return primitives;
}
