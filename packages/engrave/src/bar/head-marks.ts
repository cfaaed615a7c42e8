import type { StemDirection } from "@quavrelle/model";
import type { GlyphName } from "@quavrelle/paint";
import { type TechniqueStack, techniqueStack } from "../pitch/percussion.ts";
import type { ArticulationName, StaffBeat } from "../types/staff-beat.ts";

const ARTICULATIONS: Readonly<
  Record<ArticulationName, { readonly above: GlyphName; readonly below: GlyphName }>
> = {
  staccato: { above: "articStaccatoAbove", below: "articStaccatoBelow" },
  accent: { above: "articAccentAbove", below: "articAccentBelow" },
  marcato: { above: "articMarcatoAbove", below: "articMarcatoBelow" },
  tenuto: { above: "articTenutoAbove", below: "articTenutoBelow" },
};

/**
 * The articulations and techniques that stand above, below and on a beat's heads, nearest first.
 * Articulations keep to the side of the heads, away from the stem.
 */
export function headMarks(
  beat: Pick<StaffBeat, "articulations" | "techniques">,
  stemDirection: StemDirection,
): TechniqueStack {
  const stack = techniqueStack(beat.techniques, stemDirection);
  if (beat.articulations.length === 0) return stack;
  const side = stemDirection === "up" ? "below" : "above";
  const articulations = beat.articulations.map((name) => ARTICULATIONS[name][side]);
  return { ...stack, [side]: [...articulations, ...stack[side]] };
}
