import { type SongModel, serializeSong } from "@quavrelle/model";
import { song } from "@quavrelle/model/testing";
import { expect, test } from "vitest";
import { installFakeBridge } from "../editing/testing/fake-bridge.ts";
import { interpretFileBytes, openDocumentFromPath, saveDocument, suggestFileName } from "./documents.ts";

test("a saved document opens as it was; a cancelled dialog writes nothing", async () => {
  installFakeBridge();
  const original = song("q q h | w");
  expect(await saveDocument(original, null, { scoreViewMode: "single" })).toBeNull();
  await saveDocument(original, "/Two.QUAVRELLE", { scoreViewMode: "single" });
  expect(await openDocumentFromPath("/Two.QUAVRELLE")).toEqual({
    song: original,
    filePath: "/Two.QUAVRELLE",
    sourcePath: "/Two.QUAVRELLE",
    importWarnings: [],
    gpSeed: null,
    view: { scoreViewMode: "single" },
  });
});

test("a native file that needed repairs says so", async () => {
  const broken: SongModel = { ...song("w | w"), systemBreaks: [7] };
  const text = serializeSong(broken, { savedAt: new Date(), appVersion: "1" });
  const { importWarnings } = await interpretFileBytes("a.quavrelle", new TextEncoder().encode(text));
  expect(importWarnings).toEqual([
    { category: "structure", code: "repaired-system-breaks", count: 1, sampleLocations: [] },
  ]);
});

test.each([
  ["Song.GP5", "{}", /Guitar Pro/],
  ["a.quavrelle", '{"format":"quavrelle","formatVersion":3}', /newer|update/i],
])("%s is refused with a message for the user", async (path, text, message) => {
  await expect(interpretFileBytes(path, new TextEncoder().encode(text))).rejects.toThrow(message);
});

test.each([
  ["  My/Song?  ", "My_Song_.quavrelle"],
  ["  ", "Untitled Song.quavrelle"],
])("the suggested name of %j", (title, name) => expect(suggestFileName(title)).toBe(name));
