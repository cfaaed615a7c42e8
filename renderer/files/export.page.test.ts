/*
 * Runs the .gp export as the page does, with a stubbed bridge for dialogs and files. The tests put
 * a song into the score store, start `exportGp` and look at what reaches the bridge, or call the
 * encoding functions directly. They rely on songs that export without loss: otherwise `exportGp`
 * would open a question and never ask for a place.
 */
import { readGpArchive } from "@quavrelle/gp";
import type { SongModel } from "@quavrelle/model";
import { song } from "@quavrelle/model/testing";
import { expect, test, vi } from "vitest";
import { scoreStore } from "../editing/index.ts";
import { isDialogOpen } from "../state/index.ts";
import { interpretFileBytes } from "./documents.ts";
import { encodeGpExport, exportGp, previewGpExportWarnings } from "./export.ts";
import { gpExport } from "./gp-export.ts";

const fixture = new URL("../../packages/gp/fixtures/hand-made.gp", import.meta.url);
const file = new Uint8Array(await (await fetch(fixture)).arrayBuffer());

test.each([
  ["the same song", (opened: SongModel) => ({ ...opened, title: "Other" }), true],
  ["another song", () => song("q@1:1 q@1:2 h@1:3"), false],
])("exported over a file that has %s", async (_, change, keeps) => {
  // Only the song goes on to the store. The old file comes back through `file.read`, where
  // `gpVersionAt` decides whether it may serve as the seed.
  const { song: opened } = await interpretFileBytes("song.gp", file);
  let written = new Uint8Array();
  const saveFile = vi.fn(async () => ({ path: "/song.gp" }));
  const write = async ({ bytes }: { bytes: Uint8Array }) => {
    written = new Uint8Array(bytes);
    return true;
  };
  vi.stubGlobal("quavrelle", { dialog: { saveFile }, file: { read: async () => ({ bytes: file }), write } });
  vi.spyOn(console, "info").mockReturnValue();
  scoreStore.replaceDocument(change(opened));
  await exportGp();
  const { entries } = await readGpArchive(file);
  const kept = (await readGpArchive(written)).entries.map(({ name }) => name);
  expect(saveFile).toHaveBeenCalledOnce();
  // The last entry of the old archive tells the two cases apart: it is expected to survive only
  // where the same song is written over.
  expect(kept.includes(entries.at(-1)!.name)).toBe(keeps);
});

test("the song that is exported is the one that was open when the user asked", async () => {
  const saveFile = vi.fn(async () => null);
  vi.stubGlobal("quavrelle", { dialog: { saveFile } });
  scoreStore.replaceDocument({ ...song("w"), title: "First" });
  // Not awaited, since the song has to be taken before the first wait inside `exportGp`. The
  // change of document below would otherwise give `Second.gp`.
  const exported = exportGp();
  scoreStore.replaceDocument({ ...song("w"), title: "Second" });
  await exported;
  expect(saveFile).toHaveBeenCalledWith(expect.objectContaining({ defaultName: "First.gp" }));
});

test("keys pressed while a .gp file is prepared reach nothing", async () => {
  let isKeptWhileChoosing = false;
  const saveFile = vi.fn(async () => {
    // What the export throws, it catches itself: so this is only noted here.
    await Promise.resolve();
    isKeptWhileChoosing = isDialogOpen();
    return null;
  });
  vi.stubGlobal("quavrelle", { dialog: { saveFile } });
  scoreStore.replaceDocument(song("w"));
  const exported = exportGp();
  // Checked without a wait in between: keys must be held back from the moment the export starts,
  // not just once the place is asked for.
  expect(isDialogOpen()).toBe(true);
  await exported;
  expect(isKeptWhileChoosing).toBe(true);
  expect(isDialogOpen()).toBe(false);
});

test("telling what a Guitar Pro file loses and writing it takes one export", async () => {
  const exported = song("w\nbass: h h");
  await previewGpExportWarnings(exported, file);
  const bytes = await encodeGpExport(exported, file);
  expect(bytes).toEqual((await gpExport(exported, file)).bytes);
  // The very same array, not an equal one, shows that the remembered export was used. This has to
  // come before the next two calls, as only the latest export is remembered.
  expect(await encodeGpExport(exported, file)).toBe(bytes);
  // Songs are recognised by identity, so a copy with equal contents is exported anew.
  expect(await encodeGpExport({ ...exported }, file)).not.toBe(bytes);
  expect(await encodeGpExport(exported, null)).not.toEqual(bytes);
});

test("a .gp export that fails says why", async () => {
  // The seed isn't empty, so it is read as an archive and fails in the worker. The error has to
  // come back as an answer and be thrown again on the page.
  await expect(encodeGpExport(song("w"), Uint8Array.of(1, 2, 3))).rejects.toThrow(/zip/i);
});
