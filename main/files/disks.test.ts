/** @module-tag unix */
import { execFileSync } from "node:child_process";
import { realpathSync } from "node:fs";
import * as fs from "node:fs/promises";
import { basename, dirname, join } from "node:path";
import { afterAll, afterEach, beforeEach, describe, expect, test, vi } from "vitest";
import { temporaryFolder } from "../test/fake-shell.ts";

vi.mock("node:fs/promises", { spy: true });
// Test files share their modules: another one may have loaded these with the file system as it is.
vi.resetModules();
const { atomicWriteFile, configureStagingDir, mendFile, stagingDirFor } = await import("./atomic-write.ts");
const { createSeenDocuments } = await import("./documents.ts");
const { sweepUserDataTempFiles } = await import("./sweep.ts");
const { setMainLocale } = await import("../locale.ts");
const { keepExistingFiles } = await import("../stores/recent.ts");
afterAll(() => vi.resetModules());

const actual = await vi.importActual<typeof fs>("node:fs/promises");
const refusal = (code: string) => Object.assign(new Error(code), { code });

let staging: string;
let documents: string;
let song: string;

beforeEach(async () => {
  await setMainLocale("en", { setLanguage() {} });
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

/** Folders are held open, and go by other names then. */
const placeOf = (path: unknown) => join(realpathSync(dirname(String(path))), basename(String(path)));

const noNewFilesIn = (folder: string, code: string) => {
  const open = vi.mocked(fs.open).getMockImplementation() ?? actual.open;
  vi.mocked(fs.open).mockImplementation(async (path, flags, mode) => {
    if (flags === "wx" && placeOf(path).startsWith(folder)) throw refusal(code);
    return open(path, flags, mode);
  });
};
const otherVolume = () => vi.mocked(fs.rename).mockRejectedValueOnce(refusal("EXDEV"));

/** What the disk does to files that are opened. */
const openFiles = (change: (file: fs.FileHandle, path: string) => void) =>
  vi.mocked(fs.open).mockImplementation(async (path, flags, mode) => {
    const file = await actual.open(path, flags, mode);
    change(file, placeOf(path));
    return file;
  });
/** What the system does to a program that is killed: it writes no more, and its files are closed. */
const kill = async () => {
  for (const { type, value } of vi.mocked(fs.open).mock.settledResults)
    if (type === "fulfilled") await value.close();
  vi.resetAllMocks();
};
/** The song can only be written in place, and the program is killed when it begins with that. */
const killedWhileWriting = async (file: string, text: string) => {
  vi.mocked(fs.rename).mockRejectedValue(refusal("EACCES"));
  const isReached = new Promise<void>((resolve) => {
    openFiles((handle, path) => {
      if (path === file)
        vi.spyOn(handle, "write").mockImplementation(() => new Promise<never>(() => resolve()));
    });
  });
  void atomicWriteFile(file, text);
  await isReached;
  await kill();
};
const onWindows = () => vi.stubGlobal("process", Object.create(process, { platform: { value: "win32" } }));
const ofGroup = (gid: number) =>
  vi.mocked(fs.lstat).mockImplementation(async (path) => Object.assign(await actual.lstat(path), { gid }));

test.each<[disk: string, misbehave: () => unknown, saved: "whole" | "in place" | string]>([
  ["is another volume than the home folder's", otherVolume, "whole"],
  ["is sound, but the home folder's is full", () => noNewFilesIn(staging, "ENOSPC"), "whole"],
  [
    "is sound, but the home folder's does not answer",
    () => {
      noNewFilesIn(staging, "EIO");
      vi.mocked(fs.readFile).mockRejectedValue(refusal("EIO"));
    },
    "whole",
  ],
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
      otherVolume();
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

const oldText = "old ".repeat(3000);
const newText = "newer".repeat(2000);
const otherText = oldText.replace("old", "odd");
const halfWritten = newText.slice(0, 4096) + oldText.slice(4096);

test.each<[found: string, content: string, becomes: string]>([
  ["as it was", oldText, oldText],
  ["half written", halfWritten, oldText],
  ["written up to the middle of a word", newText.slice(0, 4099) + oldText.slice(4099), oldText],
  ["half written and half empty", halfWritten.slice(0, 8192).padEnd(oldText.length, "\0"), oldText],
  ["written, and not yet cut to its length", newText + oldText.slice(newText.length), oldText],
  ["emptied", "", oldText],
  ["whole", newText, newText],
  ["replaced by somebody else's version of it", otherText, otherText],
])("killed while a file is written in place, which the next start finds %s", async (_, content, becomes) => {
  const file = join(documents, "song.gp");
  await actual.writeFile(file, oldText);
  await killedWhileWriting(file, newText);
  await actual.writeFile(file, content);

  // At first its drive isn't there.
  vi.spyOn(console, "warn").mockImplementation(() => {});
  await actual.rename(documents, `${documents}.away`);
  await sweepUserDataTempFiles(dirname(staging), () => {});
  await actual.rename(`${documents}.away`, documents);
  await sweepUserDataTempFiles(dirname(staging), () => {});
  expect(await actual.readFile(file, "utf8")).toBe(becomes);
  // Where the user's own versions have lost their place, they are kept.
  expect(await actual.readdir(staging)).toHaveLength(becomes === otherText ? 3 : 0);
});

test.each<[what: string, mode: number, put: () => unknown]>([
  ["a named pipe", 0o755, () => execFileSync("mkfifo", [song])],
  ["a named pipe in a shared folder", 0o1777, () => execFileSync("mkfifo", [song])],
  ["a file of gigabytes", 0o755, () => actual.writeFile(song, "").then(() => actual.truncate(song, 2 ** 33))],
])("whoever puts %s in a song's place keeps no save and no start waiting", async (_, mode, put) => {
  await killedWhileWriting(song, "new");
  await actual.rm(song);
  await put();
  vi.spyOn(console, "warn").mockImplementation(() => {});
  await sweepUserDataTempFiles(dirname(staging), () => {});
  // The user's own versions have lost their place.
  expect(await actual.readdir(staging)).toHaveLength(3);

  await actual.rm(song);
  await actual.writeFile(song, "old");
  await actual.chmod(documents, mode);
  vi.mocked(fs.rename).mockImplementation(async () => {
    await actual.rm(song).then(put);
    throw refusal("EACCES");
  });
  const documentsOfUser = createSeenDocuments(async () => null);
  await documentsOfUser.choose(song);
  const saved = documentsOfUser.write(song, Buffer.from("new"));
  await expect(saved).rejects.toThrow("Another program is using “song.quavrelle”.");
});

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

test("copies that the home folder's disk keeps hold of spoil no save", async () => {
  vi.mocked(fs.rename).mockRejectedValue(refusal("EACCES"));
  vi.mocked(fs.rm).mockImplementation(async (path, options) => {
    if (dirname(String(path)) === staging) throw refusal("EBUSY");
    return actual.rm(path, options);
  });
  for (const text of ["new", "newer"]) await atomicWriteFile(song, text);
  expect(await actual.readFile(song, "utf8")).toBe("newer");
});

test.each(["truncate", "sync"] as const)(
  "two saves that a disk breaks off at %s leave the song as it was before both",
  async (step) => {
    vi.mocked(fs.rename).mockRejectedValue(refusal("EACCES"));
    openFiles((file, path) => path === song && vi.spyOn(file, step).mockRejectedValue(refusal("EIO")));
    for (const text of ["longer", "another"])
      await expect(atomicWriteFile(song, text)).rejects.toThrow("EIO");
    vi.resetAllMocks();
    // What it has kept of the first one, whatever it showed until then.
    await actual.writeFile(song, "oldger");
    await sweepUserDataTempFiles(dirname(staging), () => {});
    expect(await actual.readFile(song, "utf8")).toBe("old");
    expect(await actual.readdir(staging)).toEqual([]);
  },
);

test("a song that a disk has kept half of opens as it was, also while the disk refuses to mend it", async () => {
  vi.mocked(fs.rename).mockRejectedValue(refusal("EACCES"));
  openFiles((file, path) => path === song && vi.spyOn(file, "truncate").mockRejectedValue(refusal("EIO")));
  await expect(atomicWriteFile(song, "n")).rejects.toThrow("EIO");
  expect(await actual.readFile(song, "utf8")).toBe("old");
  await actual.writeFile(song, "nld");
  await expect(mendFile(song)).rejects.toThrow("EIO");
  await actual.writeFile(song, "nld");
  const documentsOfUser = createSeenDocuments(async () => null);
  expect(Buffer.from(await documentsOfUser.read(song)).toString()).toBe("old");
  documentsOfUser.show(song);
  vi.resetAllMocks();
  expect(await documentsOfUser.look(song)).toMatchObject({ isOther: false });
  expect(await actual.readFile(song, "utf8")).toBe("old");
});

test.each(["whole", "in place"])(
  "a song saved anew, %s, where a failed save was taken away stays as it was saved",
  async (way) => {
    vi.mocked(fs.rename).mockRejectedValue(refusal("EACCES"));
    openFiles((file, path) => path === song && vi.spyOn(file, "sync").mockRejectedValue(refusal("EIO")));
    await expect(atomicWriteFile(song, "new")).rejects.toThrow("EIO");
    vi.resetAllMocks();
    await actual.rm(song);
    if (way === "in place") vi.mocked(fs.rename).mockRejectedValue(refusal("EACCES"));
    // It could be a half of each.
    await atomicWriteFile(song, "nld");
    await mendFile(song);
    expect(await actual.readFile(song, "utf8")).toBe("nld");
  },
);

test("a song that a disk has taken whole before it went stays, and counts as the user's own", async () => {
  const documentsOfUser = createSeenDocuments(async () => null);
  await documentsOfUser.read(song);
  documentsOfUser.show(song);
  vi.mocked(fs.rename).mockRejectedValue(refusal("EACCES"));
  openFiles((file, path) => {
    if (path !== song) return;
    vi.spyOn(file, "sync").mockImplementation(async () => {
      vi.spyOn(file, "write").mockRejectedValue(refusal("EIO"));
      throw refusal("EIO");
    });
  });
  await expect(documentsOfUser.write(song, Buffer.from("new"))).rejects.toThrow("does not answer");
  vi.resetAllMocks();
  expect(await documentsOfUser.look(song)).toMatchObject({ isOther: false });
  expect(await actual.readFile(song, "utf8")).toBe("new");
});

test("a song that is being written in place is left alone when it is opened by another path", async () => {
  vi.mocked(fs.rename).mockRejectedValue(refusal("EACCES"));
  openFiles((file, path) => {
    // Before the file is cut to its new length.
    const cut = file.truncate.bind(file);
    if (path === song)
      vi.spyOn(file, "truncate").mockImplementationOnce(async (length) => {
        await mendFile(song);
        return cut(length);
      });
  });
  await atomicWriteFile(song, "n");
  expect(await actual.readFile(song, "utf8")).toBe("n");
});

test("the leave to replace a file ends with the save that it was given for, also when that fails", async () => {
  const documentsOfUser = createSeenDocuments(async () => null);
  await documentsOfUser.read(song);
  documentsOfUser.show(song);
  await documentsOfUser.choose(song);
  openFiles((file) => vi.spyOn(file, "sync").mockRejectedValue(refusal("EIO")));
  await expect(documentsOfUser.write(song, Buffer.from("new"))).rejects.toThrow("does not answer");
  vi.resetAllMocks();
  await actual.writeFile(song, "theirs");
  expect(await documentsOfUser.look(song)).toMatchObject({ isOther: true });
});

test("a song that a file server keeps for somebody else opens a moment later", async () => {
  vi.mocked(fs.open).mockRejectedValueOnce(refusal("EAGAIN"));
  const bytes = await createSeenDocuments(async () => null).read(song);
  expect(Buffer.from(bytes).toString()).toBe("old");
});

test("killed while a temporary file stands beside the document: the next start takes it away", async () => {
  otherVolume();
  const isWritten = new Promise<void>((resolve) => {
    const rename = vi.mocked(fs.rename).getMockImplementation();
    vi.mocked(fs.rename).mockImplementation(async (from, to) => {
      if (dirname(placeOf(from)) !== documents) return rename?.(from, to);
      resolve();
      return new Promise(() => {});
    });
  });
  void atomicWriteFile(song, "new");
  await isWritten;
  expect(await actual.readdir(documents)).toHaveLength(2);
  await kill();
  await sweepUserDataTempFiles(dirname(staging), () => {});
  expect(await actual.readdir(documents)).toEqual(["song.quavrelle"]);
  expect(await actual.readdir(staging)).toEqual([]);
});

test.each<[way: string, meanwhile: (theyCome: () => Promise<void>) => void]>([
  [
    "whole",
    (theyCome) =>
      openFiles((file, path) => {
        if (dirname(path) === staging) vi.spyOn(file, "sync").mockImplementation(theyCome);
      }),
  ],
  [
    "in place",
    (theyCome) =>
      vi.mocked(fs.rename).mockImplementation(async (from) => {
        if (dirname(placeOf(from)) === documents) await theyCome();
        throw refusal("EACCES");
      }),
  ],
])("what another program renames into place while a song is saved %s stays", async (_, meanwhile) => {
  const theirs = join(temporaryFolder(), "song.quavrelle");
  await actual.writeFile(theirs, "theirs");
  const documentsOfUser = createSeenDocuments(async () => null);
  await documentsOfUser.read(song);
  documentsOfUser.show(song);
  const { found, isOther } = await documentsOfUser.look(song);
  expect(isOther).toBe(false);
  meanwhile(() => actual.rename(theirs, song));
  expect(await documentsOfUser.write(song, Buffer.from("new"), { over: found })).toBe(false);
  vi.resetAllMocks();
  expect(await actual.readFile(song, "utf8")).toBe("theirs");
  expect(await actual.readdir(documents)).toEqual(["song.quavrelle"]);
  expect(await actual.readdir(staging)).toEqual([]);
  expect(await documentsOfUser.look(song)).toMatchObject({ isOther: true });
});

test.each([
  ["only touches all the time is written over", "old", true],
  ["changes stays", "odd", false],
])("after a close look, a song that another program %s", async (_, content, isWritten) => {
  const documentsOfUser = createSeenDocuments(async () => null);
  await documentsOfUser.read(song);
  documentsOfUser.show(song);
  const { found } = await documentsOfUser.look(song, true);
  await actual.writeFile(song, content);
  await actual.utimes(song, 0, 0);
  expect(await documentsOfUser.write(song, Buffer.from("new"), { over: found })).toBe(isWritten);
  expect(await actual.readFile(song, "utf8")).toBe(isWritten ? "new" : content);
});

test("a virus scanner that holds new files for a moment stops no save", async () => {
  onWindows();
  vi.mocked(fs.rename).mockRejectedValueOnce(refusal("EBUSY")).mockRejectedValueOnce(refusal("EPERM"));
  await atomicWriteFile(song, "new");
  expect(await actual.readFile(song, "utf8")).toBe("new");
  expect(await actual.readdir(staging)).toEqual([]);
});

test("Windows hides no text behind a colon", async () => {
  onWindows();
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

test.each([
  ["a new file in a shared folder", "new.quavrelle", () => fs.chmod(documents, 0o2770)],
  ["any song on Windows", "song.quavrelle", onWindows],
])("made in its folder, which gives it the group and access list: %s", async (_, name, prepare) => {
  await prepare();
  const opened: string[] = [];
  openFiles((_file, path) => opened.push(path));
  await atomicWriteFile(join(documents, name), "new");
  expect(opened.filter((path) => path.includes(".tmp-")).map((path) => dirname(path))).toEqual([documents]);
  expect(await actual.readdir(staging)).toEqual([]);
});

test("a disk that goes before it has noted the file's new name has saved nothing, and nobody else's work is there", async () => {
  const documentsOfUser = createSeenDocuments(async () => null);
  await documentsOfUser.read(song);
  documentsOfUser.show(song);
  const { found } = await documentsOfUser.look(song);
  vi.mocked(fs.open).mockImplementation(async (path, flags, mode) => {
    const opened = await actual.open(path, flags, mode);
    if (flags === "r") vi.spyOn(opened, "sync").mockRejectedValue(refusal("EIO"));
    return opened;
  });
  const saved = documentsOfUser.write(song, Buffer.from("new"), { over: found });
  await expect(saved).rejects.toThrow("The drive does not answer.");
  expect(await documentsOfUser.look(song)).toMatchObject({ isOther: false });
});

/** Only there can a folder be held, whatever becomes of its path. */
const isLinux = process.platform === "linux";

describe("others who can write to the folder", () => {
  let own: string;
  beforeEach(async () => {
    own = join(temporaryFolder(), "own.txt");
    await actual.writeFile(own, "mine", { mode: 0o600 });
    await actual.chmod(documents, 0o777);
    vi.spyOn(console, "error").mockImplementation(() => {});
  });
  afterEach(async () => {
    expect(await actual.readFile(own, "utf8")).toBe("mine");
    expect((await actual.stat(own)).mode & 0o777).toBe(0o600);
  });
  const layLink = async (path: string) => {
    await actual.rm(path);
    await actual.symlink(own, path);
  };
  const seen = () => createSeenDocuments(async () => null);

  test.runIf(isLinux)("put a link in the place of the temporary file", async () => {
    otherVolume();
    vi.mocked(fs.open).mockImplementation(async (path, flags, mode) => {
      const file = await actual.open(path, flags, mode);
      if (flags === "wx" && dirname(placeOf(path)) === documents) await layLink(String(path));
      return file;
    });
    await expect(atomicWriteFile(song, "new")).rejects.toThrow(`ELOOP: a link is in the way, open '${song}'`);
  });

  test("put a link in the place of the open song", async () => {
    const opened = seen();
    await opened.read(song);
    opened.show(song);
    await layLink(song);
    await expect(opened.write(song, Buffer.from("new"))).rejects.toThrow("is reached by a link");
  });

  test.runIf(isLinux)("put a link in the place of its folder", async () => {
    const folder = join(documents, "band");
    const inside = join(folder, "own.txt");
    await actual.mkdir(folder);
    await actual.writeFile(inside, "old");
    const opened = seen();
    await opened.read(inside);
    opened.show(inside);
    await actual.rename(folder, `${folder}.away`);
    await actual.symlink(dirname(own), folder);
    await expect(opened.write(inside, Buffer.from("new"))).rejects.toThrow("is reached by a link");
  });

  test("have laid the link that the user opens, saves or exports to", async () => {
    await layLink(song);
    vi.mocked(fs.lstat).mockImplementation(async (path) =>
      Object.assign(await actual.lstat(path), { uid: 4242 }),
    );
    const documentsOfUser = seen();
    await expect(documentsOfUser.read(song)).rejects.toThrow("is reached by a link");
    await expect(documentsOfUser.choose(song)).rejects.toThrow("is reached by a link");
    await expect(atomicWriteFile(song, "new")).rejects.toThrow("ELOOP");
  });
});

test("a song that was opened by the user's own link is saved where that led, whatever it leads to now", async () => {
  const link = join(documents, "link.quavrelle");
  const other = join(documents, "other.quavrelle");
  await actual.symlink("song.quavrelle", link);
  const documentsOfUser = createSeenDocuments(async () => null);
  await documentsOfUser.read(link);
  documentsOfUser.show(link);
  await actual.rm(link);
  await actual.symlink(other, link);
  await documentsOfUser.write(link, Buffer.from("new"));
  expect(await actual.readFile(song, "utf8")).toBe("new");
  expect(await actual.readdir(documents)).not.toContain("other.quavrelle");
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
