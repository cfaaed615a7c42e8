import { expect, test } from "vitest";
import { collapseTo } from "../places.ts";
import { at } from "../testing/places.ts";
import { inverseOf, placeAfter, type SongChange, selectionAfter } from "./change.ts";

const withoutSecondTrack: SongChange = { tracks: [0, 2] };
const withNewTrack: SongChange = { tracks: [0, 1, -1] };

test("what is gone stays gone, whatever comes in its place", () => {
  const { focus } = selectionAfter([withoutSecondTrack, withNewTrack], collapseTo(at(0, 0, 1)));
  expect(focus).toMatchObject({ trackIndex: -1, beatIndex: -1 });
  const withoutFirstBar: SongChange = { bars: { at: 0, removed: 1, added: 0 } };
  expect(placeAfter(withoutFirstBar, at(0))).toMatchObject({ barIndex: -1, beatIndex: -1 });
});

test("edits of different kinds are taken back together, each in the song that it was made in", () => {
  const changes: readonly SongChange[] = [
    withNewTrack,
    { tracks: [2, 0, 1] },
    { beats: [{ ...at(0, 0, 2), at: 0, removed: 0, added: 1 }] },
  ];
  const place = at(0, 3, 1);
  const there = changes.reduce((moved, change) => placeAfter(change, moved), place);
  expect(there).toMatchObject({ trackIndex: 2, beatIndex: 4 });
  expect(inverseOf(changes, 2).reduce((moved, change) => placeAfter(change, moved), there)).toEqual(place);
});
