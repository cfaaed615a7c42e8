import { describe, expect, test } from "vitest";
import type { ZipArchive } from "../zip/records.ts";
import { writeZip } from "../zip/write.ts";
import { readGpArchive, replaceGpArchiveEntries, writeGpArchive } from "./archive.ts";

const text = (value: string): Uint8Array => new TextEncoder().encode(value);
const textOf = (bytes: Uint8Array | null): string | null => bytes && new TextDecoder().decode(bytes);

const SECTOR = 4096;

interface SectorFile {
  readonly name: string;
  readonly size: number;
  readonly sectors: readonly number[];
}

/** An uncompressed .gpx file: first one sector for each file, then those with content. */
function sectorImage(files: readonly SectorFile[], contents: readonly string[]): Uint8Array {
  const image = new Uint8Array(4 + SECTOR * files.length + contents.join("").length);
  const view = new DataView(image.buffer);
  image.set(text("BCFS"));
  files.forEach(({ name, sectors, size }, index) => {
    const start = 4 + index * SECTOR;
    view.setInt32(start, 2, true);
    image.set(text(name), start + 4);
    view.setInt32(start + 140, size, true);
    sectors.forEach((sector, at) => {
      view.setInt32(start + 148 + 4 * at, sector, true);
    });
  });
  image.set(text(contents.join("")), 4 + SECTOR * files.length);
  return image;
}

/** A compressed .gpx file from its bits; blanks are for the reader. */
function compressed(bits: string): Uint8Array {
  const bytes = bits.replaceAll(" ", "").match(/.{1,8}/g) ?? [];
  return Uint8Array.from([
    ...text("BCFZ0000"),
    ...bytes.map((byte) => Number.parseInt(byte.padEnd(8, "0"), 2)),
  ]);
}

const bitsOf = (value: number, count: number): string => value.toString(2).padStart(count, "0");
const reversed = (value: number, count: number): string => [...bitsOf(value, count)].reverse().join("");
/** Up to three bytes as they are. */
const literal = (...bytes: readonly number[]): string =>
  `0${reversed(bytes.length, 2)}${bytes.map((byte) => bitsOf(byte, 8)).join("")}`;
const back = (distance: number, length: number): string =>
  `1${bitsOf(15, 4)}${reversed(distance, 15)}${reversed(length, 15)}`;

function literals(bytes: Uint8Array): string {
  let bits = "";
  for (let at = 0; at < bytes.length; at += 3) bits += literal(...bytes.subarray(at, at + 3));
  return bits;
}

describe("a .gpx file", () => {
  const song = sectorImage([{ name: "score.gpif", size: 6, sectors: [1] }], ["<GPIF>"]);

  test("gives its score, compressed or not", async () => {
    for (const file of [song, compressed(literals(song))]) {
      const archive = await readGpArchive(file);
      expect(archive).toMatchObject({ format: "gpx", container: null, entries: [] });
      expect(textOf(archive.scoreGpif)).toBe("<GPIF>");
      await expect(writeGpArchive(archive)).rejects.toThrow(".gpx files can't be written");
    }
  });

  test("repeats what a copy runs into", async () => {
    const start = sectorImage([{ name: "score.gpif", size: 9, sectors: [1] }], ["ab"]);
    const archive = await readGpArchive(compressed(literals(start) + back(2, 7)));
    expect(textOf(archive.scoreGpif)).toBe("ababababa");
  });

  test.each([
    [
      "a copy from before the start",
      compressed(literal(65) + back(2, 1)),
      "a repetition begins before the start: 2 bytes back at 1",
    ],
    [
      "something else inside",
      compressed(literal(65, 66, 67)),
      "the compressed content is no .gpx file system",
    ],
    [
      "a size below nothing",
      sectorImage([{ name: "a", size: -1, sectors: [] }], []),
      "the size is below 0: a",
    ],
    [
      "a sector that isn't there",
      sectorImage([{ name: "a", size: 1, sectors: [5] }], []),
      "a names sector 5, which is not there",
    ],
    [
      "more than its sectors hold",
      sectorImage([{ name: "a", size: 5000, sectors: [1] }], ["x"]),
      "a has 5000 bytes in 1 sectors",
    ],
    ["no score", sectorImage([{ name: "a", size: 0, sectors: [] }], []), "the file has no score.gpif"],
  ])("is refused for %s", async (_, file, message) => {
    await expect(readGpArchive(file)).rejects.toThrow(message);
  });

  test("can't unfold to gigabytes", { tags: ["long"] }, async () => {
    const big = { name: "a", size: 987 * SECTOR, sectors: Array(987).fill(0) };
    const files = Array.from({ length: 100 }, () => ({ ...big, sectors: big.sectors.map(() => 100) }));
    await expect(readGpArchive(sectorImage(files, ["x"]))).rejects.toThrow(
      "larger than 268435456 bytes together",
    );

    const copies = literal(65) + back(1, 32767).repeat(9000);
    await expect(readGpArchive(compressed(copies))).rejects.toThrow("unfolds to more than 268435456 bytes");
  });
});

describe("a .gp file", () => {
  const container: ZipArchive = {
    entries: [
      ["VERSION", "7.0"],
      ["Content/score.gpif", "<GPIF/>"],
      ["Content/Other", "kept"],
    ].map(([name = "", content = ""]) => ({
      name,
      isDirectory: false,
      data: text(content),
      preserved: null,
    })),
    diskNumber: 0,
    centralDirectoryDisk: 0,
    comment: new Uint8Array(),
  };

  test("with too long a score is refused before anything is unpacked", async () => {
    const score = { ...container.entries[1]!, data: new Uint8Array(2 ** 26 + 1) };
    const bomb = await writeZip({ ...container, entries: [score] });
    await expect(readGpArchive(bomb)).rejects.toThrow("Content/score.gpif is larger than 67108864 bytes");
  });

  test("gets new content in its entries, and keeps the others", async () => {
    const archive = await readGpArchive(await writeZip(container));
    expect(archive).toMatchObject({ format: "gp", version: "7.0", partConfiguration: null });
    const edited = replaceGpArchiveEntries(
      archive,
      new Map([["Content/score.gpif", text("<GPIF>2</GPIF>")]]),
    );
    const reread = await readGpArchive(await writeGpArchive(edited));
    expect(textOf(reread.scoreGpif)).toBe("<GPIF>2</GPIF>");
    expect(reread.entries[2]).toEqual(archive.entries[2]);
  });

  test("gets no new entries", async () => {
    const archive = await readGpArchive(await writeZip(container));
    const replacements = new Map([
      ["a", text("")],
      ["VERSION", text("8")],
      ["b", text("")],
    ]);
    expect(() => replaceGpArchiveEntries(archive, replacements)).toThrow(
      "the archive has no entries of these names: a, b",
    );
  });

  test("needs a score", async () => {
    const empty = await writeZip({ ...container, entries: [] });
    await expect(readGpArchive(empty)).rejects.toThrow("the archive has no Content/score.gpif");
  });
});
