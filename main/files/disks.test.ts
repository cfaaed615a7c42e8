/** @module-tag unix */
import * as fs from "node:fs/promises";
import { dirname, join } from "node:path";
import { afterAll, afterEach, beforeEach, expect, test, vi } from "vitest";
import { temporaryFolder } from "../test/fake-shell.ts";

vi.mock("node:fs/promises", { spy: true });
// Test files share their modules: another one may have loaded these with the file system as it is.
vi.resetModules();
const { atomicWriteFile, configureStagingDir, stagingDirFor } = await import("./atomic-write.ts");
const { createSeenDocuments } = await import("./documents.ts");
const { sweepUserDataTempFiles } = await import("./sweep.ts");
const { keepExistingFiles } = await import("../stores/recent.ts");
afterAll(() => vi.resetModules());

const actual = await vi.importActual<typeof fs>("node:fs/promises");
const refusal = (code: string) => Object.assign(new Error(code), { code });

let staging: string;
let documents: string;
let song: string;

beforeEach(async () => {
  staging = stagingDirFor(temporaryFolder());
  documents = temporaryFolder();
  song = join(documents, "song.quavrelle");
  configureStagingDir(staging);
  await atomicWriteFile(song, "old");
});
afterEach(() => {
  configureStagingDir(null);
  vi.resetAllMocks();
});

const noNewFilesIn = (folder: string, code: string) => {
  const open = vi.mocked(fs.open).getMockImplementation() ?? actual.open;
  vi.mocked(fs.open).mockImplementation(async (path, flags, mode) => {
    if (flags === "w" && String(path).startsWith(folder)) throw refusal(code);
    return open(path, flags, mode);
  });
};
const otherVolume = () => vi.mocked(fs.rename).mockRejectedValueOnce(refusal("EXDEV"));

/** What the disk does to files that are opened. */
const openFiles = (change: (file: fs.FileHandle, path: string) => void) =>
  vi.mocked(fs.open).mockImplementation(async (path, flags, mode) => {
    const file = await actual.open(path, flags, mode);
    change(file, String(path));
    return file;
  });
const ofGroup = (gid: number) =>
  vi.mocked(fs.stat).mockImplementation(async (path) => Object.assign(await actual.stat(path), { gid }));

test.each<[disk: string, misbehave: () => unknown, saved: "whole" | "in place" | string]>([
  ["is another volume than the home folder's", otherVolume, "whole"],
  ["is sound, but the home folder's is full", () => noNewFilesIn(staging, "ENOSPC"), "whole"],
  [
    "takes no new files in that folder",
    () => {
      otherVolume();
      noNewFilesIn(documents, "EACCES");
    },
    "in place",
  ],
  [
    "takes no new files in a shared folder, when nothing was ever saved",
    async () => {
      await fs.rm(staging, { recursive: true });
      await fs.chmod(documents, 0o2770);
      noNewFilesIn(documents, "EACCES");
    },
    "in place",
  ],
  [
    "shares the file with a group that the user may not give files to",
    () => {
      ofGroup(4242);
      openFiles((file) => vi.spyOn(file, "chown").mockRejectedValue(refusal("EPERM")));
    },
    "in place",
  ],
  ["is full, as is the home folder's", () => noNewFilesIn("/", "ENOSPC"), "ENOSPC"],
  ["has become read-only", () => vi.mocked(fs.access).mockRejectedValue(refusal("EROFS")), "EROFS"],
  ["holds the file write-protected", () => fs.chmod(song, 0o444), "EACCES"],
  [
    "breaks off while the file itself is written",
    () => {
      vi.mocked(fs.rename).mockRejectedValue(refusal("EACCES"));
      const sync = vi.fn().mockRejectedValueOnce(refusal("EIO"));
      openFiles((file, path) => path === song && vi.spyOn(file, "sync").mockImplementation(sync));
    },
    "EIO",
  ],
])("a disk that %s", async (_, misbehave, saved) => {
  const { ino } = await actual.stat(song);
  await misbehave();
  const isSaved = saved === "whole" || saved === "in place";
  if (isSaved) await atomicWriteFile(song, "new");
  else await expect(atomicWriteFile(song, "new")).rejects.toThrow(saved);
  expect(await actual.readFile(song, "utf8")).toBe(isSaved ? "new" : "old");
  expect((await actual.stat(song)).ino === ino).toBe(saved !== "whole");
  expect(await actual.readdir(documents)).toEqual(["song.quavrelle"]);
  expect(await actual.readdir(staging)).toEqual([]);
});

