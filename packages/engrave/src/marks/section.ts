import type { Section } from "@quavrelle/model";
import { textWidth } from "../draw.ts";
import type { EngraveMetrics } from "../metrics.ts";
import type { AlignedBar, AlignedStaff } from "../types/aligned.ts";
import { AboveBand, type SectionLayout } from "../types/marks.ts";
import { bandLine, bandText } from "./bands.ts";
import { headX, type TextBlock } from "./texts.ts";

/** The name of a section; null for a bar that starts none. */
export function measureSection(section: Section | undefined, metrics: EngraveMetrics): SectionLayout | null {
  const marker = section?.marker?.trim() ?? "";
  const name = section?.text.trim() ?? "";
  if (!marker && !name) return null;
  const text = marker ? `[${marker}] ${name}`.trimEnd() : name;
  return {
    text,
    width: textWidth(text, metrics.sectionTextSize, metrics.textAdvanceRatios),
    height: metrics.sectionTextSize + metrics.effectBandPadding,
  };
}

export function sectionBlocks(
  bar: AlignedBar,
  staff: AlignedStaff,
  metrics: EngraveMetrics,
  px: number,
): readonly TextBlock[] {
  const { section } = bar.ornaments;
  if (!section) return [];
  const x = headX(bar, px);
  const size = metrics.sectionTextSize * px;
  const bottom = bandLine(staff, { side: "above", band: AboveBand.section }, metrics.effectBandPadding * px);
  return [
    {
      x,
      leastX: x,
      width: section.width * px,
      top: bottom - size,
      bottom,
      isPhrase: true,
      draw: (textX) => [bandText(section.text, textX, bottom, size)],
    },
  ];
}
