/*
 * Drives the mounted window like a user, then reads the stores to see what became of the song and
 * the start screen. Opening has two stages: the song is read first, and over unsaved changes a
 * question then waits on the page until a button answers it.
 */
import { song } from "@quavrelle/model/testing";
import { act } from "react";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { page } from "vitest/browser";
import { type FakeHost, mountWindow } from "../app/testing/mount-window.tsx";
import { scoreStore } from "../editing/index.ts";
import { retitle } from "../editing/testing/edited.ts";
import { windowStore } from "../state/index.ts";
import { saveDocument } from "./documents.ts";
import { openPath, openSample } from "./open.ts";

let host: FakeHost;
let unmount: () => Promise<void>;
beforeEach(async () => {
  vi.spyOn(console, "info").mockImplementation(() => {});
  ({ host, unmount } = await mountWindow(null));
});
afterEach(async () => {
  await unmount();
  vi.restoreAllMocks();
});

const isOpen = (title: string) =>
  vi.waitFor(() => expect(scoreStore.getState().model.title).toBe(title), { timeout: 20_000 });

test("a sample opens as a new song, untouched by what was made of it before", async () => {
  await act(async () => {
    await page.getByRole("button", { name: "Lágrima" }).click();
    await isOpen("Lágrima");
  });
  expect(scoreStore.getState()).toMatchObject({ dirty: false, filePath: null });
  expect(windowStore.getState().isStartScreen).toBe(false);

  await act(async () => void scoreStore.apply(retitle("My tears")));
  // This ends with the question still open, since `confirmReplace` is not awaited; the old title
  // shows that nothing was replaced yet.
  await act(() => openSample("lagrima"));
  expect(scoreStore.getState().model.title).toBe("My tears");
  const dontSave = page.getByRole("button", { name: "Don’t Save" });
  await expect.element(dontSave).toBeVisible();
  await act(() => dontSave.click());
  await isOpen("Lágrima");
});

test("a sample that is not there leaves the window as it was", async () => {
  // An unknown id returns before `confirmReplace`, so no song takes the start screen's place.
  await act(() => openSample("nocturne"));
  await expect.element(page.getByRole("alert")).toHaveTextContent("Sample score not found: nocturne");
  expect(windowStore.getState().isStartScreen).toBe(true);
});

test("a file that is opened again after its changes were saved shows them", async () => {
  const path = "/song.quavrelle";
  await saveDocument(song("w"), path, { scoreViewMode: "multi" });
  await act(() => openPath(path));
  await act(async () => void scoreStore.apply(retitle("Changed")));
  // Once "Save" is the answer, `savesDone()` differs from the number noted before the read, so
  // `showAsItIsNow` reads the path again.
  await act(() => openPath(path));
  await act(() => page.getByRole("button", { name: "Save", exact: true }).last().click());
  // The title was "Changed" before the save too, so it is the emptied undo stack that tells of the
  // new load.
  await vi.waitFor(() => expect(scoreStore.getState().undoStack).toEqual([]), { timeout: 20_000 });
  expect(host.files.get(path)).toContain("Changed");
  expect(scoreStore.getState()).toMatchObject({ dirty: false, model: { title: "Changed" } });
});
