import type { Bend, SongModel, Whammy } from "@quavrelle/model";
import { song, withFields } from "@quavrelle/model/testing";
import { expect, test } from "vitest";
import { advanceBendCarryBar, bendCarryDigest, EMPTY_BEND_CARRY } from "./carry.ts";

const BEND: Bend = {
  type: "bend",
  points: [
    { offset: 0, quarterTones: 0 },
    { offset: 60, quarterTones: 4 },
  ],
};
const DIVE: Whammy = {
  type: "dive",
  points: [
    { offset: 0, value: 0 },
    { offset: 60, value: -8 },
  ],
};

const beat = (index: number) => `tracks[0].bars[0].voices[0].beats[${index}]`;
const grace = { type: "beforeBeat", duration: "eighth", notes: [{ string: 1, fret: 2 }] };

test.each<[string, SongModel, Record<string, unknown>, string]>([
  ["a bend, for a tie", song("w@3:7"), { [`${beat(0)}.notes[0].bend`]: BEND }, "0:s3=4;w0"],
  ["a bend held by a tie", song("h@3:7~ ~h"), { [`${beat(0)}.notes[0].bend`]: BEND }, "0:s3=4;w0"],
  ["no bend once its string is struck", song("h@3:7 h@3:7"), { [`${beat(0)}.notes[0].bend`]: BEND }, ""],
  [
    "a bend below notes on other strings",
    song("h@3:7 h"),
    { [`${beat(0)}.notes[0].bend`]: BEND },
    "0:s3=4;w0",
  ],
  ["a whammy of the last beat", song("h h"), { [`${beat(1)}.whammy`]: DIVE }, "0:;w-8"],
  ["no whammy past a rest", song("h rh"), { [`${beat(0)}.whammy`]: DIVE }, ""],
  [
    "no whammy past grace notes",
    song("h h"),
    { [`${beat(0)}.whammy`]: DIVE, [`${beat(1)}.grace`]: grace },
    "",
  ],
])("a bar hands on %s", (_, model, fields, digest) => {
  const bar = withFields(model, fields).tracks[0]!.bars[0]!;
  expect(bendCarryDigest(advanceBendCarryBar(EMPTY_BEND_CARRY, bar))).toBe(digest);
});
