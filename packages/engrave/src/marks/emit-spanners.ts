import {
  type CurvePrimitive,
  glyphAdvance,
  glyphMetrics,
  isGlyphName,
  type Primitive,
} from "@quavrelle/paint";
import { dashedRun, glyph, line, point, text, textWidth } from "../draw.ts";
import { curveMiddle } from "../links/arcs.ts";
import type { EngraveMetrics } from "../metrics.ts";
import type { BeatLookup, BeatPlace } from "../places.ts";
import type { AlignedStaff } from "../types/aligned.ts";
import { AboveBand, type BandPlace, type SpannerKind, type SystemSpan } from "../types/marks.ts";
import { bandGlyph, bandLine, bandTextY } from "./bands.ts";
import type { CloseTop } from "./close-marks.ts";
import { ottavaGlyph, spannerBand, spannerLabel, THROUGHOUT, vibratoGlyph } from "./spanners.ts";

/** The held techniques of one staff of a system. */
export function emitSpanners(context: SpannerEmitContext): readonly Primitive[] {
  const { staff, systemRight, metrics, pxPerSpace: px } = context;
  const placed = context.spans.flatMap((span) => placeSpan(span, context));
  const gap = metrics.effectBandPadding * px;
  /** Where the run begins that comes next at each height. */
  const nextXs = new Map<number, number>();
  const runs = joinVoices(placed)
    .reverse()
    .map((span) => {
      const place = spannerBand(span.kind, span.variant);
      const lineY = Math.max(bandLine(staff, place, gap), span.closeTop - gap);
      const nextX = nextXs.get(lineY);
      nextXs.set(lineY, span.startX);
      return emitSpan({ span, nextX, side: place.side, lineY, systemRight, metrics, px });
    });
  return runs.reverse().flat();
}

/** Pixels from the system's top. */
interface SpannerEmitContext {
  readonly spans: readonly SystemSpan[];
  /** Undefined for a beat that was not drawn. */
  readonly placeOf: (
    barIndex: number,
    ...beat: Parameters<BeatLookup<BeatPlace>>
  ) => Pick<BeatPlace, "column" | "entry" | "body" | "notesEnd" | "end"> | undefined;
  readonly closeTopOf: (barIndex: number, ...place: Parameters<CloseTop>) => number;
  /** Of ties and slurs. */
  readonly arcs: readonly CurvePrimitive[];
  readonly staff: AlignedStaff;
  readonly systemRight: number;
  readonly metrics: EngraveMetrics;
  readonly pxPerSpace: number;
}

/** A technique held from x to x, whichever voices hold it. */
interface PlacedSpan extends Pick<SystemSpan, "kind" | "variant" | "continuesBefore" | "continuesAfter"> {
  /** Where its first column begins. */
  readonly columnX: number;
  readonly startX: number;
  readonly endX: number;
  /** Where the next beat begins: a line that is too short to be seen may go on until there. */
  readonly mostX: number;
  /** On what it may stand close to its notes. */
  readonly closeTop: number;
}

function placeSpan(span: SystemSpan, context: SpannerEmitContext): PlacedSpan[] {
  const first = context.placeOf(span.fromBar, span.voiceIndex, span.fromBeat);
  if (!first) return [];
  // Grace notes are written under the ottava of their beat.
  const startX = span.kind === "ottava" ? first.entry : first.body;
  const { kind, variant, continuesBefore, continuesAfter } = span;
  const last = context.placeOf(span.toBar, span.toVoice, span.toBeat) ?? first;
  const closeTop = closeTopOf(span, startX, last.end, context);
  const place = { kind, variant, continuesBefore, continuesAfter, columnX: first.column, startX, closeTop };
  if (continuesAfter) return [{ ...place, endX: context.systemRight, mostX: context.systemRight }];
  // Close to the notes, the next one may have an ornament at the same height.
  const mostX = last.end - (isClose(place) ? context.pxPerSpace : 0);
  return [{ ...place, endX: LASTING.has(kind) ? mostX : last.notesEnd, mostX }];
}

