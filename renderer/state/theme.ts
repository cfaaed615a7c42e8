/** What the user chose: a look, or to follow the system. */
export type ThemeSetting = "system" | "light" | "dark";
type ResolvedTheme = "light" | "dark";

/** Dresses the page. The style sheets, and everything that paints on a canvas, follow `data-theme`. */
export function applyTheme(setting: ThemeSetting): void {
  document.documentElement.dataset.theme = resolveTheme(setting);
}

/**
 * Applies the current setting and, while it is "system", every later change of the system's preference.
 * Gives a function that stops listening.
 */
export function initTheme(currentSetting: () => ThemeSetting): () => void {
  applyTheme(currentSetting());
  const preference = window.matchMedia(DARK_PREFERENCE);
  const follow = () => {
    if (currentSetting() === "system") applyTheme("system");
  };
  preference.addEventListener("change", follow);
  return () => preference.removeEventListener("change", follow);
}

/** The look that the page wears now; light before any was applied. */
export function readResolvedTheme(): ResolvedTheme {
  return document.documentElement.dataset.theme === "dark" ? "dark" : "light";
}

/** The look that a setting stands for at this moment. */
function resolveTheme(setting: ThemeSetting): ResolvedTheme {
  if (setting !== "system") return setting;
  return window.matchMedia(DARK_PREFERENCE).matches ? "dark" : "light";
}

const DARK_PREFERENCE = "(prefers-color-scheme: dark)";
