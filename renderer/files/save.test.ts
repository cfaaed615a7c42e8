/*
 * Checks what overlapping, hanging, dismissed and failed saves do to the file and to the store's
 * path and unsaved mark. Each test starts from a dirty song at "/one.quavrelle" on a new fake
 * bridge. The tests about timing hold a write, ask for the save, wait until it has begun, change
 * the store and then release the write. That order matters, because a save reads its song only
 * when its turn comes.
 */
import { createPresetSong } from "@quavrelle/model";
import { song } from "@quavrelle/model/testing";
import { beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { scoreStore } from "../editing/index.ts";
import { retitle } from "../editing/testing/edited.ts";
import { type FakeBridge, installFakeBridge } from "../editing/testing/fake-bridge.ts";
import { keepLiveEdits, pedalboardStore, setLiveMix } from "../sound/index.ts";
import { playbackStore } from "../state/index.ts";
import { saveBeforeClosing, saveOpenDocument } from "./save.ts";

const titleIn = (text: string | undefined) => text && JSON.parse(text).model.title;

/**
 * Promise steps that are already due run before a timer does, so a save asked for just before has
 * taken its song by the time this resolves.
 */
const writeStarted = () => new Promise((resolve) => setTimeout(resolve));

let bridge: FakeBridge;
beforeEach(() => {
  bridge = installFakeBridge();
  scoreStore.replaceDocument(createPresetSong("standard", { title: "one", trackName: "G" }), {
    filePath: "/one.quavrelle",
    dirty: true,
  });
});

test("a save that ends after New leaves the new document without a path", async () => {
  const disk = bridge.hold();
  const save = saveOpenDocument();
  await writeStarted();
  // This gives the store another document instance. The save still resolves with its path, but no
  // longer marks anything in the store.
  scoreStore.replaceDocument(song("w"), { dirty: true });
  disk.release();
  expect(await save).toMatchObject({ path: "/one.quavrelle" });
  expect(scoreStore.getState()).toMatchObject({ filePath: null, dirty: true });
});

test("a save during a save follows it and writes what is newest", async () => {
  const slowWrite = bridge.hold();
  const first = saveOpenDocument();
  await writeStarted();
  // The first write stays on its own hold; this one is released at once, so the second save isn't
  // held up.
  bridge.hold().release();
  scoreStore.apply(retitle("two"));
  const second = saveOpenDocument();
  await writeStarted();
  slowWrite.release();
  await Promise.all([first, second]);
  expect(titleIn(bridge.files.get("/one.quavrelle"))).toBe("two");
  expect(scoreStore.getState().dirty).toBe(false);
});

test("while a disk hangs, the song can be saved elsewhere, and stays there", async () => {
  const deadDisk = bridge.hold();
  const hanging = saveOpenDocument();
  await writeStarted();
  bridge.hold().release();
  bridge.chosenPath = "/elsewhere.quavrelle";
  // A save that asks for a place waits only for earlier questions, so it passes the hanging write.
  // It also becomes the last save, and the plain save below queues behind it instead of the dead
  // disk.
  await saveOpenDocument({ saveAs: true });
  scoreStore.apply(retitle("two"));
  await saveOpenDocument();
  expect(titleIn(bridge.files.get("/elsewhere.quavrelle"))).toBe("two");
  // The late save has a lower number than the two that are done, and its path is no longer the
  // document's, so it must not mark the store.
  deadDisk.release();
  await hanging;
  expect(scoreStore.getState()).toMatchObject({ filePath: "/elsewhere.quavrelle", dirty: false });
});

test("who dismisses the question for a place isn't asked again for keys pressed meanwhile", async () => {
  const ask = vi.spyOn(globalThis.quavrelle!.dialog, "saveFile");
  const saveAs = () => saveOpenDocument({ saveAs: true });
  // Both are numbered before either runs. The first dismissal covers every number given out so
  // far, so the second returns null without asking; the later call has a higher number and asks
  // again.
  expect(await Promise.all([saveAs(), saveAs()])).toEqual([null, null]);
  expect(ask).toHaveBeenCalledTimes(1);
  bridge.chosenPath = "/two.quavrelle";
  expect(await saveAs()).toMatchObject({ path: "/two.quavrelle" });
});

test("closing saves again what was edited during the write", async () => {
  const disk = bridge.hold();
  // The first round writes "one" and leaves the store dirty because of the late edit, so the loop
  // saves once more.
  const closing = saveBeforeClosing(async () => (await saveOpenDocument()) !== null);
  await writeStarted();
  scoreStore.apply(retitle("late"));
  disk.release();
  expect(await closing).toBe(true);
  expect(titleIn(bridge.files.get("/one.quavrelle"))).toBe("late");
});

test("a failed save stops neither the next one nor loses the unsaved mark", async () => {
  const { model } = scoreStore.getState();
  scoreStore.replaceDocument({ ...model, tempoBpm: -1 }, { filePath: "/one.quavrelle", dirty: true });
  await expect(saveOpenDocument()).rejects.toMatchObject({
    code: "unsavable-document",
    message: expect.stringContaining("impossible to open: [invalid-tempo]"),
  });
  expect(scoreStore.getState().dirty).toBe(true);
  expect(bridge.files.size).toBe(0);
  // Puts the valid model back as an edit. The rejected save must not have blocked the queue.
  scoreStore.apply(({ selection }) => ({ model, selection, label: "command.tempoChange" }));
  expect(await saveOpenDocument()).toMatchObject({ path: "/one.quavrelle" });
});

test("volumes and pedals that are set while the song plays are unsaved until they are saved with it", async () => {
  const stopKeeping = keepLiveEdits();
  onTestFinished(stopKeeping);
  await saveOpenDocument();
  playbackStore.setIsPlaying(true);
  setLiveMix(0, { volume: 3 });
  pedalboardStore.setLivePedalboard({ kind: "song", sound: "cleanGuitar" }, { chain: [] });
  expect(scoreStore.getState().dirty).toBe(true);
  await saveOpenDocument();
  const inFile = () => JSON.parse(bridge.files.get("/one.quavrelle")!).model;
  expect(inFile()).toMatchObject({ tracks: [{ volume: 3 }], pedalboards: { cleanGuitar: { chain: [] } } });
  expect(scoreStore.getState().dirty).toBe(false);

  playbackStore.setIsPlaying(false);
  expect(scoreStore.getState()).toMatchObject({ dirty: false, model: inFile() });
  playbackStore.setIsPlaying(true);
  setLiveMix(0, { balance: 1 });
  playbackStore.setIsPlaying(false);
  expect(scoreStore.getState()).toMatchObject({ dirty: true, model: { tracks: [{ balance: 1 }] } });

  playbackStore.setIsPlaying(true);
  setLiveMix(0, { balance: 0 });
  const disk = bridge.hold();
  const saving = saveOpenDocument();
  await writeStarted();
  // Ending playback moves the live balance into the song during the write. The model is then
  // another record with equal values, so only a comparison by value leaves it saved.
  playbackStore.setIsPlaying(false);
  disk.release();
  await saving;
  expect(scoreStore.getState()).toMatchObject({ dirty: false, model: inFile() });
});

test("a file that the user keeps as another program left it counts as not saved", async () => {
  vi.spyOn(globalThis.quavrelle!.file, "write").mockResolvedValueOnce(null);
  expect(await saveOpenDocument()).toBeNull();
  expect(scoreStore.getState().dirty).toBe(true);
});
