import { expect, test } from "vitest";
import type { Clef } from "./records/bar.ts";
import type { NoteModel } from "./records/note.ts";
import { resolveSpelling } from "./spelling.ts";
import { staffSteps, type WrittenTrack, writtenPitch } from "./staff.ts";

test.each<[Clef, number, number]>([
  ["g2", 77, 0],
  ["g2", 64, 8],
  ["f4", 57, 0],
  ["c3", 60, 4],
  ["c4", 60, 2],
  ["constructor" as Clef, 77, 0],
])("clef %s puts MIDI %i at step %i", (clef, midi, steps) =>
  expect(staffSteps(clef, resolveSpelling(0, midi))).toBe(steps),
);

const guitar: WrittenTrack = { tuning: [40, 45, 50, 55, 59, 64] };

test("notation is written against transpositions and ottavas", () => {
  const middleC: NoteModel = { octave: 5, tone: 0 };
  const written = (pitch: Partial<WrittenTrack>, ...ottavas: ["8va"?, "8vb"?]) =>
    writtenPitch(middleC, { ...guitar, ...pitch }, ottavas[0], ottavas[1]);
  expect(written({ transposition: 12 }, undefined, "8vb")).toBe(60);
  expect(written({ displayTransposition: -12 })).toBe(72);
  expect(written({}, "8va")).toBe(48);
});

test("a file with odd tunings and capos still gives whole pitches, or none", () => {
  const odd = "E" as unknown as number;
  expect(writtenPitch({ string: 1, fret: 0 }, { ...guitar, capo: 1.5 })).toBe(66);
  expect(writtenPitch({ string: 1, fret: 0 }, { ...guitar, tuning: [odd] })).toBe(null);
});
