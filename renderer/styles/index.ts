import "./index.css";

export type { ThemeSetting } from "./theme.ts";
export { applyTheme, initTheme, readResolvedTheme } from "./theme.ts";
