import type {
  BeatGeometry,
  EngravedDocument,
  HitBar,
  HitIndex,
  HitStaff,
  HitStaffBar,
  HitSystem,
} from "@quavrelle/engrave";
import { type CursorPosition, clamp, clampIndex, leadingCount } from "@quavrelle/model";

/** What the cursor had, for clicks that leave it open. */
export interface HitPreferences {
  readonly preferredString?: number;
  readonly preferredVoice?: number;
  /** Finds places of this track only, on its staff that is nearest. */
  readonly onlyTrack?: number | undefined;
}

/** Like `hitTest`, but points beside and between the systems find the nearest beat, and those in a beat's frame that beat. */
export function nearestHitTest(
  document: IndexedDocument,
  x: number,
  y: number,
  preferences: HitPreferences,
): CursorPosition | null {
  const { hitIndex } = document;
  const hitAt = (x: number, y: number) =>
    hitTest(hitIndex, columnXAt(document, x, y, preferences.onlyTrack), y, preferences);
  const hit = hitAt(x, y);
  if (hit) return hit;
  const system = nearestSystem(hitIndex.systems, y);
  const [first, last] = [system?.bars[0], system?.bars.at(-1)];
  if (!system || !first || !last) return null;
  return hitAt(clamp(x, first.x, last.end - INSIDE), clamp(y, system.top, system.bottom - INSIDE));
}

export type IndexedDocument = Pick<EngravedDocument, "hitIndex" | "addressIndex">;

/** Keeps a clamped coordinate inside its half-open span. */
const INSIDE = 1e-6;

/** The system at or nearest to a height, the upper one of two that are equally near. */
export function nearestSystem(systems: readonly HitSystem[], y: number): HitSystem | null {
  let nearest: HitSystem | null = null;
  let least = Number.POSITIVE_INFINITY;
  for (const system of systems) {
    const distance = y < system.top ? system.top - y : Math.max(0, y - system.bottom);
    if (distance < least) {
      nearest = system;
      least = distance;
    }
    if (distance === 0 || system.top > y) break;
  }
  return nearest;
}

/** The place under a point; null outside every system, bar or beat. */
export function hitTest(
  hitIndex: HitIndex,
  x: number,
  y: number,
  { preferredString, preferredVoice, onlyTrack }: HitPreferences,
): CursorPosition | null {
  const found = staffBarAt(hitIndex, x, y, onlyTrack);
  if (!found) return null;
  const { staff, bar, staffIndex } = found;
  const string = resolveString(staff, y, preferredString);
  const place = { trackIndex: staff.trackIndex, barIndex: bar.barIndex, string };
  const voice = resolveVoice(bar.staves[staffIndex]?.voices ?? [], preferredVoice);
  if (!voice) return { ...place, voiceIndex: 0, beatIndex: 0 };
  const beat = findAlong(voice.beats, x);
  if (!beat) return null;
  return {
    ...place,
    voiceIndex: voice.voiceIndex,
    beatIndex: beat.beatIndex,
    ...(beat.isGrace && { isGrace: true }),
    ...(beat.isGrace && beat.graceIndex && { graceIndex: beat.graceIndex }),
  };
}

interface StaffBar {
  readonly staff: HitStaff;
  readonly staffIndex: number;
  readonly bar: HitBar;
}

/** The bar under a point, on one of its staves. */
export function staffBarAt(hitIndex: HitIndex, x: number, y: number, onlyTrack?: number): StaffBar | null {
  const system = systemAt(hitIndex, y);
  if (!system) return null;
  const staffIndex = staffIndexAt(system, y, onlyTrack);
  const staff = system.staves[staffIndex];
  const bar = findAlong(system.bars, x);
  return staff && bar ? { staff, bar, staffIndex } : null;
}

