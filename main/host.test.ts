import { execFileSync } from "node:child_process";
import { mkdir, readdir, readFile, rename, rm, symlink, truncate, utimes, writeFile } from "node:fs/promises";
import { join, resolve } from "node:path";
import { ipcChannels } from "@quavrelle/bridge";
import { afterEach, expect, test, vi } from "vitest";
import { filesSettled } from "./files/atomic-write.ts";
import { startHost } from "./host.ts";
import { mainTranslator, setMainLocale } from "./locale.ts";
import {
  createFakePage,
  createFakeShell,
  type FakeShell,
  type FakeWindow,
  temporaryFolder,
} from "./test/fake-shell.ts";

const start = async (given?: Parameters<typeof createFakeShell>[0]) => {
  const fake = createFakeShell(given);
  await startHost(fake.shell, { pagesDirectory: "/pages", release: given?.packaged ? {} : null });
  await expect.poll(() => fake.windows[0]?.url).toBe("app://bundle/index.html");
  return { ...fake, window: fake.windows[0]! };
};

const stored = async ({ shell }: FakeShell) =>
  JSON.parse(await readFile(join(shell.app.dataDirectory(), "settings.json"), "utf8")).values;

const clickMenu = ({ state }: FakeShell, menu: number, item: number) => {
  const entry = state.menu[menu]!;
  const chosen = "submenu" in entry && entry.submenu[item];
  if (chosen && "click" in chosen) chosen.click();
};

afterEach(async () => {
  await setMainLocale("en", createFakeShell().shell);
  // What is still written would bring the test's folder back.
  await filesSettled();
});

test("what comes before the page is ready waits, in order", async () => {
  const host = await start({ arguments: ["/songs/a.gp", "-x", "b.quavrelle"] });
  clickMenu(host, 0, 0);
  host.emit("open-document", "/songs/notes.txt");
  expect(host.window.sent).toEqual([]);
  host.notice(host.window, ipcChannels.appReady);
  expect(host.window.sent).toEqual([
    ["file:openPath", resolve("/songs/a.gp")],
    ["file:openPath", resolve("b.quavrelle")],
    ["menu:action", "file.new"],
    ["file:openPath", "/songs/notes.txt"],
  ]);
});

test("a file that is no song is named, once there is a window to say so", async () => {
  const { window, notice, shell } = await start({ arguments: ["/notes/b.mid"] });
  expect(shell.dialogs.message).not.toHaveBeenCalled();
  notice(window, ipcChannels.appReady);
  expect(shell.dialogs.message).toHaveBeenCalledWith(
    expect.objectContaining({ message: "“b.mid” is no song that Quavrelle can open." }),
  );
});

test("a second start brings the window forward and opens its files from its own folder", async () => {
  const { window, emit, notice, windows } = await start();
  notice(window, ipcChannels.appReady);
  emit("second-instance", ["song.gp"], "/other/folder");
  expect([window.focused, windows.length]).toEqual([true, 1]);
  expect(window.sent).toEqual([["file:openPath", resolve("/other/folder/song.gp")]]);
});

test.each(["", "/tmp/quavrelle-apart"])(
  "a refused start opens nothing, also on a folder of its own: %j",
  async (folder) => {
    vi.stubEnv("QUAVRELLE_USER_DATA", folder);
    const { shell, windows } = createFakeShell();
    shell.app.requestSingleInstance.mockResolvedValue(false);
    await startHost(shell, { pagesDirectory: "/pages", release: null });
    expect(shell.app.quit).toHaveBeenCalled();
    expect(windows).toEqual([]);
  },
);

test.each(["darwin", "linux"] as const)("with its last window the program ends: %s", async (platform) => {
  const host = await start({ platform });
  host.window.close();
  await expect.poll(() => host.state.ended).toBe(true);
});

test("a second start leads to a window, also when none is open", async () => {
  const host = await start();
  host.emit("second-instance", [], "/home");
  expect(host.window.focused).toBe(true);
  host.window.events.emit("closed");
  host.emit("second-instance", [], "/home");
  await expect.poll(() => host.windows[1]?.url).toBeTruthy();
});

test("unsaved changes: the page is asked, and cancelling a quit leaves everything running", async () => {
  const { window, request, notice, shell, state } = await start();
  await request(window, ipcChannels.appSetDirty, { dirty: true, title: "Song" });
  expect(window.title).toBe("● Song");

  shell.app.quit();
  expect(window.sent).toEqual([["window:closeRequest", undefined]]);
  notice(window, ipcChannels.windowCloseCancel);
  expect([window.destroyed, state.ended]).toEqual([false, false]);

  shell.app.quit();
  notice(window, ipcChannels.windowCloseConfirm);
  expect(window.destroyed).toBe(true);
  await expect.poll(() => state.ended).toBe(true);
});

