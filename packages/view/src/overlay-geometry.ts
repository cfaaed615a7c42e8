import type { EngravedAddress, EngravedDocument, HitBar, HitStaff, HitSystem } from "@quavrelle/engrave";
import {
  type BarFillEntry,
  beatStarts,
  type CursorPosition,
  durationTicks,
  isCollapsed,
  leadingCount,
  normalizeRange,
  type Selection,
  type SongModel,
  scanBarFill,
  systemBreakScope,
  systemBreaksOf,
  voiceAt,
} from "@quavrelle/model";
import type { Rect } from "@quavrelle/paint";
import { beatAtMoment, beatGeometry, cursorRect, selectionRects, stringBandOf } from "./address-geometry.ts";
import { badgePlacesOf } from "./badge-places.ts";

/** A mark's place in document pixels. */
export interface OverlayRect {
  readonly x: number;
  readonly y: number;
  readonly w: number;
  readonly h: number;
}

interface CursorGeometry {
  readonly beatRect: OverlayRect;
  /** On tablature: the line that the cursor is on. */
  readonly stringBand?: OverlayRect;
}

/** A bar of a track in which a voice is too short or too long. */
interface BarFillMark {
  readonly rect: OverlayRect;
  readonly status: "short" | "over";
  readonly label: string;
  /** Room for the label beside the bar; null where there is none. */
  readonly badge: OverlayRect | null;
}

export interface TabsOverlayGeometry {
  readonly cursor: CursorGeometry | null;
  readonly range: readonly OverlayRect[];
  readonly barFill: readonly BarFillMark[];
  /** Vertical lines at the end of the bar before each break. */
  readonly systemBreaks: readonly OverlayRect[];
}

interface OverlayInput {
  readonly song: SongModel;
  readonly selection: Selection;
  readonly showBarFillMarks: boolean;
  readonly showSystemBreakMarks: boolean;
  /** Only here are wrong bars marked: finding room for their labels takes longer than all else. */
  readonly area: Rect;
  /** Words for how much a voice lacks or has too much. */
  readonly describeDelta: (deltaTicks: number) => string;
}

const EMPTY: TabsOverlayGeometry = { cursor: null, range: [], barFill: [], systemBreaks: [] };

/** All marks that the editor lays over the score; none without a document. */
export function tabsOverlayGeometry(
  document: EngravedDocument | null,
  { song, selection, showBarFillMarks, showSystemBreakMarks, area, describeDelta }: OverlayInput,
): TabsOverlayGeometry {
  if (!document) return EMPTY;
  const { focus } = selection;
  return {
    cursor: cursorIn(document, focus, song),
    range: isCollapsed(selection) ? [] : rangeRectsOf(document, selection),
    barFill: showBarFillMarks
      ? barFillMarksOf(document, issuesAwayFromCursor(song, focus), area, describeDelta)
      : [],
    systemBreaks: showSystemBreakMarks ? systemBreakMarksOf(document, song) : [],
  };
}

/** How far a point is, sideways, from where the cursor would stand; infinitely far where that isn't drawn. */
export function distanceToCursor(
  document: EngravedDocument,
  song: SongModel,
  place: CursorPosition,
  x: number,
): number {
  const cursor = cursorIn(document, place, song);
  return cursor ? Math.abs(cursor.beatRect.x + cursor.beatRect.w / 2 - x) : Number.POSITIVE_INFINITY;
}

/** The first and last of the bars that are drawn as one with this one: more than one in a multi-bar rest. */
export function barsDrawnWith(
  document: EngravedDocument,
  barIndex: number,
): { readonly first: number; readonly last: number } {
  const { bar, system, systemIndex } = barPlacement(document, barIndex) ?? {};
  if (!bar) return { first: barIndex, last: barIndex };
  const next = system!.bars[system!.bars.indexOf(bar) + 1];
  return { first: bar.barIndex, last: next ? next.barIndex - 1 : document.systems[systemIndex!]!.lastBar };
}

/** The whole width of the system that holds the bar; null when the bar is not drawn. */
export function systemDocumentRect(
  { systems, documentSize }: EngravedDocument,
  barIndex: number,
): Rect | null {
  const system = systems.find(({ firstBar, lastBar }) => firstBar <= barIndex && barIndex <= lastBar);
  return system ? { x: 0, y: system.y, width: documentSize.width, height: system.height } : null;
}

