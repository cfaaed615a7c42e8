import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { homedir, tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { UNFIT_NAME } from "../frame/contract.ts";
import { folderAnswers, splitDefaultPath, startNear } from "./folders.ts";

const folder = mkdtempSync(join(tmpdir(), "folders-"));
beforeAll(() => {
  mkdirSync(join(folder, "Live"));
  writeFileSync(join(folder, "old.pdf"), "");
});
afterAll(() => rmSync(folder, { recursive: true }));

const filters = [{ name: "PDF", extensions: ["pdf"] }];

test.each([
  ["a name gets the extension", "song", { path: join(folder, "song.pdf"), exists: false }],
  ["also after a dot of its own", "No. 5", { path: join(folder, "No. 5.pdf"), exists: false }],
  ["one that is there stays", "song.PDF", { path: join(folder, "song.PDF"), exists: false }],
  ["an existing file is told with its extension", "old", { path: join(folder, "old.pdf"), exists: true }],
  ["a relative path", "Live/song", { path: join(folder, "Live", "song.pdf"), exists: false }],
  ["a full path", join(tmpdir(), "song"), { path: join(tmpdir(), "song.pdf"), exists: false }],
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

test.each(["Etude: Part 2", "Why?", "C:\\Songs\\a:b", "Aux", "nul.pdf"])(
  "Windows takes no file named %s",
  async (name) => {
    vi.stubGlobal("process", Object.create(process, { platform: { value: "win32" } }));
    const place = { purpose: "save", folder, name, filters } as const;
    await expect(folderAnswers.resolveFile(place)).rejects.toThrow(UNFIT_NAME);
    await expect(folderAnswers.makeFolder({ folder, name })).rejects.toThrow(UNFIT_NAME);
  },
);

test("the dialog starts where the path leads as far as it exists", async () => {
  const place = await splitDefaultPath(join(folder, "Live", "gone", "song.pdf"));
  expect(place).toEqual({ folder: join(folder, "Live"), name: "song.pdf" });
});

test("a bare name goes where the file is that was opened last", async () => {
  startNear(join(folder, "Live", "song.quavrelle"));
  expect(await splitDefaultPath("song.pdf")).toEqual({ folder: join(folder, "Live"), name: "song.pdf" });
});

test("the way to a folder that was chosen in the root names the root once", { tags: ["unix"] }, async () => {
  const { trail } = await folderAnswers.listFolder("//tmp");
  expect(trail.map(({ path }) => path)).toEqual(["/", "/tmp"]);
});
