/*
 * Checks the update flow part by part: version order, a single check with its boxes, the merging
 * of checks that overlap, and the daily timing with its stored state. The check helper runs
 * runUpdateCheck on fakes and sums up what happened, so a table row gives only the parts it
 * changes, the buttons pressed and the results it cares for.
 */
import { createTranslator } from "@quavrelle/i18n";
import { expect, test, vi } from "vitest";
import {
  type CheckOutcome,
  type CheckParts,
  createCheckCoordinator,
  isAutoCheckDue,
  isNewer,
  parseUpdateState,
  runUpdateCheck,
} from "./update.ts";

// Parts compare as numbers, not as text, so 1.10.0 comes after 1.9.9. A pre-release lies before
// its release.
test.each([
  ["1.1.2", "1.1.1", true],
  ["1.10.0", "1.9.9", true],
  ["2.0", "1.1.1", true],
  ["1.1.1", "1.1.1", false],
  ["1.1.0", "1.1.1", false],
  ["1.1.1-beta.2", "1.1.1", false],
  ["1.1.1", "1.1.1-beta.2", true],
  ["latest", "1.1.1", false],
])("%s is newer than %s: %s", (offered, running, newer) => {
  expect(isNewer(offered, running)).toBe(newer);
});

const check = async (given: Partial<CheckParts>, ...answers: number[]) => {
  const boxes: string[] = [];
  const skipVersion = vi.fn();
  // What is given overrides the defaults, but skipVersion comes last, so the spy read below is the
  // one in use.
  const parts = {
    interactive: true,
    skippedVersion: null,
    runningVersion: "1.1.1",
    translator: createTranslator("en"),
    check: async () => ({ version: "2.1.0" }),
    download: vi.fn(async () => {}),
    quitAndInstall: vi.fn(),
    message: async ({ message, closeButton }: { message: string; closeButton: number }) => {
      boxes.push(message);
      // Answers are used up in order, and after the last one the box is closed. With ?? an answer
      // of 0 is kept, where || would lose it.
      return answers.shift() ?? closeButton;
    },
    reportError: vi.fn(),
    ...given,
    skipVersion,
  };
  const outcome = await runUpdateCheck(parts);
  const skipped = skipVersion.mock.calls.flat();
  return {
    outcome,
    boxes: boxes.length,
    skipped,
    installed: vi.mocked(parts.quitAndInstall).mock.calls.length,
  };
};

const offline = async () => {
  throw new Error("offline");
};

// Declining marks the version as skipped only when the check ran unasked. Unasked, a failed check
// stays silent, but a download that fails after the user accepted opens a second box.
test.each<[string, Partial<CheckParts>, number[], Partial<Awaited<ReturnType<typeof check>>>]>([
  ["accepted to the end", {}, [0, 0], { outcome: "installing", boxes: 2, installed: 1 }],
  ["restart later, by Escape", {}, [0], { outcome: "deferred", boxes: 2, installed: 0 }],
  ["declined when asked for", {}, [1], { outcome: "declined", skipped: [] }],
  ["declined unasked", { interactive: false }, [1], { outcome: "declined", skipped: ["2.1.0"] }],
  ["skipped before", { interactive: false, skippedVersion: "2.1.0" }, [], { outcome: "skipped", boxes: 0 }],
  ["skipped before, but asked for", { skippedVersion: "2.1.0" }, [1], { outcome: "declined", boxes: 1 }],
  [
    "an older version",
    { check: async () => ({ version: "1.0.9" }) },
    [],
    { outcome: "up-to-date", boxes: 1 },
  ],
  ["offline, unasked", { interactive: false, check: offline }, [], { outcome: "failed", boxes: 0 }],
  ["the download fails", { interactive: false, download: offline }, [0], { outcome: "failed", boxes: 2 }],
])("an update check: %s", async (_, given, answers, expected) => {
  expect(await check(given, ...answers)).toMatchObject(expected);
});

// All three reject with a TypeError, so the class alone can't tell a dead network from a fault in
// the code.
test.each([
  ["a network that answers nobody", () => fetch("http://127.0.0.1:47"), "The internet cannot be reached."],
  ["an address that is none", () => fetch("nonsense"), "Failed to parse URL"],
  ["a fault of ours", () => Promise.reject(new TypeError("x is null")), "x is null"],
])("a check that fails says why: %s", async (_, fail, words) => {
  const details: (string | undefined)[] = [];
  const message = async ({ detail }: { detail?: string }) => details.push(detail);
  await check({ check: fail as never, message });
  expect(details).toEqual([expect.stringContaining(words)]);
});

test("checks merge, but the user's own check follows an automatic one", async () => {
  const ends: ((outcome: CheckOutcome) => void)[] = [];
  // Each run stays open until the test calls its entry in ends, which keeps the later calls
  // overlapping.
  const run = vi.fn((_: boolean) => new Promise<CheckOutcome>((resolve) => void ends.push(resolve)));
  const coordinate = createCheckCoordinator(run);
  const automatic = coordinate(false);
  // These come while the automatic run is open and share one interactive run after it, even the
  // last, which is automatic itself.
  const asked = [coordinate(true), coordinate(true), coordinate(false)];
  await expect.poll(() => run.mock.calls).toEqual([[false]]);
  ends[0]!("skipped");
  expect(await automatic).toBe("skipped");
  await expect.poll(() => run.mock.calls).toEqual([[false], [true]]);
  ends[1]!("declined");
  expect(await Promise.all(asked)).toEqual(["declined", "declined", "declined"]);
});

test("the automatic check is due once a day, and after any confusion", () => {
  const now = 200_000_000;
  // A time in the future counts as due, and so does one exactly a day (86,400,000 ms) old; a
  // millisecond less doesn't.
  expect(
    [null, now + 1, now - 86_400_000, now - 86_399_999].map((last) => isAutoCheckDue(last, now)),
  ).toEqual([true, true, true, false]);
  // Each field is judged alone: the bad time becomes null and the skipped version stays.
  expect(parseUpdateState({ lastAutoCheckAt: "x", skippedVersion: "2.0.0" })).toEqual({
    lastAutoCheckAt: null,
    skippedVersion: "2.0.0",
  });
  expect(parseUpdateState([])).toEqual({ lastAutoCheckAt: null, skippedVersion: null });
});
