/*
 * Tests how a browser is launched, without a real one: system programs that end at once stand in
 * for failing browsers, and a Node script for one that restarts itself. The environment variables
 * choose the program and the display, and each test has a profile folder of its own, which the
 * script also uses to count its starts.
 */
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { launchBrowser } from "./browser.ts";

let profile: string;
// The folder goes away after a failed test too, so no count of starts carries over into the next
// one.
beforeEach(() => {
  profile = mkdtempSync(join(tmpdir(), "browser-"));
  onTestFinished(() => rmSync(profile, { recursive: true }));
});

const launch = () => launchBrowser({ profile, hidden: false, windowClass: "Test", flags: [], answerers: [] });

// Each row holds its title, the browser, the display and a part of the expected message. With
// "elsewhere:0" the error is about the program, not the display, so these rows get as far as
// running it.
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
  ["a program that ends in good order", "/usr/bin/true", "elsewhere:0", "/usr/bin/true did not start"],
])("the cause of a failed start is named: %s", { tags: ["unix"] }, async (_, named, display, message) => {
  vi.stubEnv("QUAVRELLE_BROWSER", named);
  vi.stubEnv("DISPLAY", display);
  // Emptied so that a Wayland session on the developer's machine doesn't count as a display in the
  // row that has none.
  vi.stubEnv("WAYLAND_DISPLAY", "");
  await expect(launch()).rejects.toThrow(message);
});

/**
 * The first start hands over to another one, as Chrome does on Windows once it has updated itself. So does the second,
 * since that one holds the folder only by then, and for a moment.
 */
const updatedBrowser = `#!${process.execPath}
const { appendFileSync, createReadStream, existsSync, mkdirSync, readFileSync, writeSync } = require("node:fs");
const { spawn } = require("node:child_process");
const folder = process.argv.find((arg) => arg.startsWith("--user-data-dir=")).split("=")[1];
appendFileSync(folder + "/starts", "x");
const { length } = readFileSync(folder + "/starts");
if (length === 2) {
  mkdirSync(folder + "/lockfile");
  spawn("sh", ["-c", 'sleep 0.3; rmdir "$0"', folder + "/lockfile"], { detached: true, stdio: "ignore" }).unref();
} else if (length > 2 && !existsSync(folder + "/lockfile"))
  createReadStream(null, { fd: 3 }).on("data", (text) => {
    for (const message of String(text).split("\\0").filter(Boolean)) {
      const { id, method } = JSON.parse(message);
      writeSync(4, JSON.stringify({ id, result: { product: "Chrome/150.0" } }) + "\\0");
      if (method === "Browser.close") process.exit();
    }
  });
`;

test("a browser that starts itself anew after an update is started again", {
  tags: ["unix"],
}, async () => {
  const browser = join(profile, "chrome");
  // Has to be executable, since it is started directly; its first line names the Node that runs
  // this test.
  writeFileSync(browser, updatedBrowser, { mode: 0o755 });
  vi.stubEnv("QUAVRELLE_BROWSER", browser);
  const { close } = await launch();
  await close();
  // One "x" for each start. The first run just ends, the second leaves a lock for about 0.3
  // seconds, and the third answers. A start while the lock was still there would have ended too
  // and added a fourth "x", so this also shows that the launcher waited for the lock to go.
  expect(readFileSync(join(profile, "starts"), "utf8")).toBe("xxx");
});
