import { type EditCommand, staffKeyAt } from "@quavrelle/model";
import { at, song, withFields } from "@quavrelle/model/testing";
import { describe, expect, test } from "vitest";
import { setKeySignature, setStaffKey } from "./bars.ts";
import { edited } from "./testing/edited.ts";
import { addTrack, removeTrack, setTransposition } from "./tracks.ts";

const major = (accidentals: number) => ({ accidentals, mode: "major" });

/** A trumpet in B flat, which is written two sharps above the piano, in a song that goes from C to G major. */
const band = withFields(song("piano: w | w | w\npiano: w | w | w"), {
  "masterBars[2].keySignature": major(1),
  "tracks[1].displayTransposition": -2,
  "tracks[1].bars[0].keySignature": major(2),
  "tracks[1].bars[2].keySignature": major(3),
});

test.each<[string, EditCommand, (number | undefined)[]]>([
  ["a new key of the song", setKeySignature({ accidentals: -1, mode: "major" }), [2, 1, 3]],
  ["another transposition", setTransposition(1, "displayTransposition", 3), [3, undefined, 4]],
  ["octaves, which change no key", setTransposition(1, "displayTransposition", -14), [2, undefined, 3]],
  ["the song's pitch", setTransposition(1, "displayTransposition", 0), [undefined, undefined, undefined]],
  ["what sounds", setTransposition(1, "transposition", 5), [2, undefined, 3]],
])("the keys of a transposing staff follow %s", (_, command, keys) => {
  const { tracks } = edited(band, at(1), command)!.model;
  expect(tracks[1]!.bars.map((bar) => bar.keySignature?.accidentals)).toEqual(keys);
  expect(tracks[0]).toBe(band.tracks[0]);
});

test("a staff that begins to transpose gets keys of its own", () => {
  const plain = withFields(song("piano: w | w\npiano: w | w"), { "masterBars[1].keySignature": major(6) });
  const { tracks } = edited(plain, at(0), setTransposition(1, "displayTransposition", -2))!.model;
  expect(tracks[1]!.bars.map((bar) => bar.keySignature)).toEqual([major(2), major(-4)]);
});

test("a staff that has its old transposition back is written in the song's key again", () => {
  const before = withFields(song("piano: w"), { "masterBars[0].keySignature": major(5) });
  const tried = edited(before, at(0), setTransposition(0, "displayTransposition", 3))!.model;
  const { model } = edited(tried, at(0), setTransposition(0, "displayTransposition", 0))!;
  expect(model).toEqual(before);
});

test.each([0, 1])("both hands of a piano are transposed, with their keys (%i)", (hand) => {
  const piano = withFields(song("piano: w\npiano: w"), { "tracks[1].staffOfPrevious": true });
  const { tracks } = edited(piano, at(0), setTransposition(hand, "displayTransposition", -2))!.model;
  const written = tracks.map((track) => [track.displayTransposition, track.bars[0]?.keySignature]);
  expect(written).toEqual(Array(2).fill([-2, major(2)]));
});

test("a saxophone that is asked for five flats doesn't get seven sharps", () => {
  const band = edited(song("piano: w\npiano: w"), at(0), setTransposition(1, "displayTransposition", -9))!;
  const place = { ...at(0), trackIndex: 1 };
  const { model } = edited(band.model, place, setStaffKey({ accidentals: -5, mode: "major" }))!;
  expect([at(0), place].map((staff) => staffKeyAt(model, staff))).toEqual([major(4), major(-5)]);
});

describe("in a song whose first track is a clarinet", () => {
  /** Written in F for a piano in E flat. */
  const led = withFields(song("piano: w | w\npiano: w | w"), {
    "masterBars[0].keySignature": major(-1),
    "tracks[0].displayTransposition": -2,
    "tracks[1].bars[0].keySignature": major(-3),
  });
  const keysOf = (command: EditCommand, before = led) => {
    const { model } = edited(before, { ...at(0), trackIndex: before.tracks.length - 1 }, command)!;
    return model.tracks.map((_, trackIndex) => staffKeyAt(model, { trackIndex, barIndex: 1 })?.accidentals);
  };

  test("a key is set as the staff under the cursor shows it", () => {
    expect(keysOf(setStaffKey({ accidentals: -4, mode: "major" }))).toEqual([-2, -4]);
  });

  test("a new piano is written in the key of the old one", () => {
    expect(keysOf(addTrack("piano"))).toEqual([-1, -3, -3]);
  });

  test("so it is when the clarinet has gone", () => {
    expect(keysOf(addTrack("piano"), edited(led, at(0), removeTrack(0))!.model)).toEqual([-3, -3]);
  });
});
