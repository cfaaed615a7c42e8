import type { SongModel } from "@quavrelle/model";
import { at, song, withFields } from "@quavrelle/model/testing";
import { describe, expect, test } from "vitest";
import { deleteBar, insertBar } from "./bar-list.ts";
import {
  fillBarWithRests,
  setBarNumberDisplay,
  setClef,
  setTimeSignature,
  toggleSystemBreak,
} from "./bars.ts";
import { edited } from "./testing/edited.ts";

describe("system breaks", () => {
  const eight = song(
    "w | w | w | w | w | w | w | w\npiano: w | w | w | w | w | w | w | w\nstaff: w | w | w | w | w | w | w | w",
  );
  const breaksOf = ({ systemBreaks, tracks }: SongModel) => [
    systemBreaks,
    ...tracks.map((track) => track.systemBreaks),
  ];

  test("they go with their bars", () => {
    const broken = { ...eight, systemBreaks: [2, 3, 6] };
    expect(edited(broken, at(2), deleteBar())?.model.systemBreaks).toEqual([2, 5]);
    expect(edited(broken, at(2), insertBar())?.model.systemBreaks).toEqual([2, 4, 7]);
  });

  test("they are the song's or those of all staves of an instrument", () => {
    const ofSong = toggleSystemBreak({ kind: "song" });
    const ofPiano = toggleSystemBreak({ kind: "track", trackIndex: 1 });
    const both = edited(eight, at(3), ofSong, ofPiano)!.model;
    expect(breaksOf(both)).toEqual([[3], undefined, [3], [3]]);
    expect(edited(both, at(3), ofSong, ofPiano)?.model).toEqual(eight);
  });

  test("none is set at the first bar or for a track that is not there", () => {
    expect(edited(eight, at(0), toggleSystemBreak({ kind: "song" }))).toBeNull();
    expect(edited(eight, at(1), toggleSystemBreak({ kind: "track", trackIndex: 9 }))).toBeNull();
  });
});

test("empty bars go with a new time signature, up to the next one; written ones stay", () => {
  const before = song("rw+dynamics=mf | q rh rq | rw+text=Solo | 2/4 rh\ndrums: rh rq rq | rw | q rh | rh");
  const after = edited(before, at(0), setTimeSignature({ numerator: 3, denominator: 4 }));
  expect(after?.model.tracks).toEqual(
    song("rh+dynamics=mf rq+dynamics=mf | q rh rq | rw+text=Solo | rh\ndrums: rh rq | rh rq | q rh | rh")
      .tracks,
  );
});

test.each([
  ["q q", "q q rh"],
  ["q e", "q e re rh"],
  ["3/4 | q", "3/4 rh rq | q"],
  ["h 3(e)", "h 3(e re re) rq"],
  ["3(e)", "3(e re re) rq rh"],
  ["w", undefined],
  ["w q", undefined],
  ["+isAnacrusis q", undefined],
])("filling %j with rests", (before, after) =>
  expect(edited(before, at(0), fillBarWithRests())?.model).toEqual(after && song(after)),
);

test("marks stay on their beats in a new time signature, as far as there are, and beams go by it", () => {
  const marked = (...positions: readonly number[]) => ({
    "masterBars[0].tempoChanges": positions.map((position) => ({ position, bpm: 90 })),
    "tracks[0].bars[0].soundChanges": positions.map((position) => ({ position, midiProgram: 30 })),
  });
  const beamed = { "masterBars[0].beamingRule": { duration: "eighth", groups: [4, 4] } };
  const before = withFields(song("q q q q"), { ...marked(0, 0.5, 0.8, 0.9), ...beamed });
  const after = edited(before, at(0), setTimeSignature({ numerator: 3, denominator: 4 }))!.model;
  expect(after).toEqual(withFields(song("3/4 q q q q"), marked(0, 2 / 3, 47 / 48, 1)));
});

test("a clef belongs to one bar of one staff, and the treble clef is not stored", () => {
  const piano = song("piano: w | w\nstaff: w | w");
  expect(edited(piano, at(1), setClef("c3"))?.model).toEqual(song("piano: w | +clef=c3 w\nstaff: w | w"));
  expect(edited(piano, at(1), setClef("c3"), setClef("g2"))?.model).toStrictEqual(piano);
  expect(edited(piano, at(1), setClef("g2"))).toBeNull();
  expect(edited("drums: w", at(0), setClef("g2"))?.model).toEqual(song("drums: +clef=g2 w"));
  expect(edited("drums: w", at(0), setClef("neutral"))).toBeNull();
  expect(edited(piano, at(1), setBarNumberDisplay(null))).toBeNull();
});
