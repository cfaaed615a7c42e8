/*
 * Holds the zip reader and writer against each other: a fixture must survive the round trip
 * unchanged, and replacing data must leave the other entries alone. For the failures, `damaged`
 * has `writeZip` make an archive of one entry and then overwrites a few bytes, so a case differs
 * from a readable archive in one place. The last group checks the limits on unpacking, with eight
 * megabytes of zeros that deflate to very little.
 */
import { readFileSync } from "node:fs";
import { describe, expect, test } from "vitest";
import { readZip, readZipArchive } from "./read.ts";
import type { ZipArchive } from "./records.ts";
import { replaceZipEntryData, writeZip } from "./write.ts";

const handMade = new Uint8Array(readFileSync(new URL("../../fixtures/hand-made.gp", import.meta.url)));

/**
 * Gives a new archive and leaves the one passed in as it was. A name that no entry has changes
 * nothing.
 */
const replaced = (archive: ZipArchive, name: string, data: Uint8Array): ZipArchive => ({
  ...archive,
  entries: archive.entries.map((entry) => (entry.name === name ? replaceZipEntryData(entry, data) : entry)),
});

test("an archive is given back as it was read, to the byte", async () => {
  expect(await writeZip(await readZipArchive(handMade))).toEqual(handMade);
});

test("replacing one entry leaves all others as they were", async () => {
  const before = await readZipArchive(handMade);
  const score = new TextEncoder().encode("<GPIF/>".repeat(100));
  const after = await readZipArchive(
    await writeZip(replaced(replaced(before, "Content/score.gpif", score), "VERSION", new Uint8Array())),
  );
  expect(after.comment).toEqual(before.comment);
  expect(after.entries.map(({ name }) => name)).toEqual(before.entries.map(({ name }) => name));
  for (const [index, entry] of after.entries.entries()) {
    // Going by index is enough for the others, since the names were found equal above, order
    // included.
    if (entry.name === "Content/score.gpif") expect(entry.data).toEqual(score);
    else if (entry.name === "VERSION") expect(entry.data).toEqual(new Uint8Array());
    else expect(entry).toEqual(before.entries[index]);
  }
});

const NO_ENTRIES = { entries: [], diskNumber: 0, centralDirectoryDisk: 0, comment: new Uint8Array() };

/** An archive of one entry, with a few bytes of its central directory record changed. */
async function damaged(data: Uint8Array, at: number, ...bytes: readonly number[]): Promise<Uint8Array> {
  const entry = { name: "song", isDirectory: false, data, preserved: null };
  const archive = await writeZip({ ...NO_ENTRIES, entries: [entry] });
  // The end record takes 22 bytes when the archive has no comment, and the directory header 46
  // plus the name, so `at` counts from the start of that header. A second entry or an archive
  // comment would shift it.
  archive.set(bytes, archive.length - 22 - 46 - "song".length + at);
  return archive;
}

describe("what can't be read", () => {
  const text = new TextEncoder().encode("abc");

  // A row gives the offset in the directory header, the bytes put there and the error. Numbers are
  // little-endian: [0, 1] at 20 makes the packed size 256, more than the whole archive has.
  test.each([
    ["another signature", 0, [0], "entry 0 is missing from the directory"],
    ["a password", 8, [1], "song is encrypted"],
    ["another compression", 10, [9], "song is compressed by the unknown method 9"],
    ["another checksum", 16, [0, 0, 0, 0], "song has the checksum 352441c2 in place of 0"],
    ["more data than there is", 20, [0, 1], "the data of song ends past the archive"],
    ["a size beyond 4 GB", 24, [255, 255, 255, 255], "song has a ZIP64 size"],
    ["another size", 24, [4], "song has 3 bytes in place of 4"],
    ["a comment past the end", 32, [255], "entry 0 of the directory ends past the archive"],
    ["a header elsewhere", 42, [1], "the header of song is missing"],
  ])("%s", async (_, at, bytes, message) => {
    await expect(readZipArchive(await damaged(text, at, ...bytes))).rejects.toThrow(message);
  });

  test("something that is no archive", async () => {
    await expect(readZipArchive(text)).rejects.toThrow("this is no zip archive");
  });

  test("more entries than any score has", async () => {
    // 0x50 is what the signature starts with anyway, so the archive is still intact here.
    const archive = await damaged(text, 0, 0x50);
    // The count of entries stands 10 bytes into the end record, 12 before its end; 0x60, 0xea
    // reads as 0xea60, which is 60000.
    archive.set([0x60, 0xea], archive.length - 12);
    await expect(readZipArchive(archive)).rejects.toThrow("the archive has 60000 entries");
  });

  test("data that no longer inflates", async () => {
    const archive = await damaged(text, 0, 0x50);
    // The packed data follows the 30 bytes of the local header and the name. The low bits of 0xff
    // announce a block type that deflate does not define.
    archive[30 + "song".length] = 0xff;
    await expect(readZipArchive(archive)).rejects.toThrow("song can't be unpacked: ");
  });
});

describe("small files that ask for much memory", () => {
  const zeros = new Uint8Array(8 * 1024 * 1024);

  test("an entry stops inflating soon after its declared size", async () => {
    // The declared size becomes 10, and the error tells how many bytes had been unpacked when
    // reading gave up.
    const size = await readZipArchive(await damaged(zeros, 24, 10, 0, 0, 0)).catch((error: Error) =>
      Number(/has (\d+)/.exec(error.message)?.[1]),
    );
    expect(size).toBeGreaterThan(10);
    expect(size).toBeLessThan(1024 * 1024);
  });

  test("entries that share their data are counted each", async () => {
    const [entry] = await readZip(await damaged(zeros, 0, 0x50));
    // Forty times 8 MiB would be 320 MiB, although the entry alone can be read.
    const bomb = await writeZip({ ...NO_ENTRIES, entries: new Array(40).fill(entry) });
    await expect(readZip(bomb)).rejects.toThrow(/^the archive holds more than \d+ bytes/);
  });
});