test("a window that exports a file is asked before it closes, though the song is saved", async () => {
  const { window, request } = await start();
  await request(window, ipcChannels.appSetDirty, { dirty: false, isBusy: true, title: "Song" });
  window.close();
  expect([window.title, window.destroyed]).toEqual(["Song", false]);
  expect(window.sent).toEqual([["window:closeRequest", undefined]]);
});

test("a restart for a new version is off when the user stays", async () => {
  const fake = createFakeShell({ packaged: true });
  const updater = { check: vi.fn(), download: vi.fn(), quitAndInstall: vi.fn(), cancelRestart: vi.fn() };
  await startHost({ ...fake.shell, updater }, { pagesDirectory: "/pages", release: {} });
  await expect.poll(() => fake.windows).toHaveLength(1);
  fake.notice(fake.windows[0]!, ipcChannels.windowCloseCancel);
  expect(updater.cancelRestart).toHaveBeenCalled();
});

test("settings that a closing page has just sent are on disk when the program ends", async () => {
  const host = await start();
  const writes = Array.from({ length: 8 }, (_, index) =>
    host.request(host.window, ipcChannels.settingsSet, { key: `key${index}`, value: index }),
  );
  host.window.close();
  await expect.poll(() => host.state.ended).toBe(true);
  const values = await stored(host);
  expect(Object.keys(values)).toHaveLength(9);
  expect(values.windowBounds).toEqual({ x: 10, y: 20, width: 1280, height: 840, isMaximized: false });
  await Promise.all(writes);
});

test("the window comes back where it was, and a moved one is saved once", async () => {
  const first = createFakeShell();
  const bounds = { x: 30, y: 40, width: 1100, height: 800, isMaximized: true };
  await writeFile(
    join(first.shell.app.dataDirectory(), "settings.json"),
    JSON.stringify({ values: { windowBounds: bounds } }),
  );
  const { window, shell } = await start({ dataDirectory: first.shell.app.dataDirectory() });
  expect(window.options).toMatchObject({ x: 30, y: 40, width: 1100, height: 800, maximised: true });

  vi.useFakeTimers();
  for (const x of [50, 60, 70]) {
    window.bounds = { ...window.bounds, x };
    window.events.emit("bounds");
    vi.advanceTimersByTime(399);
  }
  vi.advanceTimersByTime(1);
  vi.useRealTimers();
  await filesSettled();
  const settings = await readFile(join(shell.app.dataDirectory(), "settings.json"), "utf8");
  expect(JSON.parse(settings).values.windowBounds.x).toBe(70);
});

test("the menu is built anew when the page speaks another language, and only then", async () => {
  const { state, notice, window } = await start();
  const english = state.menu;
  for (const locale of ["fr", "en"]) await notice(window, ipcChannels.appSetLocale, locale);
  expect(state.menu).toBe(english);
  notice(window, ipcChannels.appSetLocale, "ja");
  await expect.poll(() => state.menu).not.toBe(english);
  expect(mainTranslator().locale).toBe("ja");
});

test("what another program has written meanwhile is replaced only when the user says so", async () => {
  const { shell, window, request } = await start();
  const path = join(temporaryFolder(), "song.quavrelle");
  const save = (text: string) =>
    request(window, ipcChannels.fileWrite, { path, bytes: new TextEncoder().encode(text) });
  await writeFile(path, "opened");
  await request(window, ipcChannels.fileRead, { path });
  await utimes(path, 1, 1);
  expect(await save("mine")).toEqual({ path });
  expect(await save("mine again")).toEqual({ path });
  expect(shell.dialogs.message).not.toHaveBeenCalled();

  await writeFile(path, "theirs");
  shell.dialogs.message.mockResolvedValueOnce(1);
  expect(await save("newest")).toBeNull();
  expect(await readFile(path, "utf8")).toBe("theirs");
  // They write once more while the question stands: it comes again.
  shell.dialogs.message.mockImplementationOnce(async () => {
    await writeFile(path, "theirs, too");
    return 0;
  });
  shell.dialogs.message.mockResolvedValueOnce(1);
  expect(await save("newest")).toBeNull();
  expect(await readFile(path, "utf8")).toBe("theirs, too");
  // Opened again, with the answer that the changes be saved first.
  await request(window, ipcChannels.fileRead, { path });
  shell.dialogs.message.mockResolvedValueOnce(0);
  expect(await save("newest")).toEqual({ path });
  expect(await readFile(path, "utf8")).toBe("newest");
  expect(shell.dialogs.message).toHaveBeenCalledTimes(4);
});

