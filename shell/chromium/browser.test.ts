import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, onTestFinished, test, vi } from "vitest";
import { launchBrowser } from "./browser.ts";

test.each([
  ["a mistyped name", "/nowhere/chromium", ":0", "There is no browser “/nowhere/chromium”"],
  ["a display that nobody serves", "/usr/bin/false", ":4242", "The display “:4242” can't be reached"],
  [
    "no display",
    "/usr/bin/false",
    "",
    process.platform === "linux" ? "There is no display" : "did not start",
  ],
  ["a program that ends at once", "/usr/bin/false", "elsewhere:0", "/usr/bin/false did not start"],
])("the cause of a failed start is named: %s", { tags: ["unix"] }, async (_, named, display, message) => {
  const profile = mkdtempSync(join(tmpdir(), "browser-"));
  vi.stubEnv("QUAVRELLE_BROWSER", named);
  vi.stubEnv("DISPLAY", display);
  vi.stubEnv("WAYLAND_DISPLAY", "");
  onTestFinished(() => {
    vi.unstubAllEnvs();
    rmSync(profile, { recursive: true });
  });
  const launched = launchBrowser({ profile, hidden: false, windowClass: "Test", flags: [], answerers: [] });
  await expect(launched).rejects.toThrow(message);
});
