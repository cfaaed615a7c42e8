/*
 * Pins what a track's plain fields say about its kind, sound, strings, staff group and colour. The
 * group test builds a whole song from notation text, while the others pass literals with just a
 * few fields.
 */
import { expect, test } from "vitest";
import { soundOf } from "./sounds.ts";
import { song } from "./testing/notation.ts";
import {
  groupMemberIndexes,
  isBassTrack,
  isPlayableString,
  staffGroups,
  trackColorOf,
  trackKind,
} from "./tracks.ts";

// The percussion flag wins over a tuning, and an empty tuning counts as pitched. With program 0,
// the top string decides: 64 gives a guitar, 50 still a bass.
test.each([
  [{ midiProgram: 0, isPercussion: true, tuning: [40] } as const, "percussion", "percussion"],
  [{ midiProgram: 30, tuning: [] }, "pitched", "distortionGuitar"],
  [{ midiProgram: 27, tuning: [] }, "pitched", "synthesized"],
  [{ midiProgram: 30, tuning: [40, 64] }, "strings", "distortionGuitar"],
  [{ midiProgram: 0, tuning: [40, 64] }, "strings", "cleanGuitar"],
  [{ midiProgram: 0, tuning: [28, 50] }, "strings", "fingerBass"],
  [{ midiProgram: 105, tuning: [50, 62] }, "strings", "pluckedOther"],
  [{ midiProgram: 40, tuning: [40, 64] }, "strings", "synthesized"],
  [{ midiProgram: 21, tuning: [40, 64] }, "strings", "synthesized"],
  [{ midiProgram: 24, tuning: [40, 64] }, "strings", "nylonGuitar"],
  [{ midiProgram: 103, tuning: [28, 50] }, "strings", "synthesized"],
  [{ midiProgram: 45, tuning: [40, 64] }, "strings", "cleanGuitar"],
  [{ midiProgram: 46, tuning: [40, 64] }, "strings", "pluckedOther"],
])("%j is a %s track and sounds like %s", (track, kind, sound) => {
  expect(trackKind(track)).toBe(kind);
  expect(soundOf(track)).toBe(sound);
});

test("a bass is known by its program or its low strings", () => {
  // Program 33 suffices despite a top string of 64; program 25 needs its top string, 43, to be at
  // most 50. Without a tuning, the program isn't consulted.
  expect(isBassTrack({ midiProgram: 33, tuning: [40, 64] })).toBe(true);
  expect(isBassTrack({ midiProgram: 25, tuning: [28, 43] })).toBe(true);
  expect(isBassTrack({ midiProgram: 33 })).toBe(false);
});

test("strings count from 1 to as many as there are", () => {
  const track = { tuning: [40, 45, 50] };
  expect([0, 1, 3, 4, 1.5].map((string) => isPlayableString(track, string))).toEqual([
    false,
    true,
    true,
    false,
    false,
  ]);
});

test("a further staff belongs to the instrument above it", () => {
  // Tracks 1 and 2 form one group, whichever of them is asked for. Index 9 lies past the end and
  // counts as track 3.
  const band = song("w\npiano: w\nstaff: w\ndrums: w");
  expect(staffGroups(band)).toEqual([[0], [1, 2], [3]]);
  expect([0, 1, 2, 3, 9].map((track) => groupMemberIndexes(band, track))).toEqual([
    [0],
    [1, 2],
    [1, 2],
    [3],
    [3],
  ]);
});

test("a colour from a file counts only when it is one", () => {
  // Letter case is accepted and kept, but three-digit hex is refused.
  const colors = ["#3a5A8c", "red", "#fff", "url(x)"].map((color) => trackColorOf({ color }));
  expect(colors).toEqual(["#3a5A8c", undefined, undefined, undefined]);
});
