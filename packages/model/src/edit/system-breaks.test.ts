/*
 * Checks which list of system breaks applies to the shown tracks, how stored bar indexes move when
 * bars come or go, and that an edit hands back the same objects where nothing changes. The cases
 * share one song and derive their variants from it. The last test covers the track indexes of
 * multi-bar rests, which `withTracks` has to renumber.
 */
import { expect, test } from "vitest";
import { song } from "../testing/notation.ts";
import { deepFreeze } from "../testing/places.ts";
import { withTracks } from "../tracks.ts";
import {
  mapAllSystemBreaks,
  normalizeSystemBreaks,
  shiftSystemBreaksForDelete,
  shiftSystemBreaksForInsert,
  systemBreakScope,
  systemBreaksOf,
} from "./system-breaks.ts";

const band = deepFreeze({ ...song("w | w\npiano: w | w\nstaff: w | w\ndrums: w | w"), systemBreaks: [1] });

test.each([
  ["the song's, for several instruments", [0, 1], { kind: "song" }],
  ["the instrument's, shown alone", [1, 2], { kind: "track", trackIndex: 1 }],
  ["also with a track named twice", [3, 3], { kind: "track", trackIndex: 3 }],
  ["the song's, for a track that is not there", [9], { kind: "song" }],
  ["the song's, for none", [], { kind: "song" }],
])("whose breaks count: %s", (_, shown, scope) => expect(systemBreakScope(band, shown)).toEqual(scope));

test("breaks move with their bars", () => {
  expect(normalizeSystemBreaks([3, 3, 0, 12, 1.5, 2], 10)).toEqual([2, 3]);
  expect(shiftSystemBreaksForInsert([2, 3, 5], 3, 7)).toEqual([2, 4, 6]);
  // Bar 3 moves down to 2 and meets the break already there, so the two merge; 6 becomes 5.
  expect(shiftSystemBreaksForDelete([2, 3, 6], 2, 7)).toEqual([2, 5]);
  // The break would move to bar 0, which cannot hold one, and an empty list is given as undefined.
  expect(shiftSystemBreaksForDelete([1], 0, 1)).toBeUndefined();
  expect(shiftSystemBreaksForDelete(undefined, 0, 1)).toBeUndefined();
});

test("all lists change at once, and tracks without breaks are kept", () => {
  const cleared = mapAllSystemBreaks(band, () => undefined);
  expect(cleared).not.toHaveProperty("systemBreaks");
  expect(cleared.tracks).toBe(band.tracks);
  // The callback returns a copy, but lists are compared by their entries, so the song itself comes
  // back.
  expect(mapAllSystemBreaks(band, (breaks) => breaks && [...breaks])).toBe(band);
  expect(systemBreaksOf(cleared, { kind: "track", trackIndex: 7 })).toEqual([]);
});

test("multi-bar rests follow their tracks when these move or go", () => {
  const resting = deepFreeze({ ...band, perTrackMultiBarRest: [0, 3] });
  const [guitar, piano, staff, drums] = band.tracks;
  expect(withTracks(resting, [drums!, guitar!, piano!, staff!]).perTrackMultiBarRest).toEqual([0, 1]);
  expect(withTracks(resting, [piano!, staff!, drums!]).perTrackMultiBarRest).toEqual([2]);
  expect(withTracks(resting, [piano!, staff!])).not.toHaveProperty("perTrackMultiBarRest");
});
