import type { SongModel } from "@quavrelle/model";
import { song, withFields } from "@quavrelle/model/testing";
import { expect, test } from "vitest";
import { engrave } from "./engrave.ts";
import { defaultEngraveOptions } from "./options.ts";

const summary = (notation: string) => summaryOf(song(notation));
const summaryOf = (model: SongModel) =>
  engrave(model, defaultEngraveOptions({ width: 800 })).unsupported.map(
    ({ code, count, locations }) =>
      `${code} ${count}: ${locations.map(({ trackIndex, barIndex, beatIndex }) => `${trackIndex}.${barIndex}.${beatIndex}`).join(" ")}`,
  );

test("both staves of a track report a beat once", () => {
  expect(summary("guitar: w | q q+slashed q+slashed q\nbass: w+slashed | w")).toEqual([
    "slashed-beat 3: 0.1.1 0.1.2 1.0.0",
  ]);
});

test("on a track that shows slashes alone, a slashed beat is drawn as it should be", () => {
  const staves = { showSlash: true, showStandardNotation: false, showTablature: false };
  const fields = Object.entries(staves).map(([field, value]) => [`tracks[0].${field}`, value]);
  expect(summaryOf(withFields(song("w+slashed"), Object.fromEntries(fields)))).toEqual([]);
});

test("only the first places of many are listed", () => {
  expect(summary("q+slashed q+slashed q+slashed q | q+slashed q+slashed q+slashed q")).toEqual([
    "slashed-beat 6: 0.0.0 0.0.1 0.0.2 0.1.0 0.1.1",
  ]);
});

test("fingers have no place on a tablature that stands alone", () => {
  const fingered = withFields(song("q q h"), {
    "tracks[0].bars[0].voices[0].beats[1].notes[0].fingering": { left: "index" },
  });
  expect(summaryOf(fingered)).toEqual([]);
  expect(summaryOf(withFields(fingered, { "tracks[0].showStandardNotation": false }))).toEqual([
    "tablature-fingering 1: 0.0.1",
  ]);
});