/** Its beats and grace notes, as they are drawn. */
export function beatsIn(
  { addressIndex }: IndexedDocument,
  { staff, bar }: Pick<StaffBar, "staff" | "bar">,
): readonly BeatGeometry[] {
  const { staves } = addressIndex.tracks[staff.trackIndex] ?? {};
  const voices = staves?.find(({ kind }) => kind === staff.kind)?.voicesIn(bar.barIndex) ?? [];
  const beats = voices.flatMap(({ beats, graceBeats }) => [...beats, ...graceBeats.flat()]);
  return beats.flatMap((beat) => beat ?? []);
}

/**
 * The x that tells to which beat a point belongs: usually its own. Where the cursor's frame reaches beyond the beat's left edge,
 * it is that edge, unless the beat before is nearer.
 */
export function columnXAt(document: IndexedDocument, x: number, y: number, onlyTrack?: number): number {
  const found = staffBarAt(document.hitIndex, x, y, onlyTrack);
  const beats = found ? beatsIn(document, found) : [];
  const ends = beats.flatMap(({ bodyRect }) => (bodyRect.x <= x ? bodyRect.x + bodyRect.width : []));
  const reach = Math.min(FRAME_MARGIN, x - Math.max(...ends));
  const framed = beats.flatMap(({ rect, bodyRect }) => (rect.x > x && bodyRect.x - x <= reach ? rect.x : []));
  return framed.length > 0 ? Math.min(...framed) : x;
}

/** By so much the style sheet draws the cursor's frame wider than the beat, to each side. Pixels. */
const FRAME_MARGIN = 5;

function staffIndexAt({ staves }: HitSystem, y: number, onlyTrack: number | undefined): number {
  if (onlyTrack === undefined) return staves.findIndex((staff) => staff.top <= y && y < staff.bottom);
  const distance = ({ trackIndex, top, bottom }: HitStaff) =>
    trackIndex === onlyTrack ? Math.max(top - y, y - bottom, 0) : Number.POSITIVE_INFINITY;
  const distances = staves.map(distance);
  const least = Math.min(...distances);
  return least < Number.POSITIVE_INFINITY ? distances.indexOf(least) : -1;
}

/** The string under a height, from 1; 0 on staves without strings. Off the lines the preferred string wins. */
export function resolveString(staff: HitStaff, y: number, preferredString?: number): number {
  const { kind, lineTop, lineGap, lineCount } = staff;
  if (kind !== "tab") return 0;
  if (lineCount < 2 || lineGap <= 0) return 1;
  const bottomLine = lineTop + (lineCount - 1) * lineGap;
  if (y >= lineTop - lineGap / 2 && y < bottomLine + lineGap / 2) {
    return clampIndex(Math.round((y - lineTop) / lineGap), lineCount) + 1;
  }
  if (preferredString !== undefined) return clampIndex(Math.round(preferredString) - 1, lineCount) + 1;
  return y < lineTop ? 1 : lineCount;
}

const resolveVoice = (voices: readonly HitVoice[], preferredVoice?: number): HitVoice | null =>
  voices.find((voice) => voice.voiceIndex === preferredVoice) ?? voices[0] ?? null;

export const systemAt = ({ systems }: HitIndex, y: number): HitSystem | null =>
  findSpan(
    systems,
    y,
    (system) => system.top,
    (system) => system.bottom,
  );

const findAlong = <T extends { readonly x: number; readonly end: number }>(spans: readonly T[], x: number) =>
  findSpan(
    spans,
    x,
    (span) => span.x,
    (span) => span.end,
  );

/** The span with start ≤ value < end among spans in ascending order; null between and outside them. */
function findSpan<T>(
  spans: readonly T[],
  value: number,
  startOf: (span: T) => number,
  endOf: (span: T) => number,
): T | null {
  const found = spans[leadingCount(spans, (span) => endOf(span) <= value)];
  return found !== undefined && startOf(found) <= value ? found : null;
}

type HitVoice = HitStaffBar["voices"][number];
