/*
 * Drives autosave through the score store and a fake bridge, on a fake clock, and checks which
 * keys get written and cleared. An edit travels from the store to a timer or window event, then
 * through `heardSong()` to the bridge. Every test begins with an unchanged song open at A and
 * autosave running. The state inside `autosave.ts` outlives a test, but starting autosave resets
 * all of it except the written keys.
 */
import type { EditCommand } from "@quavrelle/model";
import { song } from "@quavrelle/model/testing";
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { documentKeyForPath, scoreStore } from "../editing/index.ts";
import { retitle } from "../editing/testing/edited.ts";
import { type FakeBridge, installFakeBridge } from "../editing/testing/fake-bridge.ts";
import { keepLiveEdits, setLiveMix } from "../sound/index.ts";
import { playbackStore, windowStore } from "../state/index.ts";
import { discardAutosave, flushAutosave, startAutosave } from "./autosave.ts";
import { autosaveSettled } from "./autosave-requests.ts";
import { listRecoveries } from "./recoveries.ts";
import { saveBeforeClosing, saveOpenDocument } from "./save.ts";

/**
 * The tempo goes in unchecked, so a test can put a song with errors into the store.
 */
const setTempo =
  (tempoBpm: number): EditCommand =>
  ({ model, selection }) => ({ model: { ...model, tempoBpm }, selection, label: "command.tempoChange" });

const A = "/a.quavrelle";
const B = "/b.quavrelle";
const keyA = documentKeyForPath(A);
const keyB = documentKeyForPath(B);

let bridge: FakeBridge;
let stop: () => void;

beforeEach(async () => {
  vi.useFakeTimers();
  vi.stubGlobal("window", new EventTarget());
  bridge = installFakeBridge();
  await listRecoveries();
  // The song is opened before autosave starts, which therefore doesn't take this for the
  // replacement of a document with unsaved changes.
  scoreStore.replaceDocument(song("w"), { filePath: A });
  stop = startAutosave();
});
afterEach(async () => {
  stop();
  await vi.runAllTimersAsync();
  vi.useRealTimers();
});

/**
 * Far more than the pause of 2 seconds after an edit, so one tick is enough to get an edit
 * written.
 */
const tick = () => vi.advanceTimersByTimeAsync(30_000);

test("unsaved changes are written once, and cleared by a save", async () => {
  await tick();
  expect(bridge.autosaveWrites).toEqual([]);
  scoreStore.apply(retitle("1"));
  await tick();
  // The second tick finds the same song and key in `settled` and writes nothing. The blur below
  // adds no write for the same reason, while the pagehide writes the new title without waiting for
  // a timer.
  await tick();
  expect(bridge.autosaveWrites).toEqual([keyA]);
  window.dispatchEvent(new Event("blur"));
  scoreStore.apply(retitle("2"));
  window.dispatchEvent(new Event("pagehide"));
  await autosaveSettled();
  expect(bridge.autosaveWrites).toEqual([keyA, keyA]);
  await saveOpenDocument();
  await autosaveSettled();
  expect([...bridge.autosaves.keys()]).toEqual([]);
});

test("a pause in typing is enough, and what is set while the song plays is kept, too", async () => {
  scoreStore.apply(retitle("1"));
  await vi.advanceTimersByTimeAsync(1500);
  scoreStore.apply(retitle("2"));
  // The second edit restarted the pause of 2000 ms. At 3000 ms only 1500 have passed since then;
  // the next 600 make it 2100.
  await vi.advanceTimersByTimeAsync(1500);
  expect(bridge.autosaveWrites).toEqual([]);
  await vi.advanceTimersByTimeAsync(600);
  expect(bridge.autosaveWrites).toEqual([keyA]);

  onTestFinished(keepLiveEdits());
  playbackStore.setIsPlaying(true);
  // The song is still dirty, as an autosave doesn't change that, and what gets written is
  // `heardSong()`, so the volume set during playback is in it.
  setLiveMix(0, { volume: 3 });
  await tick();
  playbackStore.setIsPlaying(false);
  expect(JSON.parse(bridge.autosaves.get(keyA)!).model.tracks[0].volume).toBe(3);
});

test("an autosave that fails is told of once, and again at the first failure after the song was saved", async () => {
  vi.spyOn(console, "error").mockImplementation(() => {});
  vi.spyOn(globalThis.quavrelle!.autosave, "write").mockRejectedValue(new Error("The disk is full."));
  // The second round shows that a save takes the complaint back. Without that, the first failure
  // of title 2 would be as silent as that of "1 goes on".
  for (const title of ["1", "2"]) {
    scoreStore.apply(retitle(title));
    await tick();
    expect(windowStore.getState().error).toBe("Autosave failed: The disk is full.");
    windowStore.setState({ error: null });
    scoreStore.apply(retitle(`${title} goes on`));
    await tick();
    expect(windowStore.getState().error).toBeNull();
    await saveOpenDocument();
  }
});

