import type { ShellApp } from "@quavrelle/shell/api";

/** Usage data and self-update exist only in direct-download builds. */
type BuildKind = "direct-download" | "app-store" | "development";

export const buildKindOf = ({ packaged, store }: ShellApp): BuildKind => {
  if (!packaged) return "development";
  return store === "none" ? "direct-download" : "app-store";
};

/** Whether the program may open only what the user chose; a development run can behave so to try it. */
export const isSandboxed = ({ packaged, store }: ShellApp): boolean =>
  packaged ? store === "mac" : process.env.QUAVRELLE_SANDBOX === "1";

/** The data folder of a development run that should touch nothing of the user's own. */
export const isolatedDataDirectory = ({ packaged }: ShellApp): string | null =>
  (!packaged && process.env.QUAVRELLE_USER_DATA) || null;
