import type { SongModel, TrackModel } from "@quavrelle/model";
import { song } from "@quavrelle/model/testing";
import { expect, test } from "vitest";
import { defaultEngraveOptions, type EngraveOptions } from "./options.ts";
import { normalize } from "./plan-document.ts";

function normalized(text: string, fields: Partial<TrackModel> = {}, options: Partial<EngraveOptions> = {}) {
  const model = song(text);
  const changed: SongModel = { ...model, tracks: model.tracks.map((track) => ({ ...track, ...fields })) };
  const { staves, unsupported } = normalize(changed, defaultEngraveOptions({ width: 1000, ...options }));
  return {
    staves: staves.map(({ trackIndex, kind, lineCount }) => `${trackIndex}:${kind}:${lineCount}`).join(" "),
    unsupported: unsupported.map(({ code }) => code).join(" "),
  };
}

test.each<[string, string, Partial<TrackModel>, string, string]>([
  ["a guitar", "guitar: w", {}, "0:standard:5 0:tab:6", ""],
  ["a guitar with slashes", "guitar: w", { showSlash: true }, "0:slash:5 0:standard:5 0:tab:6", ""],
  ["a piano", "piano: w", {}, "0:standard:5", ""],
  ["drums on one line", "drums: w", { standardNotationLineCount: 1 }, "0:percussion:1", ""],
  [
    "a hidden guitar",
    "guitar: w",
    { showStandardNotation: false, showTablature: false },
    "",
    "tablature-hidden",
  ],
  ["a hidden piano", "piano: w", { showStandardNotation: false }, "", "pitched-staff"],
  ["hidden drums", "drums: w", { showStandardNotation: false }, "", "percussion-hidden"],
  ["numbered notation", "piano: w", { showNumbered: true }, "0:standard:5", "numbered-notation"],
])("the staves of %s", (_, text, fields, staves, unsupported) => {
  expect(normalized(text, fields)).toEqual({ staves, unsupported });
});

test("the tracks asked for are shown in that order, or else all that are not hidden", () => {
  const trio = "piano: w\ndrums: w\npiano: w";
  expect(normalized(trio, {}, { visibleTracks: [5, 2, 0] }).staves).toBe("2:standard:5 0:standard:5");
  expect(normalized(trio, {}, { visibleTracks: [] }).staves).toBe("");
  expect(normalized(trio, { isVisibleOnMultiTrack: false }).staves).toBe("");
});