/** Whether a height lies between the first system's top and the last one's bottom. */
export function isInsideScoreContent({ hitIndex: { systems } }: EngravedDocument, y: number): boolean {
  const [first, last] = [systems[0], systems.at(-1)];
  return first !== undefined && last !== undefined && y >= first.top && y < last.bottom;
}

/** Where the digits being typed are shown: on the cursor's string, else above its beat. */
export function fretBufferAnchor({ beatRect, stringBand }: CursorGeometry): { x: number; y: number } {
  const { x, w } = stringBand ?? beatRect;
  return { x: x + w / 2, y: stringBand ? stringBand.y + stringBand.h / 2 : beatRect.y };
}

const toOverlayRect = ({ x, y, width, height }: Rect): OverlayRect => ({ x, y, w: width, h: height });

const cursorIn = (
  document: EngravedDocument,
  focus: CursorPosition,
  song: SongModel,
): CursorGeometry | null =>
  (focus.offset ? null : cursorGeometryOf(document, focus)) ?? silentCursorOf(document, focus, song);

function cursorGeometryOf(document: EngravedDocument, focus: CursorPosition): CursorGeometry | null {
  const { string, ...address } = focus;
  const beat = cursorRect(document, address satisfies EngravedAddress);
  if (!beat) return null;
  const band = cursorRect(document, { ...address, string });
  const beatRect = toOverlayRect(beat);
  if (!band || (band.y === beat.y && band.height === beat.height)) return { beatRect };
  return { beatRect, stringBand: toOverlayRect(band) };
}

interface BarPlacement {
  readonly bar: HitBar;
  readonly system: HitSystem;
  readonly systemIndex: number;
}

/** Where a bar is drawn. Those of a multi-bar rest all stand where its first one does. */
function barPlacement({ hitIndex, systems }: EngravedDocument, barIndex: number): BarPlacement | undefined {
  const systemIndex = leadingCount(systems, ({ lastBar }) => lastBar < barIndex);
  const system = hitIndex.systems[systemIndex];
  const bars = system?.bars ?? [];
  const bar = bars[leadingCount(bars, (each) => each.barIndex <= barIndex) - 1];
  return system && bar && { bar, system, systemIndex };
}

const stavesOf = (placement: BarPlacement | undefined, trackIndex: number): readonly HitStaff[] =>
  placement?.system.staves.filter((staff) => staff.trackIndex === trackIndex) ?? [];

/** From the top line of the first staff to the bottom line of the last; null without staves. */
function lineSpan(staves: readonly HitStaff[]): { top: number; height: number } | null {
  if (staves.length === 0) return null;
  const spans = staves.map(({ lineTop, lineGap, lineCount }) =>
    lineCount > 1
      ? { top: lineTop, bottom: lineTop + (lineCount - 1) * lineGap }
      : { top: lineTop - lineGap / 2, bottom: lineTop + lineGap / 2 },
  );
  const top = Math.min(...spans.map((span) => span.top));
  return { top, height: Math.max(...spans.map((span) => span.bottom)) - top };
}

/**
 * The cursor within a rest, behind the last beat, or in a voice without beats, which its bar may lack: on the beat that begins
 * at that moment in another voice; else on the rest, in the room behind the last beat, or at the start of the bar.
 */
function silentCursorOf(
  document: EngravedDocument,
  focus: CursorPosition,
  song: SongModel,
): CursorGeometry | null {
  const voice = voiceAt(song, focus) ?? { beats: [] };
  const { beatIndex, offset = 0 } = focus;
  if (!offset && beatIndex !== voice.beats.length) return null;
  const { addressIndex } = document;
  const placement = barPlacement(document, focus.barIndex);
  const staves = stavesOf(placement, focus.trackIndex);
  const span = lineSpan(staves);
  const gap = staves[0]?.lineGap ?? 0;
  if (!placement || !span || gap <= 0) return null;
  const time = (beatStarts(voice)[beatIndex] ?? 0) + offset;
  const last = beatGeometry(addressIndex, { ...focus, beatIndex: beatIndex - 1 })?.bodyRect;
  const left = last ? (last.x + last.width + placement.bar.end) / 2 - gap : placement.bar.x + gap;
  const drawn = beatAtMoment(addressIndex, focus, time) ?? beatGeometry(addressIndex, focus);
  const { x, width: w } = drawn?.bodyRect ?? { x: left, width: 2 * gap };
  const beatRect = { x, y: span.top, w, h: span.height };
  const tab = staves.find((staff) => staff.kind === "tab");
  if (!tab) return { beatRect };
  const band = stringBandOf(tab, focus.string);
  return { beatRect, stringBand: { x, w, y: band.y, h: band.height } };
}

