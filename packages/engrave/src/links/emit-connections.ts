import { byWord, type SlideIn, type SlideOut } from "@quavrelle/model";
import {
  type CurvePrimitive,
  type GlyphPrimitive,
  glyphMetrics,
  type LinePrimitive,
  type Point,
  type Primitive,
  type TextPrimitive,
} from "@quavrelle/paint";
import { glyph, type Ink, line, point, text, textWidth } from "../draw.ts";
import type { EngraveMetrics } from "../metrics.ts";
import { staffBottomOf } from "../staves.ts";
import type { AlignedStaff } from "../types/aligned.ts";
import type { LinkEnd, SystemLink, SystemMark } from "../types/measured.ts";
import { arcHeight, BULGE, curveMiddle, tieCurve } from "./arcs.ts";
import type { NoteAnchor, NoteAnchorLookup } from "./note-anchors.ts";

/** Ties, hammer-ons and slides of one staff of a system. */
export function emitConnections(context: ConnectionContext): readonly Primitive[] {
  const { metrics, pxPerSpace: px } = context;
  const primitives: Primitive[] = [];
  const chords = new Map<string, ChordArcs>();
  for (const link of context.links) {
    const placed = placeLink(link, context);
    if (!placed) continue;
    if (link.kind === "slide") primitives.push(emitSlide(placed, metrics, px));
    if (link.variant === "shift") continue;
    const isDown = bulgesDown(placed);
    const arc = emitArc(placed, isDown, context);
    if (!arc) continue;
    primitives.push(arc);
    const { from, to, voiceIndex } = link;
    const key = [voiceIndex, from?.bar, from?.beat, from?.graceIndex, to?.bar, to?.beat].join(":");
    const chord: ChordArcs = chords.get(key) ?? { labelled: new Map(), ties: [] };
    chords.set(key, chord);
    const { start, segments } = arc;
    const { to: end } = segments[0]!;
    const slope = Math.abs(end.y - start.y) / Math.max(px, end.x - start.x);
    const site = { middle: curveMiddle(arc), slope, isDown };
    const label = labelOf(placed);
    if (label) chord.labelled.set(label, [...(chord.labelled.get(label) ?? []), site]);
    else if (link.kind === "tie") chord.ties.push(site);
  }
  for (const { labelled, ties } of chords.values()) {
    // Two labels outside the ties would stand on each other.
    const others = labelled.size === 1 ? ties : [];
    for (const [label, sites] of labelled) {
      primitives.push(emitLabel(label, pickLabelSite(sites, others), context));
    }
  }
  for (const { bar, voiceIndex, beat, string, variant } of context.marks) {
    const note = context.anchorsOf(bar)?.(voiceIndex, beat, string);
    if (note) primitives.push(...emitSlideMark(variant, note, metrics, px));
  }
  return primitives;
}

/** Pixels from the system's top. */
interface ConnectionContext {
  readonly links: readonly SystemLink[];
  readonly marks: readonly SystemMark[];
  /** Undefined for a bar outside the system. */
  readonly anchorsOf: (barIndex: number) => NoteAnchorLookup | undefined;
  readonly staff: AlignedStaff;
  readonly systemLeft: number;
  /** Where the room for notes ends in the last bar: at its line, or before the signatures of the next system. */
  readonly notesRight: number;
  /** What stands where bars meet: their lines, repeat signs and signatures. */
  readonly barSigns: readonly HorizontalSpan[];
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
  /** What a tie must not cross out at its end. */
  readonly signs: readonly Ink[];
  /** One end lies outside the system. */
  readonly isOpen: boolean;
}

/** Undefined when a note of the link is not drawn. */
function placeLink(link: SystemLink, context: ConnectionContext): PlacedLink | undefined {
  const { metrics, pxPerSpace: px, systemLeft, notesRight } = context;
  const anchorOf = (end: LinkEnd | undefined) =>
    end && context.anchorsOf(end.bar)?.(link.voiceIndex, end.beat, link.string, end.graceIndex);
  const from = anchorOf(link.from);
  const to = anchorOf(link.to);
  const reference = from ?? to;
  if (!reference || (link.from && !from) || (link.to && !to)) return undefined;
  const stub = metrics.connectionStubLength * px;
  const isSlide = link.kind === "slide";
  const arrival = reference.preNotesX ?? reference.x - reference.halfWidth;
  const start = from
    ? point(isSlide ? from.lineStart : from.arcStart[bulgesDown({ link, reference }) ? "down" : "up"], from.y)
    : point(Math.max(systemLeft, arrival - stub), reference.y);
  const end = to ? point(isSlide ? to.left : to.x - to.halfWidth, to.y) : point(notesRight, reference.y);
  const clearEnd = Math.min(end.x, (to?.preNotesX ?? Number.POSITIVE_INFINITY) - 0.2 * px);
  return { link, reference, start, end, clearEnd, signs: to?.signs ?? [], isOpen: !from || !to };
}

