/*
 * Runs the stores against real files and checks what is left on disk as well as what the functions
 * give back. Before each test, `folder` and `file` are set anew and `file` is not yet created, so
 * a first write starts from a missing store. The same path serves as settings, recent list or
 * bookmark store, depending on the test. Some tests put a folder where the store file belongs, to
 * make reading fail.
 */
import { mkdir, readdir, readFile, rm, stat, symlink, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { beforeEach, expect, test, vi } from "vitest";
import { temporaryFolder } from "../test/fake-shell.ts";
import { clearAutosave, listAutosaves, readAutosave, writeAutosave } from "./autosave.ts";
import { addRecentFile, keepExistingFiles, lastUseOf, readRecentEntries } from "./recent.ts";
import { createScopedAccess } from "./scoped-access.ts";
import {
  audioInputPermissionDecision,
  readAllSettings,
  settingsForPage,
  writePageSetting,
  writeSetting,
} from "./settings.ts";

let folder: string;
let file: string;
beforeEach(() => {
  folder = temporaryFolder();
  file = join(folder, "store.json");
});

test("twenty settings at once all reach the disk", async () => {
  const keys = Array.from({ length: 20 }, (_, index) => `key${index}`);
  // The calls overlap, and each reads the whole file before writing it back. Were the read outside
  // the lock, two calls could start from the same values and the later write would drop the
  // other's key.
  await Promise.all(keys.map((key, index) => writeSetting(file, key, index)));
  expect(JSON.parse(await readFile(file, "utf8"))).toEqual({
    version: 1,
    values: Object.fromEntries(keys.map((key, index) => [key, index])),
  });
});

test.each([
  ["a list", "[]"],
  ["null", "null"],
  ["broken JSON", '{"version":1,"values":{"presets":'],
])(
  "damaged settings (%s) read as none, and are kept beside the new ones",
  { tags: ["unix"] },
  async (_, text) => {
    await writeFile(file, text);
    expect(await readAllSettings(file)).toEqual({});
    vi.spyOn(console, "warn").mockImplementation(() => {});
    await writeSetting(file, "theme", "dark");
    expect(await readAllSettings(file)).toEqual({ theme: "dark" });
    const kept = (await readdir(folder)).find((name) => name.startsWith("store.damaged-"))!;
    expect(await readFile(join(folder, kept), "utf8")).toBe(text);
    // The mask strips the file type bits from the mode. The copy can hold the access token, so
    // only its owner may read it.
    expect((await stat(join(folder, kept))).mode & 0o777).toBe(0o600);
  },
);

test("a page neither sees the access token nor sets what is the host's", async () => {
  await writeFile(file, JSON.stringify({ version: 7, values: { a: 1, "mcp.token": "secret" } }));
  expect(await settingsForPage(file)).toEqual({ a: 1 });
  // The number 3 fails the string check, and `mcp.requireApproval` is caught by its prefix alone.
  for (const key of ["windowBounds", "mcp.token", "mcp.requireApproval", "telemetry.enabled", 3])
    await expect(writePageSetting(file, key, true)).rejects.toThrow("Not a setting of the page");
  // Undefined has no JSON form, so this write removes `a`; the token, which the page can't see,
  // must survive it.
  await writePageSetting(file, "a", undefined);
  expect(await readAllSettings(file)).toEqual({ "mcp.token": "secret" });
});

test("the recent list: newest first, each once, ten at most, vanished files only hidden", async () => {
  const now = new Date("2026-05-04T03:02:01.000Z");
  const paths = Array.from({ length: 11 }, (_, index) => join(folder, `${index}.gp`));
  // Twelve additions: after 0 to 10 the limit has pushed out 0, then adding 5 again moves it to
  // the front. All share one time, so the order comes from the additions, not from `openedAt`.
  for (const path of [...paths, paths[5]!]) await addRecentFile(file, { path, title: "Song" }, now);
  const entries = await readRecentEntries(file);
  expect(entries.map(({ path }) => path)).toEqual(
    [5, 10, 9, 8, 7, 6, 4, 3, 2, 1].map((index) => paths[index]),
  );
  expect(entries[0]?.openedAt).toBe("2026-05-04T03:02:01.000Z");
  await writeFile(paths[3]!, "");
  expect((await keepExistingFiles(entries)).map(({ path }) => path)).toEqual([paths[3]]);
  // The first entry lacks its title and time. The second passes with "now" because only the field
  // types are checked, not the date.
  await writeFile(file, '[{"path":"a"},{"path":"b","title":"B","openedAt":"now"}]');
  expect(await readRecentEntries(file)).toEqual([{ path: "b", title: "B", openedAt: "now" }]);
});

test("a list of recent files that can't be read keeps nobody from saving, and stays as it is", async () => {
  // Not even an administrator can read a folder as a file.
  await mkdir(file);
  expect(await lastUseOf(file, "/song.quavrelle")).toBeNull();
  // Here the error must reach the caller: taking the unreadable list for an empty one would
  // replace it.
  await expect(addRecentFile(file, { path: "/song.quavrelle", title: "Song" }, new Date())).rejects.toThrow();
  expect(await readdir(folder)).toEqual(["store.json"]);
});

test("autosaves: only their own files, and a cleared one stays away", { tags: ["unix"] }, async () => {
  const autosaves = join(folder, "autosave");
  expect(await listAutosaves(autosaves)).toEqual([]);
  await writeAutosave(autosaves, "song-1", "text");
  for (const name of ["notes.txt", ".x.quavrelle", "a b.quavrelle"])
    await writeFile(join(autosaves, name), "");
  // This name and the next give valid keys, so only `stat` can rule them out: one is a folder, the
  // other a link to nothing.
  await mkdir(join(autosaves, "folder.quavrelle"));
  await symlink(join(folder, "gone"), join(autosaves, "dangling.quavrelle"));
  expect((await listAutosaves(autosaves)).map(({ key }) => key)).toEqual(["song-1"]);
  for (const key of ["../settings", "a/b", "", "a.b"])
    await expect(readAutosave(autosaves, key)).rejects.toThrow(`Invalid autosave key: ${key}`);

  // Left unawaited, so that clearing starts while this long write holds its turn.
  const late = writeAutosave(autosaves, "song-1", "x".repeat(3_000_000));
  await Promise.all([late, clearAutosave(autosaves, "song-1")]);
  expect(await readAutosave(autosaves, "song-1")).toBeNull();
});

test("scoped access is given for chosen files and always taken back", async () => {
  const stop = vi.fn();
  const start = vi.fn((bookmark: string) => () => stop(bookmark));
  const { rememberBookmark, withScopedAccess } = createScopedAccess(file, start);
  await rememberBookmark("/a", "A");
  await rememberBookmark("/a", "A2");
  await rememberBookmark("/b", undefined);
  await expect(
    withScopedAccess(["/a", "/b"], () => Promise.reject(new Error("unreadable"))),
  ).rejects.toThrow();
  expect(start.mock.calls).toEqual([["A2"]]);
  expect(stop.mock.calls).toEqual([["A2"]]);
  // With a folder in its place the store can't be read; that counts as no bookmarks, and the task
  // runs all the same.
  await rm(file);
  await mkdir(file);
  expect(await withScopedAccess(["/a"], async () => "still runs")).toBe("still runs");
});

test.each([
  ["media", ["audio"], true, true],
  ["media", ["audio"], false, false],
  ["media", ["audio", "video"], true, false],
  ["media", [], true, false],
  ["media", undefined, true, false],
  ["geolocation", ["audio"], true, false],
])("permission %s for %j while audio input is %s: %s", (permission, types, enabled, granted) => {
  // The empty list needs its own check, since `every` is true for it.
  expect(audioInputPermissionDecision(permission, types, enabled)).toBe(granted);
});
