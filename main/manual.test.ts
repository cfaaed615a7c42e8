/*
 * Checks how the manual's addresses are built, and that failures to open it end in a log warning
 * instead of an error.
 */
import { expect, test } from "vitest";
import { buildManualUrl, openManual, openManualTopic } from "./manual.ts";
import { createFakeShell } from "./test/fake-shell.ts";

const site = "https://example.org";

// Only the Japanese rows expect a language prefix; Spanish gets the same unprefixed path as
// English.
test.each([
  ["ja", "bend", "/ja/manual/techniques/bend-and-whammy/#bend"],
  ["es", "pdf", "/manual/export/pdf-and-print/"],
  ["ja", undefined, "/ja/manual/"],
  ["en", undefined, "/manual/"],
] as const)("the manual in %s on %s", (locale, topic, path) => {
  expect(buildManualUrl(site, locale, topic)).toBe(site + path);
});

test("unknown topics and a browser that doesn't open are logged", async () => {
  const { shell } = createFakeShell();
  // Every plain object inherits `toString`, so a careless lookup would take it for a topic.
  await openManualTopic(shell, site, "toString");
  expect(shell.log.warn).toHaveBeenLastCalledWith('manual: ignored an unknown help topic "toString"');
  shell.opener.url.mockRejectedValue(new Error("no browser"));
  await openManual(shell, site);
  expect(shell.log.warn).toHaveBeenLastCalledWith(
    "manual: could not open https://example.org/manual/: Error: no browser",
  );
});
