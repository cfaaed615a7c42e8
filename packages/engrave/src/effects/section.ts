import type { Section } from "@quavrelle/model";
import type { Primitive } from "@quavrelle/paint";
import type { EngraveMetrics } from "../options.ts";
import type { AlignedBar, AlignedStaff } from "../types/aligned.ts";
import type { SectionLayout } from "../types/effects.ts";

/** The name of a section; null for a bar that starts none. */
export function measureSection(
  _section: Section | undefined,
  _metrics: EngraveMetrics,
): SectionLayout | null {
  return null;
}

export function emitSection(
  _section: SectionLayout | null,
  _bar: AlignedBar,
  _staff: AlignedStaff,
  _metrics: EngraveMetrics,
  _pxPerSpace: number,
): readonly Primitive[] {
  return [];
}