function rangeRectsOf(document: EngravedDocument, selection: Selection): readonly OverlayRect[] {
  const { trackIndex, voiceIndex, ...range } = normalizeRange(selection);
  const from = {
    trackIndex,
    voiceIndex,
    barIndex: range.startBarIndex,
    beatIndex: range.startBeatIndex,
  };
  const to = { trackIndex, voiceIndex, barIndex: range.endBarIndex, beatIndex: range.endBeatIndex };
  return selectionRects(document, { from, to }).map(toOverlayRect);
}

/** A bar is usually wrong while it is being written, so the cursor's own bar is not marked. */
const issuesAwayFromCursor = (song: SongModel, focus: CursorPosition): readonly BarFillEntry[] =>
  scanBarFill(song).filter(
    (entry) => entry.trackIndex !== focus.trackIndex || entry.barIndex !== focus.barIndex,
  );

/** One mark for each bar of a track, whatever its voices lack. */
function barFillMarksOf(
  document: EngravedDocument,
  entries: readonly BarFillEntry[],
  area: Rect,
  describeDelta: OverlayInput["describeDelta"],
): readonly BarFillMark[] {
  const marks = new Map<string, readonly BarFillEntry[]>();
  for (const entry of entries) {
    const key = `${entry.trackIndex}:${entry.barIndex}`;
    marks.set(key, [...(marks.get(key) ?? []), entry]);
  }
  return [...marks.values()].flatMap((voices): BarFillMark[] => {
    const { trackIndex, barIndex } = voices[0]!;
    const placement = barPlacement(document, barIndex);
    const staves = stavesOf(placement, trackIndex);
    const span = lineSpan(staves);
    if (!placement || !span) return [];
    const { x, end } = placement.bar;
    const rect = { x, y: span.top, width: end - x, height: span.height };
    if (!isTouching(rect, area)) return [];
    const labelOf = (describe: (deltaTicks: number) => string) =>
      voices
        .map(
          ({ voiceIndex, deltaTicks }) =>
            (voiceIndex > 0 ? `V${voiceIndex + 1} ` : "") + describe(deltaTicks),
        )
        .join(" ");
    const band = {
      top: Math.min(...staves.map(({ top }) => top)),
      bottom: Math.max(...staves.map(({ bottom }) => bottom)),
    };
    const placeOf = (label: string) =>
      badgePlacesOf(document).place(placement.systemIndex, { rect, ...band }, label);
    const status = voices.some((voice) => voice.status === "over") ? "over" : "short";
    const [words, fraction] = [labelOf(describeDelta), labelOf(deltaFraction)];
    const besideWords = placeOf(words);
    const badge = besideWords ?? placeOf(fraction);
    const label = besideWords || !badge ? words : fraction;
    return [{ rect: toOverlayRect(rect), status, label, badge: badge && toOverlayRect(badge) }];
  });
}

const isTouching = (a: Rect, b: Rect): boolean =>
  a.x <= b.x + b.width && b.x <= a.x + a.width && a.y <= b.y + b.height && b.y <= a.y + a.height;

/** The same as a part of a whole note, where there is no room for words: "−1/8". */
function deltaFraction(deltaTicks: number): string {
  const whole = durationTicks("whole");
  const ticks = Math.abs(Math.round(deltaTicks));
  const divisor = commonDivisor(ticks, whole);
  return `${deltaTicks < 0 ? "−" : "+"}${ticks / divisor}/${whole / divisor}`;
}

const commonDivisor = (a: number, b: number): number => (b === 0 ? a : commonDivisor(b, a % b));

function systemBreakMarksOf(document: EngravedDocument, song: SongModel): readonly OverlayRect[] {
  const shownTracks = document.hitIndex.systems[0]?.staves.map((staff) => staff.trackIndex) ?? [];
  return systemBreaksOf(song, systemBreakScope(song, shownTracks)).flatMap((barIndex) => {
    const placement = barPlacement(document, barIndex - 1);
    const span = lineSpan(placement?.system.staves ?? []);
    return placement && span ? [{ x: placement.bar.end, y: span.top, w: 0, h: span.height }] : [];
  });
}
