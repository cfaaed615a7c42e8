/*
 * Checks how stored stylesheet entries and score texts become song settings. The table tests call
 * `readStylesheetSettings` with small maps: one covers values that are taken over, the other
 * values of a wrong type or range, which must leave the default and warn. The last test goes
 * through `importScore` to see which author text wins.
 */
import { WarningCollector } from "@quavrelle/model";
import { expect, test } from "vitest";
import type { StylesheetValue } from "../archive/stylesheet.ts";
import { importScore } from "../testing/score.ts";
import { readStylesheetSettings } from "./settings.ts";

// Each row gives the stored entries and the complete result, so a default that leaked into the
// output would fail it.
test.each<[string, Readonly<Record<string, StylesheetValue>>, object]>([
  ["nothing at its defaults", { "Global/DrawChords": true, "System/barIndexDrawType": 0 }, {}],
  [
    "switches and choices",
    { "Global/DrawChords": false, "StandardNotation/hideDynamics": true, "System/barIndexDrawType": 1 },
    { chordDiagramsOnTop: false, hideDynamics: true, barNumberDisplay: "firstOfSystem" },
  ],
  [
    "where names of tracks stand",
    {
      "System/showTrackNameSingle": false,
      "System/trackNameModeSingle": 2,
      "System/trackNameModeMulti": 2,
      "System/shortTrackNameOnFirstSystem": false,
      "System/horizontalTrackNameOnFirstSystem": true,
    },
    {
      singleTrackTrackNamePolicy: "hidden",
      multiTrackTrackNamePolicy: "allSystems",
      firstSystemTrackNameMode: "fullName",
      firstSystemTrackNameOrientation: "horizontal",
    },
  ],
  [
    "page texts, an empty one only to hide it",
    {
      "Header/Title": "",
      "Header/drawTitle": false,
      "Header/Artist": "",
      "Footer/PageNumber": "%page%",
      "Footer/PageNumberAlignment": 1,
    },
    {
      pageTexts: [
        { slot: "header", element: "title", template: "", hidden: true },
        { slot: "footer", element: "pageNumber", template: "%page%", align: "center" },
      ],
    },
  ],
])("reads %s", (_, sheet, expected) => {
  const warnings = new WarningCollector();
  expect(readStylesheetSettings(new Map(Object.entries(sheet)), warnings)).toEqual(expected);
  // Keys that a row leaves out must stay silent; only a stored value that can't be used may warn.
  expect(warnings.isEmpty).toBe(true);
});

// The last column is what the warning says it expected: a range for a number past the options, as
// 3 is for 0-2, otherwise a type.
test.each<[string, StylesheetValue, string]>([
  ["System/barIndexDrawType", 3, "0-2"],
  ["Global/DrawChords", 1, "boolean"],
  ["Header/Title", true, "string"],
])("keeps the default where %s is %s", (key, value, expected) => {
  const warnings = new WarningCollector();
  expect(readStylesheetSettings(new Map([[key, value]]), warnings)).toEqual({});
  // Matching an array also compares its length, so exactly one warning may appear.
  expect(warnings.toWarnings()).toMatchObject([
    { code: "stylesheet-value-unexpected", params: { key, expected } },
  ]);
});

test("who wrote words and music together wrote what nobody else is named for", () => {
  const score =
    "<Title><![CDATA[ T ]]></Title><WordsAndMusic>A</WordsAndMusic><Words>B</Words><Tabber></Tabber>";
  // Bars and tracks are split off so that the remaining fields can be compared as a whole, which
  // also proves that the empty `Tabber` adds none.
  const { masterBars: _, tracks: __, ...song } = importScore({ score }).song;
  expect(song).toEqual({ title: " T ", tempoBpm: 120, words: "B", music: "A" });
});