test.each([
  ["as it was opened, with a date to come", "opened", 60, true],
  ["written since by another program", "theirs", -60, false],
])("work that a crash cut off is saved over its file: %s", async (_, content, age, isSaved) => {
  const first = await start();
  const path = join(temporaryFolder(), "song.quavrelle");
  await writeFile(path, "opened");
  await first.request(first.window, ipcChannels.fileRead, { path });
  await first.request(first.window, ipcChannels.recentAdd, { path, title: "" });
  const next = await start({ dataDirectory: first.shell.app.dataDirectory() });
  next.shell.dialogs.message.mockResolvedValue(1);
  await writeFile(path, content);
  const date = Date.now() / 1000 + age;
  await utimes(path, date, date);
  const bytes = new TextEncoder().encode("restored");
  const saved = await next.request(next.window, ipcChannels.fileWrite, { path, bytes });
  expect(saved).toEqual(isSaved ? { path } : null);
});

test("a file whose folder has gone is saved where the user then chooses, and nowhere else", async () => {
  const { shell, window, request } = await start();
  const folder = temporaryFolder();
  const share = join(folder, "share");
  await mkdir(share);
  const path = join(share, "song.quavrelle");
  await writeFile(path, "opened");
  await request(window, ipcChannels.fileRead, { path });
  const save = () => request(window, ipcChannels.fileWrite, { path, bytes: new TextEncoder().encode("new") });
  await rename(share, join(folder, "other"));
  shell.dialogs.message.mockResolvedValueOnce(1);
  expect(await save()).toBeNull();
  const elsewhere = { path: join(folder, "song.quavrelle") };
  shell.dialogs.saveFile.mockResolvedValueOnce(elsewhere as never);
  expect(await save()).toEqual(elsewhere);
  expect((await readdir(folder)).toSorted()).toEqual(["other", "song.quavrelle"]);

  // Deleted, and its folder is there: it belongs there.
  await rename(join(folder, "other"), share);
  await rm(path);
  expect(await save()).toEqual({ path });
});

test("a deleted song stays out of the list of recent files when another one is opened", async () => {
  const { window, request } = await start();
  const folder = temporaryFolder();
  const add = async (name: string) => {
    await writeFile(join(folder, name), "");
    const list = await request(window, ipcChannels.recentAdd, { path: join(folder, name), title: name });
    return (list as { title: string }[]).map(({ title }) => title);
  };
  expect(await add("a")).toEqual(["a"]);
  await rm(join(folder, "a"));
  expect(await add("b")).toEqual(["b"]);
});

test("an export that is cancelled before it stands leaves the old file", async () => {
  const { window, request, notice } = await start();
  const path = join(temporaryFolder(), "song.wav");
  await writeFile(path, "old");
  const write = (job: string) =>
    request(window, ipcChannels.fileWrite, { path, job, bytes: new TextEncoder().encode("new") });
  notice(window, ipcChannels.fileCancelWrite, "early");
  expect(await write("early")).toBeNull();
  const written = write("late");
  notice(window, ipcChannels.fileCancelWrite, "late");
  expect(await written).toBeNull();
  expect(await readFile(path, "utf8")).toBe("old");
  expect(await write("next")).toEqual({ path });
});

test("only files are read, and none that no page could hold", { tags: ["unix"] }, async () => {
  vi.spyOn(console, "error").mockImplementation(() => {});
  const { window, request } = await start();
  const folder = temporaryFolder();
  const read = (path: string) => request(window, ipcChannels.fileRead, { path });
  await symlink("/dev/zero", join(folder, "endless.gp"));
  await expect(read(join(folder, "endless.gp"))).rejects.toThrow("“endless.gp” is not a file.");
  execFileSync("mkfifo", [join(folder, "pipe.gp")]);
  await expect(read(join(folder, "pipe.gp"))).rejects.toThrow("is not a file");
  await expect(read(join(folder, "gone.gp"))).rejects.toThrow("“gone.gp” cannot be found.");
  await writeFile(join(folder, "huge.gp"), "");
  await truncate(join(folder, "huge.gp"), 513 * 1024 * 1024);
  await expect(read(join(folder, "huge.gp"))).rejects.toThrow(
    "“huge.gp” is too large. Songs have at most 512 MB.",
  );
});

