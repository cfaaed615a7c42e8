import { afterEach, expect, onTestFinished, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import type { ShellTexts } from "../api.ts";
import { type Folder, type FrameAnswers, NO_ANSWER, UNFIT_NAME } from "./contract.ts";
import { askFile } from "./file-dialog.ts";
import "./frame.css";

afterEach(() => document.body.replaceChildren());

const texts = new Proxy({}, { get: (_, name) => String(name) }) as ShellTexts;

/** Asks for a place to save "song.pdf" on a disk with one empty folder. */
const askPlace = (disk: Partial<FrameAnswers>) =>
  askFile(
    { purpose: "save", folder: "", name: "song.pdf", filters: [{ name: "PDF", extensions: ["pdf"] }] },
    texts,
    {
      listFolder: async (path: string) => ({ path, trail: [], entries: [] }),
      places: async () => [],
      ...disk,
    } as FrameAnswers,
  );

/** However busy the machine is, one key then follows the other at once. */
const stopClock = () => {
  const clock = vi.spyOn(performance, "now").mockReturnValue(performance.now());
  onTestFinished(() => clock.mockRestore());
};

const dialogs = () => Array.from(document.querySelectorAll("dialog"), (dialog) => dialog.ariaLabel);

test.each([
  ["typed over the name", "riff", "riff.pdf"],
  ["typed with its extension", "riff.pdf", "riff.pdf"],
  ["typed with another one", "riff.final", "riff.final.pdf"],
  ["left as it was offered", "", "song.pdf"],
])("a name to save under, %s", async (_, typed, name) => {
  const resolveFile = vi.fn(async (place: { name: string }) => ({
    path: place.name,
    exists: false,
    isFolder: false,
  }));
  const answer = askPlace({ resolveFile });
  // This one ends a word of Japanese.
  const enter = { key: "Enter", isComposing: true, bubbles: true };
  document.activeElement!.dispatchEvent(new KeyboardEvent("keydown", enter));
  expect(resolveFile).not.toHaveBeenCalled();
  await userEvent.keyboard(`${typed}{Enter}`);
  expect(await answer).toBe(name);
});

test("the name stays in sight in a window that is too low for the dialog", async () => {
  const { innerWidth, innerHeight } = window;
  onTestFinished(() => page.viewport(innerWidth, innerHeight));
  await page.viewport(700, 360);
  void askPlace({ listFolder: async (path) => ({ path, trail: [{ name: "Songs", path }], entries: [] }) });
  await expect.element(page.getByRole("button", { name: "Songs" })).toBeInViewport();
  await expect.element(page.getByRole("textbox")).toBeInViewport();
});

test("a new folder is made once, and the next Enter saves there", async () => {
  stopClock();
  const makeFolder = vi.fn(async ({ name }: { name: string }) => `/${name}`);
  const resolveFile = async ({ folder, name }: { folder: string; name: string }) => ({
    path: `${folder}/${name}`,
    exists: false,
    isFolder: false,
  });
  const answer = askPlace({ makeFolder, resolveFile });
  await page.getByRole("button", { name: "newFolder" }).click();
  await userEvent.keyboard("riffs{Enter}{Enter}");
  expect(makeFolder).toHaveBeenCalledOnce();
  expect(dialogs()).toEqual(["saveTitle"]);
  await userEvent.keyboard("a{Enter}");
  expect(await answer).toBe("/riffs/a.pdf");
});

test("Enter pressed twice on a name that exists asks one question", async () => {
  stopClock();
  let answerDisk = () => {};
  const resolveFile = vi.fn(
    ({ name }: { name: string }) =>
      new Promise<{ path: string; exists: boolean; isFolder: boolean }>((resolve) => {
        answerDisk = () => resolve({ path: name, exists: true, isFolder: false });
      }),
  );
  void askPlace({ resolveFile });
  await userEvent.keyboard("{Enter}{Enter}");
  expect(resolveFile).toHaveBeenCalledOnce();
  answerDisk();
  await expect.poll(dialogs).toEqual(["saveTitle", "replaceTitle"]);
  await userEvent.keyboard("{Enter}");
  expect(dialogs()).toHaveLength(2);
});

test("a double click on a folder opens it and no more, and a typed name is for a file there", async () => {
  const entry = (name: string, isFolder: boolean) => ({ name, isFolder, changed: 0 });
  const listFolder = async (path: string) => ({
    path,
    trail: [],
    entries: path === "" ? [entry("riffs", true)] : [entry("old.pdf", false)],
  });
  const resolveFile = async ({ folder, name }: { folder: string; name: string }) => ({
    path: `${folder}/${name}`,
    exists: name === "old.pdf",
    isFolder: false,
  });
  const answer = askPlace({ listFolder, resolveFile });
  await page.getByRole("option", { name: "riffs" }).dblClick();
  await expect.element(page.getByRole("option", { name: "old.pdf" })).toBeVisible();
  expect(dialogs()).toEqual(["saveTitle"]);
  await userEvent.keyboard("new{Enter}");
  expect(await answer).toBe("/riffs/new.pdf");
});

test("a song is saved in the folder that was chosen last, or nowhere", async () => {
  stopClock();
  let answerDisk = (_isOpened: boolean) => {};
  const slow = { name: "slow", isFolder: true, changed: 0 };
  const listFolder = (path: string) =>
    new Promise<Folder>((resolve, reject) => {
      const answer = () => resolve({ path, trail: [], entries: [slow] });
      if (path === "") answer();
      else answerDisk = (isOpened) => (isOpened ? answer() : reject(new Error("gone")));
    });
  const resolveFile = vi.fn(async ({ folder, name }: { folder: string; name: string }) => ({
    path: `${folder}/${name}`,
    exists: false,
    isFolder: false,
  }));
  const answer = askPlace({ listFolder, resolveFile });
  const choose = () => page.getByRole("option", { name: "slow" }).click();
  const told = () => expect.element(page.getByRole("alert")).toHaveTextContent("gone");
  // Whether Enter comes before the disk's answer or after it.
  await choose();
  await userEvent.keyboard("{Enter}");
  answerDisk(false);
  await told();
  await choose();
  answerDisk(false);
  await told();
  await userEvent.keyboard("{Enter}");
  await told();
  expect(resolveFile).not.toHaveBeenCalled();
  await choose();
  await userEvent.keyboard("{Enter}");
  answerDisk(true);
  expect(await answer).toBe("/slow/song.pdf");
});

test.each([
  ["counts on", 4],
  ["begins anew", 1],
])("two double clicks choose the file behind a folder where the browser %s", async (_, fourth) => {
  const entry = (name: string, isFolder: boolean) => ({ name, isFolder, changed: 0 });
  const listFolder = async (path: string) => ({
    path,
    trail: [],
    entries: [path === "" ? entry("riffs", true) : entry("old.pdf", false)],
  });
  const resolveFile = async ({ name }: { name: string }) => ({ path: name, exists: false, isFolder: false });
  const answer = askPlace({ listFolder, resolveFile });
  const click = (name: string, ...details: number[]) => {
    const row = page.getByRole("option", { name }).element();
    for (const detail of details) row.dispatchEvent(new MouseEvent("click", { detail }));
  };
  await expect.element(page.getByRole("option", { name: "riffs" })).toBeVisible();
  click("riffs", 1);
  await expect.element(page.getByRole("option", { name: "old.pdf" })).toBeVisible();
  click("old.pdf", 2, 3, fourth);
  expect(await answer).toBe("old.pdf");
});

test("the second half of the double click that has opened the dialog chooses nothing", async () => {
  const entries = [{ name: "old.pdf", isFolder: false, changed: 0 }];
  void askPlace({ listFolder: async (path) => ({ path, trail: [], entries }) });
  const row = page.getByRole("option", { name: "old.pdf" });
  await expect.element(row).toBeVisible();
  row.element().dispatchEvent(new MouseEvent("click", { detail: 2 }));
  expect(document.activeElement).toHaveProperty("value", "song.pdf");
});

test("Enter asks a drive again that has not answered, and saves there once it does", async () => {
  stopClock();
  const entries = [{ name: "disk", isFolder: true, changed: 0 }];
  let patience = 3;
  const listFolder = async (path: string) => {
    if (path !== "" && --patience > 0) throw new Error(NO_ANSWER);
    return { path, trail: [], entries };
  };
  const resolveFile = async ({ folder, name }: { folder: string; name: string }) => ({
    path: `${folder}/${name}`,
    exists: false,
    isFolder: false,
  });
  const answer = askPlace({ listFolder, resolveFile });
  await page.getByRole("option", { name: "disk" }).click();
  await userEvent.keyboard("{Enter}");
  expect(dialogs()).toEqual(["saveTitle"]);
  await userEvent.keyboard("{Enter}");
  expect(await answer).toBe("/disk/song.pdf");
});

test("a song is saved at once in the folder that was offered, however long its list takes", async () => {
  const resolveFile = async ({ name }: { name: string }) => ({ path: name, exists: false, isFolder: false });
  const answer = askPlace({ listFolder: () => new Promise<Folder>(() => {}), resolveFile });
  await userEvent.keyboard("{Enter}");
  expect(await answer).toBe("song.pdf");
});

test("a whole path can be typed, whatever has become of the folder that was chosen", async () => {
  const entries = [{ name: "disk", isFolder: true, changed: 0 }];
  const listFolder = async (path: string) => {
    if (path !== "") throw new Error(NO_ANSWER);
    return { path, trail: [], entries };
  };
  const resolveFile = vi.fn(async ({ name }: { name: string }) => ({
    path: name,
    exists: false,
    isFolder: false,
  }));
  const answer = askPlace({ listFolder, resolveFile });
  await page.getByRole("option", { name: "disk" }).click();
  await expect.element(page.getByRole("alert")).toHaveTextContent("noAnswer");
  // That is a name, except on Windows.
  await userEvent.keyboard("\\riff{Enter}");
  expect(resolveFile).not.toHaveBeenCalled();
  (document.activeElement as HTMLInputElement).select();
  await userEvent.keyboard("/home/riff{Enter}");
  expect(await answer).toBe("/home/riff");
});

test("a file in the list is chosen there, also while another folder is on its way", async () => {
  const entry = (name: string, isFolder: boolean) => ({ name, isFolder, changed: 0 });
  const entries = [entry("slow", true), entry("old.pdf", false)];
  const listFolder = (path: string) =>
    path === "" ? Promise.resolve({ path, trail: [], entries }) : new Promise<Folder>(() => {});
  const resolveFile = async ({ name }: { name: string }) => ({ path: name, exists: false, isFolder: false });
  const answer = askPlace({ listFolder, resolveFile });
  await page.getByRole("option", { name: "slow" }).click();
  await page.getByRole("option", { name: "old.pdf" }).click();
  await userEvent.keyboard("{Enter}");
  expect(await answer).toBe("old.pdf");
});

test("a new folder is made in the one that was chosen last, also while that is on its way", async () => {
  stopClock();
  const entries = [{ name: "slow", isFolder: true, changed: 0 }];
  const listFolder = (path: string) =>
    path === "/riffs/slow"
      ? new Promise<Folder>(() => {})
      : Promise.resolve({ path, trail: [{ name: path, path }], entries });
  const makeFolder = async ({ folder, name }: { folder: string; name: string }) => {
    if (name === "aux") throw new Error(UNFIT_NAME);
    return `${folder}/${name}`;
  };
  const resolveFile = async ({ folder, name }: { folder: string; name: string }) => ({
    path: `${folder}/${name}`,
    exists: false,
    isFolder: false,
  });
  const answer = askPlace({ listFolder, makeFolder, resolveFile });
  const make = async (name: string) => {
    await page.getByRole("button", { name: "newFolder" }).click();
    await userEvent.keyboard(`${name}{Enter}`);
  };
  // What failed is over.
  await make("aux");
  await expect.element(page.getByRole("alert")).toHaveTextContent("unfitName");
  await make("riffs");
  await expect.element(page.getByRole("button", { name: "/riffs" })).toBeVisible();
  await page.getByRole("option", { name: "slow" }).click();
  await make("live");
  await userEvent.keyboard("a{Enter}");
  expect(await answer).toBe("/riffs/slow/live/a.pdf");
});

test("whoever has no patience with a folder saves in another, and only when they say so", {
  timeout: 15_000,
}, async () => {
  stopClock();
  const entries = ["slow", "riffs"].map((name) => ({ name, isFolder: true, changed: 0 }));
  const listFolder = (path: string) =>
    path === "/slow"
      ? new Promise<Folder>(() => {})
      : Promise.resolve({ path, trail: [{ name: path, path }], entries });
  const resolveFile = vi.fn(async ({ folder, name }: { folder: string; name: string }) => ({
    path: `${folder}/${name}`,
    exists: false,
    isFolder: false,
  }));
  const answer = askPlace({ listFolder, resolveFile });
  await page.getByRole("option", { name: "slow" }).click();
  await userEvent.keyboard("{Enter}");
  await page.getByRole("option", { name: "riffs" }).click();
  await expect.element(page.getByRole("button", { name: "/riffs" })).toBeVisible();
  expect(resolveFile).not.toHaveBeenCalled();
  await userEvent.keyboard("{Enter}");
  expect(await answer).toBe("/riffs/song.pdf");
});

test.each(["riffs/", ".."])(
  "a typed folder is opened, and the next Enter saves there under the name that was offered: %s",
  async (typed) => {
    stopClock();
    const listFolder = async (path: string) => ({ path, trail: [{ name: path, path }], entries: [] });
    const resolveFile = async ({ folder, name }: { folder: string; name: string }) => ({
      path: `${folder}/${name}`,
      exists: name === typed,
      isFolder: name === typed,
    });
    const answer = askPlace({ listFolder, resolveFile });
    await userEvent.keyboard(`${typed}{Enter}`);
    await expect.element(page.getByRole("button", { name: typed })).toBeVisible();
    await userEvent.keyboard("{Enter}");
    expect(await answer).toBe(`/${typed}/song.pdf`);
  },
);

test("a folder that the keys have opened is saved in by the next Enter", async () => {
  stopClock();
  const entries = [{ name: "riffs", isFolder: true, changed: 0 }];
  const listFolder = async (path: string) => ({ path, trail: [{ name: path, path }], entries });
  const resolveFile = async ({ folder, name }: { folder: string; name: string }) => ({
    path: `${folder}/${name}`,
    exists: false,
    isFolder: false,
  });
  const answer = askPlace({ listFolder, resolveFile });
  await expect.element(page.getByRole("option", { name: "riffs" })).toBeVisible();
  await userEvent.keyboard("{ArrowDown}{Enter}");
  await expect.element(page.getByRole("button", { name: "/riffs" })).toBeVisible();
  await userEvent.keyboard("{Enter}");
  expect(await answer).toBe("/riffs/song.pdf");
});
