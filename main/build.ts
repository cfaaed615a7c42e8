import { readFileSync } from "node:fs";
import { join } from "node:path";
import type { ShellApp } from "@quavrelle/shell/api";
import { isRecord, parseJson } from "./files/read.ts";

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

/** What the maker of a release says about it. Nothing is set by default. */
export interface Release {
  /** The web site with the manual, such as "https://example.org". */
  site?: string;
  /** The HTTPS address that takes usage data. */
  usageEndpoint?: string;
  /** Where newer versions are announced (HTTPS), and the Ed25519 key, as a PEM text, that they are signed with. */
  updates?: { feed: string; publicKey: string };
}

/**
 * The release that lies beside the program, "release.json"; null in a development run, which has none.
 * An address counts only when it is an HTTPS one.
 */
export const readRelease = (directory: string): Release | null => {
  let text: string;
  try {
    text = readFileSync(join(directory, "release.json"), "utf8");
  } catch {
    return null;
  }
  const { site, usageEndpoint, updates } = (parseJson(text) ?? {}) as Record<string, unknown>;
  const { feed, publicKey } = isRecord(updates) ? updates : {};
  return {
    ...(isHttps(site) && { site: site.replace(/\/+$/, "") }),
    ...(isHttps(usageEndpoint) && { usageEndpoint }),
    ...(isHttps(feed) && typeof publicKey === "string" && { updates: { feed, publicKey } }),
  };
};

const isHttps = (value: unknown): value is string =>
  typeof value === "string" && URL.canParse(value) && new URL(value).protocol === "https:";

/** Where everything lies that the program keeps for its user. */
export const dataFilesIn = (directory: string) => ({
  directory,
  settings: join(directory, "settings.json"),
  recent: join(directory, "recent.json"),
  autosaves: join(directory, "autosave"),
  bookmarks: join(directory, "bookmarks.json"),
  usage: join(directory, "telemetry.json"),
  usageBacklog: join(directory, "telemetry-queue.json"),
  updateState: join(directory, "update-state.json"),
  logs: join(directory, "logs"),
});

export type DataFiles = ReturnType<typeof dataFilesIn>;