/** Close to its notes, a trill over a bar line would cross out the number of the bar. */
function closeTopOf(
  { kind, fromBar, toBar, ...beats }: SystemSpan,
  startX: number,
  endX: number,
  context: SpannerEmitContext,
): number {
  if (kind !== "trill" || fromBar !== toBar) return Number.NEGATIVE_INFINITY;
  // The bar doesn't know of ties into the next one.
  const own = context.arcs.filter(({ start }) => start.x > startX && start.x < endX);
  const top = context.closeTopOf(fromBar, beats, AboveBand.trill);
  return Math.min(top, ...own.map((arc) => curveMiddle(arc).y));
}

const isClose = ({ closeTop }: Pick<PlacedSpan, "closeTop">) => closeTop > Number.NEGATIVE_INFINITY;

/** Waves and hairpins last as long as their last beat, lines end behind its notes. */
const LASTING: ReadonlySet<SpannerKind> = new Set(["vibrato", "trill", "crescendo"]);

/** Joins what several voices hold alike at the same time. Sorted from left to right. */
function joinVoices(spans: readonly PlacedSpan[]): PlacedSpan[] {
  const joined: PlacedSpan[] = [];
  const latest = new Map<string, number>();
  for (const span of [...spans].sort((a, b) => a.startX - b.startX || (nameOf(a) < nameOf(b) ? -1 : 1))) {
    const index = latest.get(nameOf(span));
    const open = index === undefined ? undefined : joined[index]!;
    if (index !== undefined && open && meets(open, span)) {
      joined[index] = {
        ...open,
        endX: Math.max(open.endX, span.endX),
        mostX: Math.max(open.mostX, span.mostX),
        closeTop: Math.min(open.closeTop, span.closeTop),
        continuesAfter: open.continuesAfter || span.continuesAfter,
      };
    } else {
      latest.set(nameOf(span), joined.push(span) - 1);
    }
  }
  return joined;
}

/** What rings or is muted goes on where another voice takes over; all else, such as a trill, begins anew there. */
const meets = (open: PlacedSpan, next: PlacedSpan): boolean =>
  ENDING.has(next.kind) ? next.columnX <= open.mostX + TOLERANCE : next.startX < open.endX - TOLERANCE;

/** Pixels: a column ends where the next one begins, but for rounding. */
const TOLERANCE = 1e-6;

const nameOf = ({ kind, variant }: PlacedSpan) => `${kind} ${variant}`;

/** What the drawers of one run share: its band's side, and the line that it stands on or hangs from. */
interface SpanLine {
  readonly span: PlacedSpan;
  /** Where the next run at the same height begins. */
  readonly nextX: number | undefined;
  readonly side: BandPlace["side"];
  readonly lineY: number;
  readonly systemRight: number;
  readonly metrics: EngraveMetrics;
  readonly px: number;
}

function emitSpan(context: SpanLine): readonly Primitive[] {
  const { kind, variant } = context.span;
  switch (kind) {
    case "ottava":
      return emitOttava(context);
    case "trill":
      return emitTrill(context);
    case "vibrato":
      return emitVibrato(context);
    case "crescendo":
      return emitHairpin(context);
    default: {
      const label = spannerLabel(kind, variant);
      return label === undefined ? [] : emitLabelled(label, context);
    }
  }
}

function emitLabelled(label: string, context: SpanLine): readonly Primitive[] {
  const { span, side, lineY, systemRight, metrics, px } = context;
  const size = metrics.effectTextSize * px;
  const y = bandTextY(lineY, size, side);
  const width = textWidth(label, size, metrics.textAdvanceRatios);
  const x = Math.min(span.startX, systemRight - width);
  const labelled = text(label, x, y, size);
  if (span.variant === THROUGHOUT) return [labelled];
  return [labelled, ...emitLine(x + width, y, span.kind !== "barre", context)];
}

function emitOttava(context: SpanLine): readonly Primitive[] {
  const { span, side, lineY, px } = context;
  const name = ottavaGlyph(span.variant);
  const { advance, bbox } = glyphMetrics(name);
  const sign = bandGlyph(name, span.startX, lineY, px, side);
  const middle = sign.y + ((bbox.y0 + bbox.y1) / 2) * px;
  return [sign, ...emitLine(span.startX + advance * px, middle, true, context)];
}

