/*
 * Runs opening, saving and Guitar Pro export against a fake bridge, whose writes a test can hold
 * back. The score store is shared by the tests, so each starts from a freshly placed dirty song
 * with a path. The save tests hold a write, change the store meanwhile, release it, and compare
 * what reached the bridge with what the store says. The Guitar Pro tests each connect a stub
 * first, in place of the real reader and writer.
 */
import { createPresetSong, type SongModel, serializeSong } from "@quavrelle/model";
import { song } from "@quavrelle/model/testing";
import { beforeEach, expect, test, vi } from "vitest";
import { scoreStore } from "../score-store.ts";
import { retitle } from "../testing/edited.ts";
import { type FakeBridge, installFakeBridge } from "../testing/fake-bridge.ts";
import { encodeGpExport } from "./export-gp.ts";
import type { GpArchive, GuitarPro } from "./guitar-pro.ts";
import {
  connectGuitarPro,
  openDocumentFromPath,
  previewGpExportWarnings,
  saveBeforeClosing,
  saveOpenDocument,
} from "./index.ts";
import { suggestFileName } from "./names.ts";
import { interpretFileBytes } from "./open.ts";
import { saveDocument } from "./save.ts";

const titleIn = (text: string | undefined) => text && JSON.parse(text).model.title;

/**
 * A timer fires after the promise callbacks already queued, so a save just begun has reached the
 * held write by then.
 */
const writeStarted = () => new Promise((resolve) => setTimeout(resolve));

let bridge: FakeBridge;
beforeEach(() => {
  bridge = installFakeBridge();
  // With a path set, saving writes straight there and asks for no file.
  scoreStore.replaceDocument(createPresetSong("standard", { title: "one", trackName: "G" }), {
    filePath: "/one.quavrelle",
    dirty: true,
  });
});

test("a save that ends after New leaves the new document without a path", async () => {
  const disk = bridge.hold();
  const save = saveOpenDocument();
  await writeStarted();
  scoreStore.replaceDocument(song("w"), { dirty: true });
  disk.release();
  expect(await save).toMatchObject({ path: "/one.quavrelle" });
  // The late end of the old save must neither give its path to the new document nor clear its
  // unsaved mark.
  expect(scoreStore.getState()).toMatchObject({ filePath: null, dirty: true });
});

test("a save during a save follows it and writes what is newest", async () => {
  const slowWrite = bridge.hold();
  const first = saveOpenDocument();
  await writeStarted();
  // A new hold, released at once, lets later writes through while the first one still waits.
  bridge.hold().release();
  scoreStore.apply(retitle("two"));
  const second = saveOpenDocument();
  await writeStarted();
  slowWrite.release();
  await Promise.all([first, second]);
  // If the two writes could overlap, the slow one might land last and bring back the title "one".
  expect(titleIn(bridge.files.get("/one.quavrelle"))).toBe("two");
  expect(scoreStore.getState().dirty).toBe(false);
});

test("while a disk hangs, the song can be saved elsewhere, and stays there", async () => {
  const deadDisk = bridge.hold();
  const hanging = saveOpenDocument();
  await writeStarted();
  bridge.hold().release();
  bridge.chosenPath = "/elsewhere.quavrelle";
  // Must finish although the write to the first path still hangs, so it can't wait for that one.
  await saveOpenDocument({ saveAs: true });
  scoreStore.apply(retitle("two"));
  await saveOpenDocument();
  expect(titleIn(bridge.files.get("/elsewhere.quavrelle"))).toBe("two");
  // The old write ends only now and must not move the store back to /one.quavrelle.
  deadDisk.release();
  await hanging;
  expect(scoreStore.getState()).toMatchObject({ filePath: "/elsewhere.quavrelle", dirty: false });
});

test("closing saves again what was edited during the write", async () => {
  const disk = bridge.hold();
  // `saveOpenDocument` gives null when nothing was saved, which becomes false here.
  const closing = saveBeforeClosing(async () => (await saveOpenDocument()) !== null);
  await writeStarted();
  scoreStore.apply(retitle("late"));
  // The held write still carries "one"; the edit since then needs a second save before closing may
  // go on.
  disk.release();
  expect(await closing).toBe(true);
  expect(titleIn(bridge.files.get("/one.quavrelle"))).toBe("late");
});

test("a failed save stops neither the next one nor loses the unsaved mark", async () => {
  const { model } = scoreStore.getState();
  // Repairing doesn't mend a negative tempo, so the save throws before any bytes reach the bridge.
  scoreStore.replaceDocument({ ...model, tempoBpm: -1 }, { filePath: "/one.quavrelle", dirty: true });
  await expect(saveOpenDocument()).rejects.toMatchObject({
    code: "unsavable-document",
    message: expect.stringContaining("impossible to open: [invalid-tempo]"),
  });
  expect(scoreStore.getState().dirty).toBe(true);
  expect(bridge.files.size).toBe(0);
  // Puts the valid song back as an ordinary edit, which keeps the path for the next save.
  scoreStore.apply(({ selection }) => ({ model, selection, label: "command.tempoChange" }));
  expect(await saveOpenDocument()).toMatchObject({ path: "/one.quavrelle" });
});

