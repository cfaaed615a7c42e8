import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, onTestFinished, test, vi } from "vitest";
import { launchBrowser } from "./browser.ts";

test.each(["/nowhere/chromium", "/bin/false"])("a browser that doesn't start is named: %s", async (named) => {
  const profile = mkdtempSync(join(tmpdir(), "browser-"));
  vi.stubEnv("QUAVRELLE_BROWSER", named);
  onTestFinished(() => {
    vi.unstubAllEnvs();
    rmSync(profile, { recursive: true });
  });
  const launched = launchBrowser({ profile, hidden: true, windowClass: "Test", flags: [], answerers: [] });
  await expect(launched).rejects.toThrow(`${named} did not start`);
});
