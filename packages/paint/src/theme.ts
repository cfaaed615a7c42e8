import type { PaintStyle } from "./painter.ts";
import type { PrimitiveRole } from "./primitives.ts";

/** Colours (CSS texts) by role, and the font of the score's plain texts. */
export interface PaintTheme {
  readonly colors: Readonly<Record<PrimitiveRole | "secondary", string>>;
  readonly textFamily: string;
  readonly textWeight: number;
}

export const DEFAULT_PAINT_THEME: PaintTheme = {
  colors: {
    main: "#000000",
    secondary: "#555555",
    staffLine: "#888888",
    barSeparator: "#000000",
    barNumber: "#777777",
    scoreInfo: "#333333",
  },
  textFamily: "sans-serif",
  textWeight: 400,
};

/** A text that is equal for two themes exactly when they paint alike. */
export function themeKey(theme: PaintTheme): string {
  const colors = Object.entries(theme.colors)
    .sort(([a], [b]) => (a < b ? -1 : 1))
    .map(([name, color]) => `${name}=${color}`);
  return `${colors.join(",")}|${theme.textFamily}|${theme.textWeight}`;
}

/** The colour of a style: the theme's main colour for a palette index outside the palette. */
export function colorOf(style: PaintStyle, theme: PaintTheme, palette: readonly string[]): string {
  if (style.kind === "role") return theme.colors[style.role];
  return palette[style.index] ?? theme.colors.main;
}
