import { DEFAULT_PAINT_THEME, type PaintTheme } from "@quavrelle/paint";

/** The colours and the font that the element's style gives the score; `fallback` for what it doesn't say. */
export function resolvePaintTheme(element: Element, fallback: PaintTheme = DEFAULT_PAINT_THEME): PaintTheme {
  const style = getComputedStyle(element);
  const color = (role: keyof PaintTheme["colors"], name: string) =>
    readVariable(style, `--qv-score-${name}`) ?? fallback.colors[role];
  return {
    colors: {
      main: color("main", "main"),
      secondary: color("secondary", "secondary"),
      staffLine: color("staffLine", "staff-line"),
      barSeparator: color("barSeparator", "bar-separator"),
      barNumber: color("barNumber", "bar-number"),
      scoreInfo: color("scoreInfo", "score-info"),
    },
    textFamily:
      readVariable(style, "--qv-score-font-family") ??
      readVariable(style, "font-family") ??
      fallback.textFamily,
    textWeight:
      toWeight(readVariable(style, "--qv-score-font-weight")) ??
      toWeight(readVariable(style, "font-weight")) ??
      fallback.textWeight,
  };
}

/** A style value, or undefined when it is absent or blank. */
const readVariable = (style: CSSStyleDeclaration, name: string): string | undefined =>
  style.getPropertyValue(name).trim() || undefined;

/** A font weight in figures; undefined for a word. */
function toWeight(text: string | undefined): number | undefined {
  const weight = Number.parseInt(text ?? "", 10);
  return Number.isFinite(weight) ? weight : undefined;
}
