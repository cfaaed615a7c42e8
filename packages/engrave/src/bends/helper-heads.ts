import type { StemDirection } from "@quavrelle/model";
import { glyphAdvance, type Primitive } from "@quavrelle/paint";
import { emitLedgerLines } from "../bar/ledger-lines.ts";
import { glyph } from "../draw.ts";
import type { EngraveMetrics } from "../metrics.ts";
import { stepsY } from "../staff-places.ts";
import type { AlignedStaff } from "../types/aligned.ts";
import type { BendHead } from "../types/bends.ts";
import type { StaffBeat } from "../types/staff-beat.ts";

/*
 * A whammy on a staff with noteheads is shown by small heads at the pitches it reaches, joined by arcs to the
 * note of the same string.
 */

/** The strings with small heads: first those dipped before the note, then the others, each once. */
export function whammyHelperStrings(
  beat: Pick<StaffBeat, "bendHeads" | "whammyHeads">,
): readonly (number | undefined)[] {
  const before = beat.bendHeads.filter((head) => head.at === "pre" && head.whammy);
  return [...new Set([...before, ...beat.whammyHeads].map((head) => head.string))];
}

/** Which way the arcs of one of several strings bulge; those of a single string keep away from the stem. */
export function tentDirection(index: number, count: number, stemDirection: StemDirection): StemDirection {
  if (count === 1) return stemDirection === "up" ? "down" : "up";
  return index > 0 && index >= Math.floor(count / 2) ? "down" : "up";
}

/** A small head centred on x, with its ledger lines and the accidental before it. */
export function smallHead(
  { steps, accidental }: Pick<BendHead, "steps" | "accidental">,
  x: number,
  staff: AlignedStaff,
  metrics: EngraveMetrics,
  size: number,
): readonly Primitive[] {
  const width = glyphAdvance("noteheadBlack") * size;
  const left = x - width / 2;
  const y = stepsY(staff, steps);
  const head = glyph("noteheadBlack", left, y, size);
  return [
    ...emitLedgerLines([{ steps, left, right: left + width }], staff, metrics, size),
    ...(accidental ? [glyph(accidental, left - (glyphAdvance(accidental) + 0.2) * size, y, size)] : []),
    head,
  ];
}
