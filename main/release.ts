import { readFileSync } from "node:fs";
import { join } from "node:path";
import { parseJson } from "./files/read-json.ts";

/** What the maker of a release says about it. Nothing is set by default. */
export interface Release {
  /** The web site with the manual, such as "https://example.org". */
  site?: string;
  /** The HTTPS address that takes usage data. */
  usageEndpoint?: string;
}

/**
 * The release that lies beside the program, "release.json"; null in a development run, which has none.
 * A setting counts only as an HTTPS address.
 */
export const readRelease = (directory: string): Release | null => {
  let text: string;
  try {
    text = readFileSync(join(directory, "release.json"), "utf8");
  } catch {
    return null;
  }
  const { site, usageEndpoint } = (parseJson(text) ?? {}) as Record<string, unknown>;
  return {
    ...(isHttps(site) && { site: site.replace(/\/+$/, "") }),
    ...(isHttps(usageEndpoint) && { usageEndpoint }),
  };
};

const isHttps = (value: unknown): value is string =>
  typeof value === "string" && URL.canParse(value) && new URL(value).protocol === "https:";