test("a file that the user keeps as another program left it counts as not saved", async () => {
  // False is the bridge's answer when the user keeps the other program's version; `saveDocument`
  // turns it into null.
  vi.spyOn(globalThis.quavrelle!.file, "write").mockResolvedValueOnce(false);
  expect(await saveOpenDocument()).toBeNull();
  expect(scoreStore.getState().dirty).toBe(true);
});

test("a saved document opens as it was; a cancelled dialog writes nothing", async () => {
  const original = song("q q h | w");
  // Without a path the dialog is asked, and with no chosen path it counts as cancelled.
  expect(await saveDocument(original, null, { scoreViewMode: "single" })).toBeNull();
  // The ending is matched regardless of case, and the path keeps its spelling.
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
  // The song has bars 0 and 1, so a system break at 7 fits neither.
  const broken: SongModel = { ...song("w | w"), systemBreaks: [7] };
  // Serialized directly, since `saveDocument` would repair the song before writing it.
  const text = serializeSong(broken, { savedAt: new Date(), appVersion: "1" });
  const { importWarnings } = await interpretFileBytes("a.quavrelle", new TextEncoder().encode(text));
  expect(importWarnings).toEqual([
    { category: "structure", code: "repaired-system-breaks", count: 1, sampleLocations: [] },
  ]);
});

// The first is refused by its ending alone, before its content is looked at; the second by its
// format version.
test.each([
  ["Song.GP5", "{}", /Guitar Pro/],
  ["a.quavrelle", '{"format":"quavrelle","formatVersion":3}', /newer|update/i],
])("%s is refused with a message for the user", async (path, text, message) => {
  await expect(interpretFileBytes(path, new TextEncoder().encode(text))).rejects.toThrow(message);
});

// The title is trimmed before "/" and "?" each become "_"; a blank one takes the translated
// fallback.
test.each([
  ["  My/Song?  ", "My_Song_.quavrelle"],
  ["  ", "Untitled Song.quavrelle"],
])("the suggested name of %j", (title, name) => expect(suggestFileName(title)).toBe(name));

const imported = song("w");
const loss = { category: "exportLoss", code: "x", count: 2, sampleLocations: [] } as const;
const guitarPro: GuitarPro = {
  // The first byte picks the format, 1 for gp and others for gpx. `from` carries the bytes along,
  // so writing the archive can return the very same array.
  readGpArchive: async (bytes) => ({ format: bytes[0] === 1 ? "gp" : "gpx", from: bytes }) as GpArchive,
  archiveToModel: () => ({ song: imported, warnings: [loss] }),
  archiveFromModel: (_song, seed) => ({ archive: seed, loss: [loss] }),
  // Has no `from`, so it is written as the single byte 9, which tells it from a seeded export.
  archiveFromModelSeedless: async () => ({ archive: { format: "gp" }, loss: [] }),
  writeGpArchive: async (archive) => ("from" in archive ? (archive.from as Uint8Array) : Uint8Array.of(9)),
  diffExportLoss: () => [loss],
};

test("a song of another program with errors that would keep it from being saved is refused", async () => {
  connectGuitarPro(async () => ({
    ...guitarPro,
    // An error that repair leaves standing makes `admitSong` throw.
    archiveToModel: () => ({ song: { ...song("w"), tempoBpm: 0 }, warnings: [] }),
  }));
  await expect(interpretFileBytes("a.gp", Uint8Array.of(1))).rejects.toThrow("[invalid-tempo]");
});

test("Guitar Pro files are read, exported over their own bytes, and their losses counted by code", async () => {
  connectGuitarPro(async () => guitarPro);
  const seed = Uint8Array.of(1);
  // An import has no path to save to, and only the gp format keeps its bytes as a seed.
  expect(await interpretFileBytes("a.gp", seed)).toMatchObject({ filePath: null, gpSeed: seed, view: null });
  expect(await interpretFileBytes("a.gpx", Uint8Array.of(2))).toMatchObject({ gpSeed: null });
  expect(await encodeGpExport(imported, seed)).toBe(seed);
  expect(await encodeGpExport(imported, null)).toEqual(Uint8Array.of(9));
  // The export and the comparison after reading back each report code x with 2, merged into 4.
  expect(await previewGpExportWarnings(imported, seed)).toEqual([{ ...loss, count: 4 }]);
});

test("telling what a Guitar Pro file loses and writing it takes one export", async () => {
  const archiveFromModel = vi.fn(guitarPro.archiveFromModel);
  connectGuitarPro(async () => ({ ...guitarPro, archiveFromModel }));
  // New objects, so that no export remembered from an earlier test can match.
  const [song, seed] = [{ ...imported }, Uint8Array.of(1)];
  await previewGpExportWarnings(song, seed);
  await encodeGpExport(song, seed);
  expect(archiveFromModel).toHaveBeenCalledOnce();
  // An equal copy is still another object, and the remembered export is matched by identity, so
  // this exports again.
  await encodeGpExport({ ...song }, seed);
  expect(archiveFromModel).toHaveBeenCalledTimes(2);
});
