/*
 * Checks the answers to the file dialogs against a real temporary folder that holds the folder
 * `Live` and the file `old.pdf`. The functions of `node:fs/promises` are spied on, so they reach
 * the real disk until a test gives one an implementation of its own. Windows is played by a
 * stubbed `process.platform`, which lets its rules run on other systems. The tests share the
 * folder, and some leave files in it.
 */
import { mkdirSync, mkdtempSync, rmSync, symlinkSync, writeFileSync } from "node:fs";
import * as fs from "node:fs/promises";
import { homedir, tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeAll, expect, onTestFinished, test, vi } from "vitest";
import { NO_ANSWER, NO_FOLDER, UNFIT_NAME } from "../frame/contract.ts";

vi.mock("node:fs/promises", { spy: true });
// Test files share their modules: another one may have loaded these with the file system as it is.
vi.resetModules();
/**
 * Imported here and not at the top, because a static import would be evaluated before the reset
 * and could be bound to the functions without spies.
 */
const { folderAnswers, splitDefaultPath, startNear } = await import("./folders.ts");
// Otherwise a later test file could get these modules with the spies still in them.
afterAll(() => vi.resetModules());

const folder = mkdtempSync(join(tmpdir(), "folders-"));
beforeAll(() => {
  mkdirSync(join(folder, "Live"));
  writeFileSync(join(folder, "old.pdf"), "");
});
afterAll(() => rmSync(folder, { recursive: true }));

const filters = [{ name: "PDF", extensions: ["pdf"] }];

// Each row overrides the default `isFolder: false`. An extension counts only when a filter lists
// it: that of "No. 5" is " 5", so ".pdf" is added, while "PDF" is compared in lower case and
// stays.
test.each([
  ["a name gets the extension", "song", { path: join(folder, "song.pdf"), exists: false }],
  ["also after a dot of its own", "No. 5", { path: join(folder, "No. 5.pdf"), exists: false }],
  ["one that is there stays", "song.PDF", { path: join(folder, "song.PDF"), exists: false }],
  ["an existing file is told with its extension", "old", { path: join(folder, "old.pdf"), exists: true }],
  ["a relative path", "Live/song", { path: join(folder, "Live", "song.pdf"), exists: false }],
  ["a full path", join(folder, "Live", "song"), { path: join(folder, "Live", "song.pdf"), exists: false }],
  ["blanks around it belong to it", " song", { path: join(folder, " song.pdf"), exists: false }],
  [
    "one through a folder that isn't there names the folder",
    "AC/DC - Live",
    { path: join(folder, "AC"), exists: false, isFolder: true },
  ],
  ["the home folder", "~/song", { path: join(homedir(), "song.pdf"), exists: false }],
  ["a folder", "Live", { path: join(folder, "Live"), exists: true, isFolder: true }],
])("a typed name: %s", async (_, name, expected) => {
  expect(await folderAnswers.resolveFile({ purpose: "save", folder, name, filters })).toEqual({
    isFolder: false,
    ...expected,
  });
});

// For "song" the paths `song`, `song.quavrelle` and `song.gp` are tried in turn. The other two
// names have extensions that the filter lacks, and are found because the path as typed comes
// first.
test.each([
  ["song", "song.gp"],
  ["old.pdf", "old.pdf"],
  ["riff.gp5", "riff.gp5"],
])("a file that is there is found by the typed name %s", async (name, found) => {
  for (const file of ["song.gp", "riff.gp5"]) writeFileSync(join(folder, file), "");
  const songs = [{ name: "Songs", extensions: ["quavrelle", "gp"] }];
  const place = { purpose: "open", folder, name, filters: songs } as const;
  expect(await folderAnswers.resolveFile(place)).toMatchObject({ path: join(folder, found), exists: true });
});

const onWindows = () => vi.stubGlobal("process", Object.create(process, { platform: { value: "win32" } }));

// The drive in "C:\Songs\a:b" is taken off before the check, so it is the second colon that is
// refused. Device names match in any case, and with an extension too.
test.each(["Etude: Part 2", "Why?", "C:\\Songs\\a:b", "Aux", "nul.pdf"])(
  "Windows takes no file named %s",
  async (name) => {
    onWindows();
    const place = { purpose: "save", folder, name, filters } as const;
    await expect(folderAnswers.resolveFile(place)).rejects.toThrow(UNFIT_NAME);
    await expect(folderAnswers.makeFolder({ folder, name })).rejects.toThrow(UNFIT_NAME);
  },
);

