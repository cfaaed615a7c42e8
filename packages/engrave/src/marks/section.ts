import type { Section } from "@quavrelle/model";
import { textWidth } from "../draw.ts";
import type { EngraveMetrics } from "../metrics.ts";
import type { StaffBarScene } from "../types/aligned.ts";
import { AboveBand, type MeasureMark, type TextBlock } from "../types/marks.ts";
import { bandLine, bandText } from "./bands.ts";
import { barLinesWidth, hasTextsIn, headX, TEXT_GAP } from "./texts.ts";

const PLACE = { side: "above", band: AboveBand.section } as const;

/** The name of the section that a bar starts. */
export const section: MeasureMark = (_, { masterBar }, metrics) => {
  const layout = measureSection(masterBar.context.section, metrics);
  if (!layout) return null;
  const { width, height } = layout;
  return {
    bands: [{ ...PLACE, height }],
    texts: (scene) => [sectionBlock(layout, scene)],
    room: (bar, next) => (hasTextsIn(next, PLACE.band) ? barLinesWidth(bar) + width + TEXT_GAP : 0),
    overhangs: ({ minWidth }) => (width > minWidth ? [PLACE.band] : []),
  };
};

interface SectionLayout {
  readonly text: string;
  readonly width: number;
  readonly height: number;
}

/** Null for a bar that starts none. */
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

function sectionBlock(
  { text, width }: SectionLayout,
  { bar, staff, metrics, pxPerSpace: px }: StaffBarScene,
): TextBlock {
  const x = headX(bar, px);
  const size = metrics.sectionTextSize * px;
  const bottom = bandLine(staff, PLACE, metrics.effectBandPadding * px);
  const draw = (textX: number) => [bandText(text, textX, bottom, size)];
  return { x, leastX: x, width: width * px, top: bottom - size, bottom, isPhrase: true, draw };
}
