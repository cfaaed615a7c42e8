/*
 * Compares pairs of songs with `diffExportLoss` and checks the warnings, mostly shortened to code
 * and count. The first song is the one before export, the second the one read back, so the order
 * matters: a technique that only the second has gives no warning. Nothing is exported here; both
 * songs are built in the test, which leaves a single kind of difference to look at.
 */
import type { SongModel } from "@quavrelle/model";
import { richSong, song, withFields } from "@quavrelle/model/testing";
import { expect, test } from "vitest";
import { diffExportLoss } from "./loss.ts";

const codes = (before: SongModel, after: SongModel) =>
  diffExportLoss(before, after).map(({ code, count }) => `${code} ${count}`);

test("a song that comes back as it was has lost nothing", () => {
  expect(codes(richSong, structuredClone(richSong))).toEqual([]);
});

// A place counts once for each code, so three bars with another clef give 3. `a beat` stays at 1:
// once the lists differ in length, 2 against 1, changes inside that list are skipped.
test.each([
  ["a tie", "q@1:3~ ~q", "q@1:3 q@1:3", ["export-lost-tie 1"]],
  ["a fret", "q@1:3", "q@1:4", ["export-note-changed 1"]],
  ["a changed value counts as lost", "q+dynamics=p", "q+dynamics=ff", ["export-lost-dynamics 1"]],
  ["what came to it is no loss", "q", "q+dynamics=ff", []],
  ["a beat", "q q", "h", ["export-structure-changed 1"]],
  ["a track", "q\nbass: q", "q", ["export-track-dropped 1"]],
  ["three bars' fields", "w +clef=f4 | w +clef=f4 | w +clef=f4", "w | w | w", ["export-bar-changed 3"]],
  ["a repeat", "|: w :|", "w", ["export-masterbar-changed 1"]],
])("%s", (_, before, after, expected) => expect(codes(song(before), song(after))).toEqual(expected));

test("the usual volume is no other for being said", () => {
  // `plainSpoken` drops a track volume that equals `UNITY_VOLUME`, so the spelled-out 15 compares
  // equal to none at all.
  expect(codes(withFields(song("q"), { "tracks[0].volume": 15 }), song("q"))).toEqual([]);
});

test("a curve that is read as another kind has lost nothing while its points are the same", () => {
  const points = [
    { offset: 0, value: -4 },
    { offset: 60, value: -8 },
  ];
  const diving = (type: string, to = points) =>
    withFields(song("q"), { "tracks[0].bars[0].voices[0].beats[0].whammy": { type, points: to } });
  expect(codes(diving("dive"), diving("prediveDive"))).toEqual([]);
  // However many points differ, they share one code and one beat, so the count stays 1.
  expect(codes(diving("dive"), diving("dive", points.slice(1)))).toEqual(["export-lost-whammy 1"]);
});

test("texts are counted once, breaks and pedals named", () => {
  const before: SongModel = {
    ...song("w | w"),
    title: "One",
    artist: "Two",
    systemBreaks: [1],
    pedalboards: { steelGuitar: { chain: [] } },
  };
  // Fields are compared in sorted order: `artist` brings the metadata warning first, and `title`
  // later falls on the same place and adds nothing.
  expect(codes(before, song("w | w"))).toEqual([
    "export-metadata-changed 1",
    "export-lost-pedalboard 1",
    "export-lost-systemBreaks 1",
  ]);
});

test("a track that rings of itself loses that at each of its notes", () => {
  const before = song("q@1:1,2:1 q");
  const ringing = {
    ...before,
    tracks: before.tracks.map((track) => ({ ...track, autoLetRing: true as const })),
  };
  // Notes are counted one by one, but a location goes no deeper than the beat, so the two notes of
  // the first beat give `beatIndex` 0 twice.
  expect(diffExportLoss(ringing, before)).toMatchObject([
    {
      code: "export-lost-letRing",
      count: 3,
      sampleLocations: [{ beatIndex: 0 }, { beatIndex: 0 }, { beatIndex: 1 }],
    },
  ]);
});
