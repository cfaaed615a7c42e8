import "./index.css";

export type { ResolvedTheme, ThemeSetting } from "./theme.ts";
export { applyTheme, initTheme, readResolvedTheme, resolveTheme } from "./theme.ts";
