import { WarningCollector } from "@quavrelle/model";
import { describe, expect, test } from "vitest";
import { importScore, scoreXml, warningCounts } from "../testing/score.ts";
import { attributeValue } from "../xml/edit.ts";
import { parseGpif, serializeGpif } from "./document.ts";
import { resolveStructure } from "./structure.ts";

const parse = (xml: string) => parseGpif(new TextEncoder().encode(xml));

test.each([
  ["a byte order mark", "\uFEFF<GPIF/>", "the score begins with a byte order mark"],
  ["another root", "<gpif/>", "the root element is no GPIF: <gpif>"],
  ["broken XML", "<GPIF>", "the text ends before </GPIF>"],
])("refuses %s", (_, xml, message) => expect(() => parse(xml)).toThrow(message));

test("refuses what is no UTF-8", () => {
  expect(() => parseGpif(Uint8Array.of(0x3c, 0xff))).toThrow("the score is no UTF-8");
});

test("a score that nobody edited is given back as it was", () => {
  const xml = "<?xml version='1.0'?>\r\n<GPIF ><!-- kept --><Unknown a = 'b'/></GPIF>";
  const document = parse(xml);
  expect(new TextDecoder().decode(serializeGpif(document))).toBe(xml);
  expect(document.unknownRootElements).toHaveLength(1);
});

test("rows are found by number, the last one of each", () => {
  const rows = ["007", "7", "7a", " 7", ""].map((id) => `<Note id="${id}" />`).join("");
  const document = parse(`<GPIF><Notes>${rows}</Notes></GPIF>`);
  expect([...document.notes].map(([id, row]) => [id, attributeValue(row, "id")])).toEqual([[7, "7"]]);
  expect(document.unindexedTableRows).toHaveLength(3);
});

describe("references that lead nowhere", () => {
  test("leave out what they name, and say so", () => {
    const result = importScore({
      masterTrack: "",
      voices: ["<Beats>0 8 -1</Beats>"],
      bars: ["<Voices>0 9 -1</Voices>"],
      beats: ['<Notes>0 7</Notes><Rhythm ref="3" />', "<Rhythm />"],
      masterBars: ["<Bars>0</Bars>", "<Bars>5</Bars>"],
    });
    expect(warningCounts(result)).toEqual({
      "beat-ref-unresolved": 1,
      "rhythm-ref-unresolved": 1,
      "note-ref-unresolved": 1,
      "voice-ref-unresolved": 1,
      "bar-ref-unresolved": 1,
    });
    expect(result.song.tracks[0]!.bars).toMatchObject([
      { voices: [{ beats: [{ duration: "quarter" }] }] },
      { voices: [{ beats: [] }] },
    ]);
  });

  test("in the list of tracks move the later ones up", () => {
    const xml = scoreXml({}).replace("<Tracks>0</Tracks>", "<Tracks>4 0x</Tracks>");
    const structure = resolveStructure(parse(xml), new WarningCollector());
    expect(structure.tracks.map(({ id }) => id)).toEqual([0]);
  });
});

test.each<[string, string, readonly number[]]>([
  ["each staff gets a bar", "0 1 2", [0, 1, 2]],
  ["-1 stands for both staves of a track", "-1 2", [2]],
  ["what is left over is ignored", "0 1 2 3", [0, 1, 2]],
])("a master bar's list: %s", (_, list, expected) => {
  const xml = scoreXml({
    tracks: ['<Instrument ref="piano-gs" />', ""],
    bars: ["", "", "", ""].map(() => "<Voices>0</Voices>"),
    masterBars: [`<Bars>${list}</Bars>`],
  });
  const { tracks } = resolveStructure(parse(xml), new WarningCollector());
  const bars = tracks.flatMap(({ staves }) => staves.flatMap((staff) => staff.bars));
  expect(bars).toHaveLength(3);
  const ids = bars
    .filter(({ synthesized }) => !synthesized)
    .map(({ element }) => attributeValue(element!, "id"));
  expect(ids.map(Number)).toEqual(expected);
});

describe("a few kilobytes can't spell billions of notes", () => {
  const many = (text: string, count: number): string => Array(count).fill(text).join(" ");

  test.each<[string, Parameters<typeof scoreXml>[0]]>([
    [
      "bars of the same beats",
      { voices: [`<Beats>${many("0", 1000)}</Beats>`], masterBars: Array(5000).fill("<Bars>0</Bars>") },
    ],
    ["beats without end", { voices: [`<Beats>${many("0", 100_000)}</Beats>`] }],
    [
      "staves of one long track",
      { tracks: [`<Staves>${"<Staff/>".repeat(200)}</Staves><Name>${"x".repeat(3_000_000)}</Name>`] },
    ],
    [
      "a long text everywhere",
      {
        beats: [`<Notes>0</Notes><FreeText>${"x".repeat(100_000)}</FreeText>`],
        voices: [`<Beats>${many("0", 1000)}</Beats>`],
        masterBars: Array(1000).fill("<Bars>0</Bars>"),
      },
    ],
  ])("%s", { tags: ["long"] }, (_, rows) => {
    expect(() => importScore(rows)).toThrow(/more (than 2000 beats|notes than)/);
  });

  test("a text that is too long", () => {
    expect(() => parseGpif(new Uint8Array(2 ** 26 + 1))).toThrow("larger than 67108864 bytes");
  });

  test.each<[string, Parameters<typeof scoreXml>[0], string]>([
    ["tracks", { tracks: Array(201).fill("") }, "more than 200 staves"],
    [
      "staves of one track",
      { tracks: [`<Staves>${"<Staff/>".repeat(201)}</Staves>`] },
      "more than 200 staves",
    ],
    ["bars", { masterBars: Array(60_000).fill("") }, "more than 50000 bars"],
    [
      "bars on many staves",
      { tracks: [`<Staves>${"<Staff/>".repeat(200)}</Staves>`], masterBars: Array(1001).fill("") },
      "more than 200000 bars on all staves",
    ],
    [
      "tempos",
      {
        masterTrack: `<Automations>${"<Automation><Type>Tempo</Type><Bar>0</Bar><Value>90 2</Value></Automation>".repeat(2000)}</Automations>`,
      },
      "more than 1000 automations",
    ],
  ])("%s without end", (_, rows, message) => {
    expect(() => importScore(rows)).toThrow(message);
  });
});
