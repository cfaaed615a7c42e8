import "./index.css";

export { applyTheme, initTheme, readResolvedTheme } from "./theme.ts";