/** The last wave may pass the end of its beat, but neither that of the system nor the next trill. */
function emitTrill({ span, nextX, lineY, systemRight, metrics, px }: SpanLine): readonly Primitive[] {
  const sign = bandGlyph("ornamentTrill", span.startX, lineY, px);
  const waveX = span.startX + glyphAdvance("ornamentTrill") * px;
  const { advance, bbox } = glyphMetrics("wiggleTrill");
  const roundedCount = isClose(span) ? Math.floor : Math.ceil;
  const count = roundedCount((span.endX - waveX) / (advance * px));
  const mostX = nextX === undefined ? systemRight : nextX - metrics.onNoteGap * px;
  const mostCount = Math.floor((mostX - waveX - bbox.x1 * px) / (advance * px)) + 1;
  const waves = Array.from({ length: Math.max(1, Math.min(count, mostCount)) }, (_, index) =>
    glyph("wiggleTrill", waveX + index * advance * px, sign.y, px),
  );
  if (!isGlyphName(span.variant)) return [sign, ...waves];
  const size = metrics.graceScale * px;
  const top = sign.y + glyphMetrics("ornamentTrill").bbox.y0 * px - metrics.onNoteGap * px;
  const center = span.startX + (glyphAdvance("ornamentTrill") / 2) * px;
  const accidental = bandGlyph(span.variant, center - (glyphAdvance(span.variant) / 2) * size, top, size);
  return [sign, accidental, ...waves];
}

function emitVibrato({ span, lineY, px }: SpanLine): readonly Primitive[] {
  const name = vibratoGlyph(span.variant);
  const advance = glyphAdvance(name) * px;
  const count = Math.max(1, Math.floor((span.endX - span.startX) / advance));
  return Array.from({ length: count }, (_, index) =>
    bandGlyph(name, span.startX + index * advance, lineY, px),
  );
}

/** Two lines that open from a point. One that goes on in another system is neither closed nor fully open there. */
function emitHairpin({ span, lineY, metrics, px }: SpanLine): readonly Primitive[] {
  const head = glyphAdvance("noteheadBlack") * px;
  const endX = Math.max(span.endX - head / 2, span.startX + head);
  const opensRight = span.variant === "crescendo";
  const [pointX, mouthX] = opensRight ? [span.startX, endX] : [endX, span.startX];
  const isCutAtPoint = opensRight ? span.continuesBefore : span.continuesAfter;
  const isCutAtMouth = opensRight ? span.continuesAfter : span.continuesBefore;
  const height = metrics.hairpinHeight * px;
  const middle = lineY + height / 2;
  const mouth = (height / 2) * (isCutAtMouth ? 2 / 3 : 1);
  const thickness = metrics.hairpinThickness * px;
  if (isCutAtPoint) {
    const opening = height / 6;
    return [-1, 1].map((side) =>
      line(pointX, middle + side * opening, mouthX, middle + side * mouth, thickness),
    );
  }
  const points = [point(mouthX, middle - mouth), point(pointX, middle), point(mouthX, middle + mouth)];
  return [{ kind: "path", role: "main", points, mode: "stroke", thickness }];
}

/** A line to the end of a run, with a hook unless the run goes on in the next system. */
function emitLine(
  startX: number,
  y: number,
  isDashed: boolean,
  { span, nextX, metrics, px }: SpanLine,
): readonly Primitive[] {
  const thickness = metrics.spannerLineThickness * px;
  const dash = metrics.spannerDashLength * px;
  const gap = metrics.spannerDashGap * px;
  const from = startX + gap;
  const isHeld = ENDING.has(span.kind) && !span.continuesAfter;
  const leastX = isHeld ? from + dash / 2 : startX;
  const wantedX = Math.max(leastX, span.endX, Math.min(from + dash, span.mostX - metrics.onNoteGap * px));
  const mostX = nextX !== undefined && nextX > span.endX ? nextX - gap : Number.POSITIVE_INFINITY;
  const endX = Math.min(wantedX, mostX);
  if (endX <= (isHeld ? startX : from + dash / 4)) return [];
  const hook = (metrics.spannerHookLength * px) / 2;
  return [
    ...(isDashed ? dashedRun(from, endX, y, { dash, gap, thickness }) : [line(from, y, endX, y, thickness)]),
    ...(span.continuesAfter ? [] : [line(endX, y - hook, endX, y + hook, thickness)]),
  ];
}

/** Where their lines find no room, half a dash leads to the hook: nobody must mute or hold longer. */
const ENDING: ReadonlySet<SpannerKind> = new Set(["palmMute", "letRing"]);
