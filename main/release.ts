import { readFileSync } from "node:fs";
import { join } from "node:path";
import { isRecord, parseJson } from "./files/read-json.ts";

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