test("a song with errors is skipped with one line, told of once, and written again once repaired", async () => {
  const warn = vi.spyOn(console, "warn").mockImplementation(() => {});
  scoreStore.apply(setTempo(-1));
  await tick();
  // After a validation error `settled` keeps the song, unlike after a failed write, so this tick
  // neither tries nor warns again.
  await tick();
  expect(warn.mock.calls).toEqual([[expect.stringMatching(/^\[autosave\] skipped: the song has errors/)]]);
  expect(bridge.autosaveWrites).toEqual([]);
  expect(windowStore.getState().error).toMatch(/^Autosave failed: .*tempo/i);
  windowStore.setState({ error: null });
  // Another model means another attempt, which fails too, but the user was already told and the
  // complaint still stands.
  scoreStore.apply(setTempo(-2));
  await tick();
  expect(windowStore.getState().error).toBeNull();
  scoreStore.apply(setTempo(90));
  await tick();
  expect(bridge.autosaveWrites).toEqual([keyA]);
  warn.mockRestore();
});

test.each([
  ["saved again", () => saveOpenDocument()],
  ["autosaved under the new name", () => tick()],
])("an edit during Save As leaves no autosave under the old name once it is %s", async (_, settle) => {
  scoreStore.apply(retitle("1"));
  await tick();
  bridge.chosenPath = B;
  const disk = bridge.hold();
  const save = saveOpenDocument({ saveAs: true });
  await vi.advanceTimersByTimeAsync(1);
  // This edit lands while the disk holds the save, so it isn't part of what goes to B and the song
  // stays dirty there.
  scoreStore.apply(retitle("2"));
  disk.release();
  await save;
  expect(scoreStore.getState()).toMatchObject({ filePath: B, dirty: true });
  // Until the late edit is saved or autosaved under B, the old key stays among `formerKeys`.
  // Clearing it sooner would leave a moment with no autosave at all.
  expect(bridge.autosaves.has(keyA)).toBe(true);
  await settle();
  await autosaveSettled();
  expect(bridge.autosaves.has(keyA)).toBe(false);
  // Saved again, the song is no longer dirty and B has no autosave either. After a tick it is
  // still dirty, and B has one.
  expect(bridge.autosaves.has(keyB)).toBe(scoreStore.getState().dirty);
});

test("closing after a save waits until the autosave is cleared", async () => {
  scoreStore.apply(retitle("1"));
  const disk = bridge.hold();
  // The disk is held already, so this autosave is still on its way when closing begins.
  await tick();
  const closing = saveBeforeClosing(async () => (await saveOpenDocument()) !== null);
  disk.release();
  expect(await closing).toBe(true);
  expect([...bridge.autosaves.keys()]).toEqual([]);
});

test("an edit that lands while closing waits for the autosave is saved too", async () => {
  scoreStore.apply(retitle("1"));
  await tick();
  // The edit comes 500 ms into the clear, within the 2 seconds that `autosaveSettled` waits at
  // most. The mock works once only: if later clears edited the song as well, each save could bring
  // another change.
  vi.spyOn(globalThis.quavrelle!.autosave, "clear").mockImplementationOnce(async () => {
    await new Promise((resolve) => setTimeout(resolve, 500));
    scoreStore.apply(retitle("late"));
  });
  const closing = saveBeforeClosing(async () => (await saveOpenDocument()) !== null);
  await vi.advanceTimersByTimeAsync(500);
  expect(await closing).toBe(true);
  expect(bridge.files.get(A)).toContain("late");
});

test("replacing a document keeps its autosave when it had changes; discarding removes it for good", async () => {
  scoreStore.apply(retitle("1"));
  await flushAutosave();
  scoreStore.replaceDocument(song("w"), { filePath: B });
  await autosaveSettled();
  expect([...bridge.autosaves.keys()]).toEqual([keyA]);

  scoreStore.apply(retitle("2"));
  await flushAutosave();
  await discardAutosave(keyB);
  // The song is still dirty. Only `settled`, which the discard set to this song and key, keeps it
  // from being written back; the next edit makes a new model and so ends that.
  await tick();
  expect(bridge.autosaves.has(keyB)).toBe(false);
  scoreStore.apply(retitle("3"));
  await tick();
  expect(bridge.autosaves.has(keyB)).toBe(true);
});

test("after a crash the song in memory is still written, and a dead disk holds nobody up", async () => {
  // With the timers and listeners gone, only the flush itself can write.
  stop();
  scoreStore.apply(retitle("last words"));
  await flushAutosave();
  expect(bridge.autosaves.get(keyA)).toContain("last words");

  scoreStore.apply(retitle("more"));
  const disk = bridge.hold();
  const flush = flushAutosave();
  // The held disk never answers, so the flush ends by its time limit of 2000 ms.
  await vi.advanceTimersByTimeAsync(2000);
  await flush;
  disk.release();
});
