/*
 * Composes the text over the bar where a section starts and draws it. Measuring gives the text
 * with its width and height in staff spaces, or null, which emitting answers with no primitives.
 */
import type { Section } from "@quavrelle/model";
import type { Primitive } from "@quavrelle/paint";
import type { EngraveMetrics } from "../options.ts";
import { textWidth } from "../text.ts";
import type { AlignedBar, AlignedStaff } from "../types/aligned.ts";
import { AboveBand } from "../types/bands.ts";
import type { SectionLayout } from "../types/effects.ts";
import { bandLine, bandText } from "./band-line.ts";

/** The name of a section; null for a bar that starts none. */
export function measureSection(section: Section | undefined, metrics: EngraveMetrics): SectionLayout | null {
  const marker = section?.marker?.trim() ?? "";
  const name = section?.text.trim() ?? "";
  // Blanks were trimmed, so a section of spaces counts as none.
  if (!marker && !name) return null;
  // Marker A and name Verse give "[A] Verse"; without a name, trimEnd drops the space after the
  // bracket.
  const text = marker ? `[${marker}] ${name}`.trimEnd() : name;
  return {
    text,
    width: textWidth(text, metrics.sectionTextSize, metrics.textAdvanceRatios),
    height: metrics.sectionTextSize + metrics.effectBandPadding,
  };
}

export function emitSection(
  section: SectionLayout | null,
  bar: AlignedBar,
  staff: AlignedStaff,
  metrics: EngraveMetrics,
  pxPerSpace: number,
): readonly Primitive[] {
  if (!section) return [];
  // Skips the ornament at the bar's left edge; its width is in staff spaces.
  const x = bar.x + (bar.ornaments.left?.width ?? 0) * pxPerSpace;
  const place = { side: "above", band: AboveBand.section } as const;
  const lineY = bandLine(staff, place, metrics.effectBandPadding * pxPerSpace);
  return [bandText(section.text, x, lineY, metrics.sectionTextSize * pxPerSpace)];
}