/** Also a slide into another system slants: a level line would vanish on its string. */
function emitSlide(placed: PlacedLink, metrics: EngraveMetrics, px: number): LinePrimitive {
  const { link, start, end, clearEnd } = placed;
  const rise = link.ascending ? metrics.slideRise * px : -metrics.slideRise * px;
  return line(start.x, start.y + rise, clearEnd, end.y - rise, metrics.spannerLineThickness * px);
}

/** Where it has no side of its own, an arc keeps away from its stem. */
const bulgesDown = ({ reference, link }: Pick<PlacedLink, "reference" | "link">): boolean =>
  link.side ? link.side === "down" : reference.stemDirection === "up";

function emitArc(
  placed: PlacedLink,
  isDown: boolean,
  { staff, metrics, pxPerSpace: px }: ConnectionContext,
): CurvePrimitive | undefined {
  const { link, reference, start, end, clearEnd, isOpen } = placed;
  const endX = link.kind === "tie" ? beforeSigns(placed, isDown, metrics, px) : clearEnd;
  const missing = isOpen ? 0 : Math.max(0, SHORTEST_ARC * px - (endX - start.x));
  const isEndFree = endX === end.x;
  // Between close notes it reaches over both, at some distance.
  const reach = Math.min(reference.halfWidth, isEndFree ? missing / 2 : missing);
  const distance = reference.halfHeight + reach / 2;
  const yOf = ({ y }: Point) => (link.side === "over" ? staff.top : y) + (isDown ? distance : -distance);
  const left = start.x - reach;
  const right = isEndFree ? endX + reach : endX;
  return tieCurve(
    point(left, yOf(start)),
    point(right, yOf(end)),
    isDown,
    arcHeight(right - left, metrics, px),
    metrics.tieThickness * px,
  );
}

/** In staff spaces. */
const SHORTEST_ARC = 1.5;

/** Where a tie ends: at its note, or before the fingers and accidentals of the chord that it would cross out. */
function beforeSigns(
  { reference, start, end, signs }: PlacedLink,
  isDown: boolean,
  metrics: EngraveMetrics,
  px: number,
): number {
  const length = end.x - start.x;
  const height = arcHeight(length, metrics, px) + metrics.tieThickness * px;
  const outwards = isDown ? 1 : -1;
  const near = end.y + outwards * reference.halfHeight;
  const crossed = signs.filter(({ left, top, bottom }) => {
    // It leaves its end towards the control point, which is a quarter of its length away.
    const far = near + outwards * height * Math.min(BULGE, (4 * (end.x - left)) / length);
    return top < Math.max(near, far) && bottom > Math.min(near, far);
  });
  return Math.min(end.x, ...crossed.map(({ left }) => left - PREFIX_GAP * px));
}

/** Staff spaces between a tie and a finger or accidental. */
const PREFIX_GAP = 0.2;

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

/** The arcs from one chord to the next. It has one label for each text. */
interface ChordArcs {
  readonly labelled: Map<string, readonly LabelSite[]>;
  readonly ties: LabelSite[];
}

/** The outermost arc on the side that most of the label's own arcs take: among ties it could not be read. */
function pickLabelSite(sites: readonly LabelSite[], ties: readonly LabelSite[]): LabelSite {
  const isDown = 2 * sites.filter((site) => site.isDown).length >= sites.length;
  const candidates = [...sites, ...ties].filter((site) => site.isDown === isDown);
  const isOutside = (a: LabelSite, b: LabelSite) =>
    isDown ? a.middle.y > b.middle.y : a.middle.y < b.middle.y;
  return candidates.reduce((best, site) => (isOutside(site, best) ? site : best));
}

