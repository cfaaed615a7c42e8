import { type ScoreViewMode, type SongModel, withTracks } from "@quavrelle/model";
import { song } from "@quavrelle/model/testing";
import { expect, test } from "vitest";
import { scoreViewTracks } from "./cursor.ts";

const three = song("q\nbass: q\ndrums: q");
const hide = (...hidden: number[]) =>
  withTracks(
    three,
    three.tracks.map((track, index) =>
      hidden.includes(index) ? { ...track, isVisibleOnMultiTrack: false } : track,
    ),
  );

test.each<[ScoreViewMode, SongModel, number, number[]]>([
  ["multi", hide(1), 0, [0, 2]],
  ["multi", hide(0, 1, 2), 1, [1]],
  ["single", hide(1), 1, [1]],
  ["single", three, 9, [0]],
  ["multi", withTracks(three, []), 0, []],
])("tracks shown in the %s view (%#)", (mode, model, focused, expected) =>
  expect(scoreViewTracks(model, mode, focused)).toEqual(expected),
);
