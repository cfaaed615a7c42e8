/*
 * Checks two promises of the update functions: an edit that finds no target or changes nothing
 * gives back the identical song, and a real edit replaces only the records on its path. These
 * tests rely on `toBe`, since `toEqual` would also accept an equal copy. The later ones cover
 * removing a note and dropping stem directions whose pitches have changed.
 */
import { expect, test } from "vitest";
import type { BeatModel } from "../records/beat.ts";
import type { NoteModel } from "../records/note.ts";
import { song } from "../testing/notation.ts";
import { at, deepFreeze } from "../testing/places.ts";
import { compact } from "../values.ts";
import { updateBar, updateBeat, updateMasterBar, updateNote } from "./update.ts";

/**
 * Beat 1 of the first bar has two notes, fret 5 on strings 2 and 3. Places are given as bar, beat,
 * track and voice; what is left out counts as 0.
 */
const duo = deepFreeze(song("q q@2:5,3:5 h | w | w\ndrums: w | w | w"));

const louder = (beat: BeatModel): BeatModel => ({ ...beat, dynamics: "ff" });
const fifthFret = (note: NoteModel): NoteModel => ({ ...note, fret: 5 }) as NoteModel;

// The missing voice reaches the update as one without beats; it comes back still empty, so the bar
// is kept. A drum note has no string, so the search for string 0 finds nothing.
test.each([
  ["a missing beat", () => updateBeat(duo, at(0, 9), louder)],
  ["a missing voice", () => updateBeat(duo, at(0, 0, 0, 1), louder)],
  ["a missing track", () => updateBar(duo, at(0, 0, 7), (bar) => ({ ...bar, clef: "f4" }))],
  ["a missing master bar", () => updateMasterBar(duo, -1, (bar) => ({ ...bar, repeatStart: true }))],
  ["a note of a missing beat", () => updateNote(duo, at(0, 9), 2, () => undefined)],
  ["a string without a note", () => updateNote(duo, at(0, 1), 1, () => undefined)],
  ["a drum instead of a string", () => updateNote(duo, at(0, 0, 1), 0, () => undefined)],
  ["an update that changes nothing", () => updateNote(duo, at(0, 1), 3, (note) => note)],
])("%s leaves the very same song", (_, edit) => expect(edit()).toBe(duo));

test("only the records on the way to the change are new", () => {
  const edited = updateBeat(duo, at(1), louder);
  expect(edited.tracks[0]?.bars[1]?.voices[0]?.beats[0]?.dynamics).toBe("ff");
  expect(edited.masterBars).toBe(duo.masterBars);
  expect(edited.tracks[1]).toBe(duo.tracks[1]);
  expect(edited.tracks[0]?.bars[0]).toBe(duo.tracks[0]?.bars[0]);
  expect(edited.tracks[0]?.bars[2]).toBe(duo.tracks[0]?.bars[2]);
});

test("a note is changed or removed by its string", () => {
  const notes = (edited: typeof duo) => edited.tracks[0]?.bars[0]?.voices[0]?.beats[1]?.notes;
  expect(notes(updateNote(duo, at(0, 1), 3, () => undefined))).toEqual([{ string: 2, fret: 5 }]);
  expect(notes(updateNote(duo, at(0, 1), 2, (note) => ({ ...note, isDead: true })))).toEqual([
    { string: 2, fret: 5, isDead: true },
    { string: 3, fret: 5 },
  ]);
});

test("imported stem directions last until the pitches change", () => {
  const grace = {
    type: "beforeBeat",
    duration: "sixteenth",
    notes: [{ string: 1, fret: 2 }],
    computedBeamDirection: "up",
    run: [{ notes: [{ string: 1, fret: 3 }], computedBeamDirection: "up" }],
  } as const;
  const beat = {
    duration: "quarter",
    notes: [{ string: 1, fret: 0 }],
    computedBeamDirection: "down",
    grace,
  } as const;
  const imported = deepFreeze({
    ...duo,
    tracks: [{ ...duo.tracks[0]!, bars: [{ voices: [{ beats: [beat] }] }] }],
  });
  const edited = (update: (old: BeatModel) => BeatModel) =>
    updateBeat(imported, at(0), update).tracks[0]?.bars[0]?.voices[0]?.beats[0];

  expect(edited(louder)).toEqual({ ...beat, dynamics: "ff" });
  expect(edited(louder)?.grace).toBe(grace);

  // The pitch shape goes from `s1:0` to `s1:5`, so the beat loses its direction. Grace notes are
  // compared with their own earlier notes and keep theirs.
  const refretted = edited((old) => ({ ...old, notes: old.notes.map(fifthFret) }));
  expect(refretted).not.toHaveProperty("computedBeamDirection");
  expect(refretted?.grace).toBe(grace);

  const regraced = edited((old) => ({
    ...old,
    grace: { ...grace, run: [{ notes: [{ string: 1, fret: 4 }], computedBeamDirection: "up" }] },
  }));
  // Only the run step has changed, from `s1:3` to `s1:4`; the beat and the first grace notes hold
  // the same pitches as before.
  expect(regraced?.computedBeamDirection).toBe("down");
  expect(regraced?.grace?.computedBeamDirection).toBe("up");
  expect(regraced?.grace?.run).toEqual([{ notes: [{ string: 1, fret: 4 }] }]);
  // `toEqual` ignores keys that are set to undefined, so it takes this check to show that the key
  // is gone.
  expect(regraced?.grace?.run?.[0]).not.toHaveProperty("computedBeamDirection");
});

test("compact drops what is undefined and nothing else", () => {
  // Listing the entries makes a leftover undefined key visible, and the 0 shows that falsy values
  // stay.
  expect(Object.entries(compact<{ a?: number; b?: number }>({ a: 0, b: undefined }))).toEqual([["a", 0]]);
});