test("Windows takes no folder whose name ends with a dot or a blank, but such files", async () => {
  onWindows();
  for (const name of ["Vol.", "Vol "])
    await expect(folderAnswers.makeFolder({ folder, name })).rejects.toThrow(UNFIT_NAME);
  const saved = folderAnswers.resolveFile({ purpose: "save", folder, name: "Vol.", filters });
  // The added extension makes this "Vol..pdf", which no longer ends with a dot.
  expect(await saved).toMatchObject({ path: join(folder, "Vol..pdf") });
  // ".." ends with a dot as well, but it leads to a folder that exists, and that is looked up
  // before the ending is checked.
  expect(await folderAnswers.makeFolder({ folder, name: ".." })).toBe(tmpdir());
});

test("what Windows keeps for itself isn't listed", { tags: ["unix"] }, async () => {
  const home = join(folder, "home");
  for (const name of ["AppData", "$RECYCLE.BIN", "Songs"]) mkdirSync(join(home, name), { recursive: true });
  // Both links lead to `Songs`, so `stat` sees two folders. What tells them apart is whether
  // `readdir` gets in.
  for (const name of ["Shared", "Cookies"]) symlinkSync("Songs", join(home, name));
  onWindows();
  // The real function is needed here: calling the spied one from its own implementation would
  // never end.
  const { readdir } = await vi.importActual<typeof fs>("node:fs/promises");
  vi.mocked(fs.readdir).mockImplementation(async (path) => {
    if (path === join(home, "Cookies")) throw Object.assign(new Error("EPERM"), { code: "EPERM" });
    return readdir(path) as never;
  });
  onTestFinished(() => void vi.mocked(fs.readdir).mockReset());
  const { entries } = await folderAnswers.listFolder(home);
  expect(entries.map(({ name }) => name).toSorted()).toEqual(["Shared", "Songs"]);
});

test("what a folder that can't be opened has is said in words that the dialog knows", async () => {
  const gone = join(folder, "gone");
  await expect(folderAnswers.listFolder(gone)).rejects.toThrow(NO_FOLDER + gone);
  // `makeFolder` makes no missing parents, and its error names the parent.
  await expect(folderAnswers.makeFolder({ folder: gone, name: "new" })).rejects.toThrow(NO_FOLDER + gone);
});

test("the dialog starts where the path leads as far as it exists", async () => {
  // `Live/gone` isn't there, so the search climbs one step to `Live`. The file's name is kept.
  const place = await splitDefaultPath(join(folder, "Live", "gone", "song.pdf"));
  expect(place).toEqual({ folder: join(folder, "Live"), name: "song.pdf" });
});

test("a bare name goes where the file is that was opened last, whatever was looked for since", async () => {
  startNear(join(folder, "Live", "song.quavrelle"));
  // Looking up a file must leave the last folder alone; only `startNear` sets it.
  await folderAnswers.resolveFile({ purpose: "open", folder, name: "gone", filters });
  expect(await splitDefaultPath("song.pdf")).toEqual({ folder: join(folder, "Live"), name: "song.pdf" });
});

test("the way to a folder that was chosen in the root names the root once", { tags: ["unix"] }, async () => {
  // `resolve` reduces the doubled slash to one before the trail is built.
  const { trail } = await folderAnswers.listFolder("//tmp");
  expect(trail.map(({ path }) => path)).toEqual(["/", "/tmp"]);
});

test("a drive that dies while a folder is listed doesn't keep a question waiting for each file", async () => {
  vi.useFakeTimers();
  vi.mocked(fs.readdir).mockResolvedValue([..."abcdefghijkl"] as never);
  // Earlier tests have called `stat` too, so its count has to start from zero.
  vi.mocked(fs.stat)
    .mockClear()
    .mockImplementation(() => new Promise(() => {}));
  onTestFinished(() => {
    vi.useRealTimers();
    for (const mock of [fs.readdir, fs.stat]) vi.mocked(mock).mockReset();
  });
  // The expectation is attached before the clock moves, so that the rejection already has a
  // handler when it comes.
  const listed = expect(folderAnswers.listFolder("/stick")).rejects.toThrow(NO_ANSWER);
  await vi.advanceTimersByTimeAsync(10_000);
  await listed;
  // Each question is given up after a second. Seven silent entries are passed over and the eighth
  // ends the listing, so the last four of the twelve names are never asked about.
  expect(fs.stat).toHaveBeenCalledTimes(8);
});
