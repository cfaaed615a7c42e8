import type { EngravedDocument } from "@quavrelle/engrave";
import type { CursorPosition } from "@quavrelle/model";
import type { Rect } from "@quavrelle/paint";
import { middleOf } from "./address-geometry.ts";
import { type HitPreferences, resolveString, staffBarAt } from "./hit-test.ts";

/**
 * The note or rest at a point, whatever voice it belongs to; null beside them. A note reaches along its line to the next
 * beat of any voice. The nearest one counts, and the preferred voice's where several stand in one place.
 */
export function signAt(
  { hitIndex, addressIndex }: Pick<EngravedDocument, "hitIndex" | "addressIndex">,
  x: number,
  y: number,
  { preferredString, preferredVoice }: HitPreferences,
): CursorPosition | null {
  const found = staffBarAt(hitIndex, x, y);
  if (!found) return null;
  const { trackIndex, kind, lineTop, lineGap } = found.staff;
  const staff = addressIndex.tracks[trackIndex]?.staves.find((each) => each.kind === kind);
  const voices = staff?.voicesIn(found.bar.barIndex) ?? [];
  const beats = voices
    .flatMap(({ beats, graceBeats }) => [...beats, ...graceBeats.flat()])
    .flatMap((beat) => beat ?? []);
  const starts = beats.map(({ rect }) => rect.x);
  const column = Math.max(Math.min(...starts), ...starts.filter((start) => start <= x));
  const reach = (kind === "tab" ? 0.5 : NEAR) * lineGap;

  const signs = beats.flatMap(({ address, rect, notes, sign }) => {
    const isOnSign = sign && isOnRest(sign, x, y, lineGap);
    const rest = { ...address, string: resolveString(found.staff, y, preferredString) };
    const near = notes.flatMap(({ steps, string = 0, span }) => {
      const height = Math.abs(lineTop + (steps * lineGap) / 2 - y);
      const beside = span ? Math.max(span.x - x, x - span.x - span.width, 0) : 0;
      const isNear = rect.x === column && height <= reach;
      return isNear
        ? [{ place: { ...address, string: Math.max(0, string) }, distance: height + beside }]
        : [];
    });
    return isOnSign ? [{ place: rest, distance: 0 }, ...near] : near;
  });
  const least = Math.min(...signs.map(({ distance }) => distance));
  const nearest = signs.filter(({ distance }) => distance === least);
  return (nearest.find(({ place }) => place.voiceIndex === preferredVoice) ?? nearest[0])?.place ?? null;
}

/** So far above or below its middle a click still means a notehead, in line gaps. */
const NEAR = 1.25;

/** The flat signs of whole and half rests are as easy to hit as a note. */
const isOnRest = (sign: Rect, x: number, y: number, lineGap: number): boolean =>
  x >= sign.x &&
  x < sign.x + sign.width &&
  Math.abs(middleOf(sign) - y) <= Math.max(sign.height, lineGap) / 2;
