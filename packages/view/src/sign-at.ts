import type { HitStaff } from "@quavrelle/engrave";
import type { CursorPosition } from "@quavrelle/model";
import type { Rect } from "@quavrelle/paint";
import { middleOf } from "./address-geometry.ts";
import {
  beatsIn,
  columnXAt,
  type HitPreferences,
  type IndexedDocument,
  resolveString,
  staffBarAt,
  systemAt,
} from "./hit-test.ts";

/**
 * The note or rest at a point, whatever voice it belongs to: the nearest one, and the preferred voice's where several stand in
 * one place; on many ledger lines it may stand nearer to another staff than to its own. Null beside them. The notes of other
 * voices reach along their line to the next beat of any voice; those of the preferred one need not, as a click beside them stays
 * in their voice anyway.
 */
export function signAt(
  document: IndexedDocument,
  x: number,
  y: number,
  { preferredString, preferredVoice }: HitPreferences,
): CursorPosition | null {
  const found = staffBarAt(document.hitIndex, x, y);
  if (!found) return null;
  const starts = beatsIn(document, found).map(({ rect }) => rect.x);
  const columnX = columnXAt(document, x, y);
  const column = Math.max(Math.min(...starts), ...starts.filter((start) => start <= columnX));

  const signsOf = (staff: HitStaff) => {
    const { kind, lineTop, lineGap } = staff;
    const reach = (kind === "tab" ? 0.5 : NEAR) * lineGap;
    return beatsIn(document, { staff, bar: found.bar }).flatMap(
      ({ address, rect, bodyRect, notes, sign }) => {
        const isOnSign = sign && isOnRest(sign, x, y, lineGap);
        const rest = { ...address, string: resolveString(staff, y, preferredString) };
        const near = notes.flatMap(({ steps, string = 0, span = bodyRect, isSmall }) => {
          const height = Math.abs(lineTop + (steps * lineGap) / 2 - y);
          const isOn = x >= span.x && x < span.x + span.width && height <= lineGap / 2;
          const isBeside = staff === found.staff && !isSmall && rect.x === column && height <= reach;
          const place = { ...address, string: Math.max(0, string) };
          return isOn || isBeside ? [{ place, distance: height, isOn }] : [];
        });
        return isOnSign ? [{ place: rest, distance: 0, isOn: true }, ...near] : near;
      },
    );
  };
  // No notehead reaches beyond the next staff.
  const around = systemAt(document.hitIndex, y)!.staves.slice(
    Math.max(0, found.staffIndex - 1),
    found.staffIndex + 2,
  );
  const signs = around.flatMap(signsOf);
  const isPreferred = ({ place }: (typeof signs)[number]) => place.voiceIndex === preferredVoice;
  const [nearest] = signs.sort(
    (a, b) =>
      Number(b.isOn) - Number(a.isOn) ||
      a.distance - b.distance ||
      Number(isPreferred(b)) - Number(isPreferred(a)),
  );
  return nearest && (nearest.isOn || !isPreferred(nearest)) ? nearest.place : null;
}

/** So far above or below its middle a click still means a notehead, in line gaps. */
const NEAR = 1.25;

/** The flat signs of whole and half rests are as easy to hit as a note. */
const isOnRest = (sign: Rect, x: number, y: number, lineGap: number): boolean =>
  x >= sign.x &&
  x < sign.x + sign.width &&
  Math.abs(middleOf(sign) - y) <= Math.max(sign.height, lineGap) / 2;