function emitLabel(
  label: string,
  { middle, slope, isDown }: LabelSite,
  { staff, barSigns, metrics, pxPerSpace: px }: ConnectionContext,
): TextPrimitive {
  const size = metrics.effectTextSize * px;
  const width = textWidth(label, size, metrics.textAdvanceRatios);
  const distance = metrics.onNoteGap * px + size / 2 + (slope * width) / 2;
  const y = besideLines(middle.y + (isDown ? distance : -distance), isDown, staff);
  const isOnStaff = y > staff.top && y < staffBottomOf(staff);
  return text(label, isOnStaff ? besideSigns(middle.x, width, barSigns, px) : middle.x, y, size, "middle");
}

/** The nearest place off the staff's lines, outwards from the arc: on a line a letter is hard to read. */
export function besideLines(
  y: number,
  isDown: boolean,
  { top, lineGap, lineCount }: Pick<AlignedStaff, "top" | "lineGap" | "lineCount">,
): number {
  const gap = (y - top) / lineGap - 0.5;
  const nearest = isDown ? Math.ceil(gap - SLACK) : Math.floor(gap + SLACK);
  return nearest >= -1 && nearest < lineCount ? top + (nearest + 0.5) * lineGap : y;
}

/** The part of a line gap by which a label may come nearer to its arc: small letters don't fill their height. */
const SLACK = 0.25;

/** The nearest x at which a text of that width stands clear of the signs. */
function besideSigns(x: number, width: number, signs: readonly HorizontalSpan[], px: number): number {
  const distance = width / 2 + SIGN_GAP * px;
  const crossed = signs.find(({ left, right }) => x > left - distance && x < right + distance);
  if (!crossed) return x;
  return 2 * x < crossed.left + crossed.right ? crossed.left - distance : crossed.right + distance;
}

type HorizontalSpan = Pick<Ink, "left" | "right">;

/** Staff spaces between a label and the signs where bars meet. */
const SIGN_GAP = 0.4;

/** A slide into or out of one note; nothing for a kind that is not known. */
function emitSlideMark(
  variant: string,
  note: NoteAnchor,
  metrics: EngraveMetrics,
  px: number,
): readonly Primitive[] {
  const shape = SHAPES.get(variant);
  if (!shape) return [];
  const width = slideMarkWidth(variant, metrics) * px;
  const rise = metrics.slideRise * px * (shape.rises ? 1 : -1);
  const gap = metrics.onNoteGap * px;
  const x = shape.side === "after" ? note.lineStart + gap : (note.preNotesX ?? note.left) - gap - width;
  if (shape.isWavy) return emitWave(x, note.y, width, 3 * rise, px);
  return [line(x, note.y + rise, x + width, note.y - rise, metrics.spannerLineThickness * px)];
}

/** The length of a slide into or out of one note, in staff spaces; 0 for a kind that is not known. */
export function slideMarkWidth(variant: string, metrics: EngraveMetrics): number {
  const shape = SHAPES.get(variant);
  if (!shape) return 0;
  return shape.isWavy ? 2 * metrics.slideWidth : metrics.slideWidth;
}

interface SlideShape {
  readonly side: "before" | "after";
  readonly rises: boolean;
  readonly isWavy?: true;
}

const SHAPES = byWord<SlideIn | Exclude<SlideOut, "shift" | "legato">, SlideShape>({
  fromBelow: { side: "before", rises: true },
  fromAbove: { side: "before", rises: false },
  outUp: { side: "after", rises: true },
  outDown: { side: "after", rises: false },
  pickSlideUp: { side: "after", rises: true, isWavy: true },
  pickSlideDown: { side: "after", rises: false, isWavy: true },
});

/** A wavy line that climbs or falls by `rise` over a width, in whole waves. */
function emitWave(x: number, y: number, width: number, rise: number, px: number): readonly GlyphPrimitive[] {
  const { advance, bbox } = glyphMetrics("guitarVibratoStroke");
  const step = advance * px;
  const count = Math.max(1, Math.floor(width / step));
  const middle = ((bbox.y0 + bbox.y1) / 2) * px;
  return Array.from({ length: count }, (_, wave) =>
    glyph("guitarVibratoStroke", x + wave * step, y - (rise * wave) / count - middle, px),
  );
}
