/*
 * Renders a score to a PNG in a real browser, without starting the whole program. A hidden page of
 * the built bundle does the drawing, and a fake shell that holds this page in its state stands
 * between it and `renderScoreImage`. The browser is told to use two device pixels for one, which
 * must not double the width.
 */
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { song } from "@quavrelle/model/testing";
import { expect, onTestFinished, test } from "vitest";
import { renderScoreImage } from "../main/print/print.ts";
import { createFakeShell } from "../main/test/fake-shell.ts";
import { createPageFiles } from "../main/window/page-files.ts";
import { launchBrowser } from "../shell/chromium/browser.ts";
import { openHiddenPage } from "../shell/chromium/hidden-page.ts";

test("a score image is 1400 pixels wide, also where displays have two pixels for one", async () => {
  const profile = mkdtempSync(join(tmpdir(), "quavrelle-test-"));
  const pages = createPageFiles(join(import.meta.dirname, "../dist/pages"));
  const browser = await launchBrowser({
    ...{ profile, hidden: true, windowClass: "Quavrelle", flags: ["--force-device-scale-factor=2"] },
    answerers: [(path) => pages(`app://bundle${path}`)],
  });
  onTestFinished(async () => {
    await browser.close();
    rmSync(profile, { recursive: true, force: true, maxRetries: 9 });
  });
  const { shell, state } = createFakeShell();
  state.hidden = await openHiddenPage(browser, "app://bundle/print.html", () => {});

  const modelJson = JSON.stringify(song("q q q q | e e e e h | w"));
  const options = { tracks: "all", startBar: 1, barCount: 3, scale: 1 } as const;
  const { base64, height } = await renderScoreImage(shell, modelJson, options);
  const png = Buffer.from(base64, "base64");
  // A PNG has an 8-byte signature, then the length and type of its first chunk, 4 bytes each. So
  // the width stands at byte 16 and the height at byte 20, both big-endian.
  expect([png.readUInt32BE(16), png.readUInt32BE(20)]).toEqual([1400, height]);
  expect(height).toBeGreaterThan(100);
});
