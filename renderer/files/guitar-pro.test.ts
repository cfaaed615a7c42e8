/*
 * Opens Guitar Pro files through `interpretFileBytes` and exports songs with `gpExport` directly,
 * without the worker. One .gp fixture serves throughout; the .gpx variant is built from its score.
 */
import { readFileSync } from "node:fs";
import { readGpArchive } from "@quavrelle/gp";
import { song } from "@quavrelle/model/testing";
import { expect, test } from "vitest";
import { admitSong, interpretFileBytes } from "./documents.ts";
import { gpExport } from "./gp-export.ts";

const file = new Uint8Array(
  readFileSync(new URL("../../packages/gp/fixtures/hand-made.gp", import.meta.url)),
);

const SECTOR = 4096;

/** The same score as a .gpx file: a sector that names it and lists its sectors, then its text. */
async function gpxFile(): Promise<Uint8Array> {
  const { scoreGpif } = await readGpArchive(file);
  // Four bytes for the mark, one sector for the directory, then the text, whose last sector isn't
  // filled up.
  const gpx = new Uint8Array(4 + SECTOR + scoreGpif.length);
  // Offsets in the view start behind the mark, while those of `write` count from the start of the
  // file: 4 here is 8 there.
  const view = new DataView(gpx.buffer, 4);
  const write = (text: string, at: number) => gpx.set(new TextEncoder().encode(text), at);
  write("BCFS", 0);
  view.setInt32(0, 2, true);
  write("score.gpif", 8);
  view.setInt32(140, scoreGpif.length, true);
  // The directory is sector 0, so the text starts at sector 1. A text of 5000 bytes needs two
  // entries: 1 at offset 148 and 2 at 152.
  for (let sector = 0; sector * SECTOR < scoreGpif.length; sector += 1)
    view.setInt32(148 + 4 * sector, sector + 1, true);
  gpx.set(scoreGpif, 4 + SECTOR);
  return gpx;
}

test("a Guitar Pro file opens, and comes back to the byte when nothing was changed", async () => {
  const { filePath, gpSeed, importWarnings, song, view } = await interpretFileBytes("song.gp", file);
  expect({ filePath, view, importWarnings }).toEqual({ filePath: null, view: null, importWarnings: [] });
  expect(song).toMatchObject({ title: "Round trip", tempoBpm: 90, tracks: [{ name: "Guitar" }] });
  // Holds only with the seed, which supplies what the model doesn't carry.
  expect((await gpExport(song, gpSeed)).bytes).toEqual(file);
});

test("a .gpx file opens too, but can't be written over", async () => {
  expect(await interpretFileBytes("song.gpx", await gpxFile())).toMatchObject({
    song: { title: "Round trip" },
    gpSeed: null,
  });
});

test("a damaged file is refused in the user's words", async () => {
  await expect(interpretFileBytes("song.gp", Uint8Array.of(80, 75))).rejects.toThrow(
    "This file is damaged, or it is no Guitar Pro file.",
  );
});

test("a song of another program with errors that would keep it from being saved is refused", () => {
  // `admitSong` throws at once instead of rejecting, hence the function around it.
  expect(() => admitSong({ ...song("w"), tempoBpm: 0 })).toThrow("[invalid-tempo]");
});

test("what a file can't hold is counted once", async () => {
  // The array must match in length too, so a second warning would fail the test.
  expect((await gpExport({ ...song("w"), tempoBpm: 0 }, null)).loss).toMatchObject([
    { code: "export-metadata-changed", count: 1 },
  ]);
});
