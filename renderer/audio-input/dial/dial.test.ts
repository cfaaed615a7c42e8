/*
 * Checks the rules of triggers and layouts and the dial's clock through plain functions, without
 * rendering or real time. The times are made-up values of `now`, and the guitar is in standard
 * tuning, lowest string first.
 */
import type { TrackModel } from "@quavrelle/model";
import { expect, test } from "vitest";
import {
  type AudioDial,
  advanceAudioDial,
  audioDialSecondsLeft,
  audioDialWithUnknown,
  openAudioDial,
} from "./dial.ts";
import {
  assignAudioCommandAction,
  audioCommandTriggerReport,
  DEFAULT_AUDIO_COMMAND_LAYOUT,
  dialEntries,
  durationLayerFor,
  isAudioCommandTriggerUsable,
  sanitizeAudioCommandLayout,
} from "./layout.ts";

const guitar: TrackModel = { name: "", midiProgram: 25, tuning: [40, 45, 50, 55, 59, 64], bars: [] };

// The pitch is the open string plus the fret: string 2 at fret 10 is 59 + 10 = 69. That note also
// lies on string 1 at fret 5, yet a shared pitch alone leaves the trigger usable.
test.each([
  ["high up on the first string", { string: 1, fret: 21 }, {}, 85, [], true],
  ["the pitch of an open string", { string: 2, fret: 5 }, {}, 64, ["openString", "sharedPitch"], false],
  ["also playable lower", { string: 2, fret: 10 }, {}, 69, ["sharedPitch"], true],
  ["behind the capo", { string: 1, fret: 1 }, { capo: 2 }, null, ["unavailable"], false],
  ["the fret counts from the nut, capo or not", { string: 1, fret: 21 }, { capo: 12 }, 85, [], true],
])("a trigger %s", (_, trigger, change, pitch, issues, isUsable) => {
  const report = audioCommandTriggerReport(trigger, { ...guitar, ...change });
  expect([report.pitch, report.issues.map(({ kind }) => kind)]).toEqual([pitch, issues]);
  expect(isAudioCommandTriggerUsable(report)).toBe(isUsable);
});

test("an action stands on one string", () => {
  expect(assignAudioCommandAction(DEFAULT_AUDIO_COMMAND_LAYOUT, 4, "undo")).toEqual([
    null,
    "rest",
    "durationMenu",
    "undo",
    "prevBeat",
    "nextBeat",
  ]);
  // The layout grows with nulls up to the string named, here the third.
  expect(assignAudioCommandAction(["undo"], 3, null)).toEqual(["undo", null, null]);
  expect(sanitizeAudioCommandLayout(["redo", "explode", ...Array(12).fill("dot")])).toHaveLength(12);
});

test("thicker strings stand for longer notes, and instruments with few have the common ones", () => {
  expect(durationLayerFor(4)).toEqual(["sixteenth", "eighth", "quarter", "half"]);
  expect(durationLayerFor(6).at(-1)).toBe("whole");
});

test("of two strings with one pitch, the higher is heard", () => {
  const entries = dialEntries(
    { ...guitar, tuning: [40, 45, 50, 55, 64, 64] },
    "root",
    DEFAULT_AUDIO_COMMAND_LAYOUT,
  );
  // Entries start with string 1, so the second one is string 2, which names string 1 as the one
  // heard instead.
  expect(entries.map(({ shadowedBy }) => shadowedBy)).toEqual([null, 1, null, null, null, null]);
});

test("the dial closes by itself after five seconds, and forgets what it didn't know sooner", () => {
  const opened = openAudioDial(1000);
  // The deadline is 6000. At 950 the 5.05 seconds are capped to 5; at 4999 the 1.001 left round up
  // to 2.
  expect([950, 1000, 4999, 5000].map((now) => audioDialSecondsLeft(opened, now))).toEqual([5, 5, 2, 1]);
  expect(advanceAudioDial(opened, 6000)).toBeNull();
  // Unknown until 2000 + 1500 = 3500, and that moment itself already counts as over.
  const lost: AudioDial = audioDialWithUnknown(opened, 61, 2000);
  expect(advanceAudioDial(lost, 3499)?.phase.kind).toBe("unknown");
  expect(advanceAudioDial(lost, 3500)?.phase.kind).toBe("open");
});