test.each<[moment: string, step: "writeFile" | "sync", found: string]>([
  ["while it is written", "writeFile", "old"],
  ["when it is whole", "sync", "new"],
])(
  "killed while a file is written in place, %s: the next start finds or makes it whole",
  async (_, step, found) => {
    const file = join(documents, "song.gp");
    await actual.writeFile(file, "old");
    vi.mocked(fs.rename).mockRejectedValue(refusal("EACCES"));
    const isReached = new Promise<void>((resolve) => {
      openFiles((handle, path) => {
        if (path === file)
          vi.spyOn(handle, step).mockImplementation(() => new Promise<void>(() => resolve()));
      });
    });
    void atomicWriteFile(file, "new");
    await isReached;
    vi.resetAllMocks();

    // At first its drive isn't there.
    vi.spyOn(console, "warn").mockImplementation(() => {});
    await actual.rename(documents, `${documents}.away`);
    await sweepUserDataTempFiles(dirname(staging), () => {});
    await actual.rename(`${documents}.away`, documents);
    await sweepUserDataTempFiles(dirname(staging), () => {});
    expect(await actual.readFile(file, "utf8")).toBe(found);
    expect(await actual.readdir(staging)).toEqual([]);
  },
);

test("what is saved once a disk that failed works again stays as it was saved", async () => {
  vi.mocked(fs.rename).mockRejectedValue(refusal("EACCES"));
  openFiles((file, path) => path === song && vi.spyOn(file, "sync").mockRejectedValue(refusal("EIO")));
  await expect(atomicWriteFile(song, "lost")).rejects.toThrow("EIO");
  vi.resetAllMocks();
  await atomicWriteFile(song, "new");
  await sweepUserDataTempFiles(dirname(staging), () => {});
  expect(await actual.readFile(song, "utf8")).toBe("new");
  expect(await actual.readdir(staging)).toEqual([]);
});

test("killed while a temporary file stands beside the document: the next start takes it away", async () => {
  otherVolume();
  const isWritten = new Promise<void>((resolve) => {
    const rename = vi.mocked(fs.rename).getMockImplementation();
    vi.mocked(fs.rename).mockImplementation(async (from, to) => {
      if (dirname(String(from)) !== documents) return rename?.(from, to);
      resolve();
      return new Promise(() => {});
    });
  });
  void atomicWriteFile(song, "new");
  await isWritten;
  expect(await actual.readdir(documents)).toHaveLength(2);
  await sweepUserDataTempFiles(dirname(staging), () => {});
  expect(await actual.readdir(documents)).toEqual(["song.quavrelle"]);
  expect(await actual.readdir(staging)).toEqual([]);
});

test("a virus scanner that holds new files for a moment stops no save", async () => {
  vi.stubGlobal("process", Object.create(process, { platform: { value: "win32" } }));
  vi.mocked(fs.rename).mockRejectedValueOnce(refusal("EBUSY")).mockRejectedValueOnce(refusal("EPERM"));
  await atomicWriteFile(song, "new");
  expect(await actual.readFile(song, "utf8")).toBe("new");
  expect(await actual.readdir(staging)).toEqual([]);
});

test("Windows hides no text behind a colon", async () => {
  vi.stubGlobal("process", Object.create(process, { platform: { value: "win32" } }));
  await expect(atomicWriteFile(join(documents, "Etude: Part 2.mid"), "new")).rejects.toThrow("EINVAL");
  expect(await actual.readdir(documents)).toEqual(["song.quavrelle"]);
});

test("a file keeps its group", async () => {
  ofGroup(4242);
  const chown = vi.fn(async () => {});
  openFiles((file) => vi.spyOn(file, "chown").mockImplementation(chown));
  await atomicWriteFile(song, "new");
  expect(chown).toHaveBeenCalledExactlyOnceWith(expect.any(Number), 4242);
});

test("in a shared folder a file is made there, which gives it the folder's group and access list", async () => {
  await fs.chmod(documents, 0o2770);
  vi.mocked(fs.open).mockClear();
  await atomicWriteFile(join(documents, "new.quavrelle"), "new");
  const made = vi.mocked(fs.open).mock.calls.map(([path]) => dirname(String(path)));
  expect(made).toEqual([documents]);
});

test("where a disk isn't there, its files have no place in the folder that lies under it", async () => {
  const documentsOfUser = createSeenDocuments(async () => null);
  await documentsOfUser.read(song);
  await actual.rm(song);
  expect(await documentsOfUser.hasLostPlace(song)).toBe(false);
  vi.mocked(fs.stat).mockImplementation(async (path) => Object.assign(await actual.stat(path), { dev: -1 }));
  expect(await documentsOfUser.hasLostPlace(song)).toBe(true);
  await documentsOfUser.choose(song);
  expect(await documentsOfUser.hasLostPlace(song)).toBe(false);
});

test("recent files on a drive that never answers stay listed, and only one call waits for it", async () => {
  const entryOf = (path: string) => ({ path, title: "", openedAt: "" });
  const gone = ["/gone/a", "/gone/b", "/gone/c"].map(entryOf);
  vi.mocked(fs.access).mockImplementation((path) =>
    String(path).startsWith("/gone") ? new Promise(() => {}) : actual.access(path),
  );
  const entries = [entryOf(song), entryOf(join(documents, "deleted")), ...gone];
  expect(await keepExistingFiles(entries)).toEqual([entryOf(song), ...gone]);
  expect(vi.mocked(fs.access).mock.calls.filter(([path]) => String(path).startsWith("/gone"))).toHaveLength(
    1,
  );
});
