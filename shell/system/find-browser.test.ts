/*
 * Plants an executable in a temporary folder and checks that `findBrowser` takes it through an
 * absolute PATH entry but not through a relative one.
 */
import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { delimiter, join, relative } from "node:path";
import { expect, onTestFinished, test, vi } from "vitest";
import { findBrowser } from "./find-browser.mjs";

test("the browser is looked for in the folders of PATH, and not from the current one", {
  tags: ["unix"],
}, () => {
  const folder = mkdtempSync(join(tmpdir(), "browser-"));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const browser = join(folder, "chromium");
  writeFileSync(browser, "#!/bin/sh\n", { mode: 0o755 });
  vi.stubEnv("QUAVRELLE_BROWSER", "");
  vi.stubEnv("PATH", [relative(process.cwd(), folder), ""].join(delimiter));
  // Only the relative path is ruled out, since the machine may have a browser in the usual places,
  // which is then found.
  expect(findBrowser()).not.toBe(relative(process.cwd(), browser));
  vi.stubEnv("PATH", folder);
  expect(findBrowser()).toBe(browser);
});