test("exporting: an existing file stays unless it may be replaced, and a sandbox always asks", async () => {
  const host = await start();
  const path = join(host.shell.app.dataDirectory(), "song.mid");
  const bytes = new Uint8Array([1, 2]);
  const request = { path, bytes, filters: [], failIfExists: true };
  const exported = (from: FakeShell, window: FakeWindow) =>
    from.request(window, ipcChannels.fileExport, request);
  expect(await exported(host, host.window)).toEqual({ path, viaDialog: false });
  await expect(exported(host, host.window)).rejects.toThrow(`File already exists: ${path}`);
  const foreign = { ...request, path: "out/song.mid" };
  await expect(host.request(host.window, ipcChannels.fileExport, foreign)).rejects.toThrow("Not an absolute");

  vi.stubEnv("QUAVRELLE_SANDBOX", "1");
  const sandboxed = await start();
  expect(await exported(sandboxed, sandboxed.window)).toBeNull();
  expect(sandboxed.shell.dialogs.saveFile).toHaveBeenCalledWith(sandboxed.window, {
    defaultPath: "song.mid",
    filters: [],
  });
});

test("only a document window is answered", async () => {
  const host = await start();
  const stranger = await host.shell.createWindow({ width: 1, height: 1 });
  await expect(host.request(stranger, ipcChannels.settingsGetAll)).rejects.toThrow("Not a document window");
});

test("recording needs the user's leave, at once", async () => {
  const { request, window, state } = await start();
  expect(state.allowed("media", ["audio"])).toBe(false);
  await request(window, ipcChannels.audioInputSetEnabled, true);
  expect(state.allowed("media", ["audio"])).toBe(true);
});

test.each([{}, { packaged: true }, { packaged: true, store: "mac" as const }])(
  "without an address for it, usage data is neither kept nor offered: %j",
  async (given) => {
    const { request, notice, window, shell } = await start(given);
    notice(window, ipcChannels.telemetryRecord, { name: "file.open", props: { kind: "new" } });
    expect(await request(window, ipcChannels.telemetryControl, { action: "status" })).toEqual({
      available: false,
      enabled: false,
      showNotice: false,
    });
    expect((await readdir(shell.app.dataDirectory())).filter((name) => name.startsWith("telemetry"))).toEqual(
      [],
    );
  },
);

test("printing sends the pages of the PDF, and a dismissed dialog is no failure", async () => {
  const host = await start();
  const pages = { partials: 2, pages: 2, printsEngraveFooter: false };
  const page = createFakePage(pages, { pdf: "/Type /Pages /Type /Page /Type/Page" });
  host.state.hidden = page;
  const options = { paper: "letter", landscape: true, includePageNumbers: true, tracks: "all" };
  const request = { modelJson: "{}", options, defaultBaseName: "Song" };
  const print = () => host.request(host.window, ipcChannels.pdfPrint, request);

  expect(await print()).toEqual({ canceled: false });
  const job = {
    title: "Song",
    pdf: await page.printToPdf.mock.results[0]!.value,
    pageSize: "Letter",
    landscape: true,
  };
  expect(host.window.print).toHaveBeenCalledWith(job);
  expect(page.printToPdf).toHaveBeenCalledWith(
    expect.objectContaining({
      pageSize: "Letter",
      landscape: true,
      footer: expect.stringContaining("totalPages"),
    }),
  );
  host.window.print.mockResolvedValue({ ok: false, reason: "Print job canceled" });
  expect(await print()).toEqual({ canceled: true });
  host.window.print.mockResolvedValue({ ok: false });
  await expect(print()).rejects.toThrow("The system could not print.");

  expect(await host.request(host.window, ipcChannels.pdfExport, request)).toEqual({
    path: null,
    pageCount: 2,
  });
  page.callHook.mockResolvedValue({ ...pages, pages: 3 } as never);
  const another = { ...request, modelJson: "[]" };
  await expect(host.request(host.window, ipcChannels.pdfExport, another)).rejects.toThrow(
    "PDF page count does not match the layout: engraved 3 but the PDF has 2",
  );
  // The same pages were asked for four times, and made once.
  expect(page.printToPdf).toHaveBeenCalledTimes(2);

  page.callHook.mockResolvedValue(pages as never);
  host.notice(host.window, ipcChannels.pdfPrepare, request);
  await vi.waitFor(() => expect(page.printToPdf).toHaveBeenCalledTimes(3));
  expect(page.destroy).toHaveBeenCalledTimes(1);
  host.notice(host.window, ipcChannels.pdfPrepare, null);
  await vi.waitFor(() => expect(page.destroy).toHaveBeenCalledTimes(2));
});
