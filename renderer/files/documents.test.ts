/*
 * Checks the way of a song into a file and back, the messages for files that are repaired or
 * refused, and the file names made from titles. One long test feeds odd values into each kind of
 * field and tries to engrave and export what is admitted unchanged. Only the first test needs the
 * fake bridge; the others hand over bytes or values directly.
 */
import { defaultEngraveOptions, engrave } from "@quavrelle/engrave";
import { repairAndValidate, type SongModel, serializeSong } from "@quavrelle/model";
import { richSong, song, withFields } from "@quavrelle/model/testing";
import { encodeMidiExport } from "@quavrelle/sequence/midi";
import { expect, test } from "vitest";
import { installFakeBridge } from "../editing/testing/fake-bridge.ts";
import { detailOf } from "../state/index.ts";
import { interpretFileBytes, openDocumentFromPath, saveDocument, suggestFileName } from "./documents.ts";

test("a saved document opens as it was; a cancelled dialog writes nothing", async () => {
  installFakeBridge();
  const original = song("q q h | w");
  // Without a path the dialog is asked, and here it gives none, which counts as cancelled.
  expect(await saveDocument(original, null, { scoreViewMode: "single" })).toBeNull();
  // The ending is matched regardless of case, and the path comes back as it was given.
  await saveDocument(original, "/Two.QUAVRELLE", { scoreViewMode: "single" });
  expect(await openDocumentFromPath("/Two.QUAVRELLE")).toEqual({
    song: original,
    filePath: "/Two.QUAVRELLE",
    savedAt: expect.any(Number),
    sourcePath: "/Two.QUAVRELLE",
    importWarnings: [],
    gpSeed: null,
    view: { scoreViewMode: "single" },
  });
});

test("a native file that needed repairs says so", async () => {
  // Two bars have no place for a break at 7. The text is made with `serializeSong` directly,
  // because `saveDocument` would repair the song before writing it.
  const broken: SongModel = { ...song("w | w"), systemBreaks: [7] };
  const text = serializeSong(broken, { savedAt: new Date(), appVersion: "1" });
  const { importWarnings } = await interpretFileBytes("a.quavrelle", new TextEncoder().encode(text));
  expect(importWarnings).toEqual([
    { category: "structure", code: "repaired-system-breaks", count: 1, sampleLocations: [] },
  ]);
});

/** The first place of each field that a record of the song has. */
function fieldsOf(song: SongModel): readonly string[] {
  const places = new Map<string, string>();
  const visit = (value: unknown, place: string) => {
    // Indexes are dropped for comparison: `tracks[0].volume` and `tracks[1].volume` both become
    // `tracks[].volume`, and only the first place is kept.
    const name = place.replace(/\[\d+\]/g, "[]");
    if (!places.has(name)) places.set(name, place);
    if (typeof value !== "object" || value === null) return;
    // Goes on below names already known, since a later item may have fields that the first lacks.
    for (const [key, child] of Object.entries(value))
      visit(child, Array.isArray(value) ? `${place}[${key}]` : place === "" ? key : `${place}.${key}`);
  };
  visit(song, "");
  // The first entry is the song itself, at the empty place.
  return [...places.values()].slice(1);
}

/**
 * 1e308 is still finite, but doubling it gives Infinity, so it finds sums that overflow.
 */
const ODD_VALUES = [null, -1, 0.5, 1e308, "?", true, [], {}, [null], ["?"]];

test("whatever a file holds in any field, the song can be drawn and played or is refused", {
  tags: ["long"],
}, () => {
  for (const field of fieldsOf(richSong)) {
    for (const value of ODD_VALUES) {
      const { song: admitted, repairs, errors } = repairAndValidate(withFields(richSong, { [field]: value }));
      if (errors.length > 0) continue;
      if (repairs.length > 0) {
        // One repair must be enough: a second pass over the result finds nothing left to do.
        // Repaired songs end here and aren't drawn.
        expect(repairAndValidate(structuredClone(admitted)).repairs, `${field}: ${value}`).toEqual([]);
        continue;
      }
      const use = () => {
        engrave(admitted, defaultEngraveOptions({ width: 800 }));
        encodeMidiExport(admitted);
      };
      expect(use, `${field}: ${JSON.stringify(value)}`).not.toThrow();
    }
  }
});

const fileOf = (model: object) => JSON.stringify({ format: "quavrelle", formatVersion: 2, model });

test.each([
  ["Song.GP5", "{}", /Guitar Pro/],
  ["a.gp", "PK", "This file is damaged, or it is no Guitar Pro file."],
  ["a.quavrelle", fileOf(song("w")).slice(0, 90), "This file is damaged, or it is no Quavrelle song."],
  [
    "a.quavrelle",
    fileOf({ ...song("w"), tracks: [] }),
    "This song has an error and cannot be opened. The song has no tracks.",
  ],
  ["a.quavrelle", '{"format":"quavrelle","formatVersion":3}', /newer version/],
])("%s is refused with a message for the user", async (path, text, message) => {
  // If the file were accepted, `failure` would be a document instead of a text, and the match
  // would fail.
  const failure = await interpretFileBytes(path, new TextEncoder().encode(text)).catch(detailOf);
  expect(failure).toMatch(message);
});

// The limit is 235 bytes before the extension. "春の海" takes 9, so 26 of them make 234 and no
// further letter fits. The emoji takes 15 and is never split: with the x, 15 of them make 226, and
// a sixteenth would make 241.
test.each([
  ["  My/Song?  ", "My_Song_.quavrelle"],
  ["  ", "Untitled Song.quavrelle"],
  ["...And Justice for All", "And Justice for All.quavrelle"],
  ["春の海".repeat(38), `${"春の海".repeat(26)}.quavrelle`],
  [`x${"👩🏽‍🎤".repeat(20)}`, `x${"👩🏽‍🎤".repeat(15)}.quavrelle`],
])("the suggested name of %j", (title, name) => expect(suggestFileName(title)).toBe(name));
