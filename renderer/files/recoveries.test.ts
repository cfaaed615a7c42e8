/*
 * Plays out crashes on a fake disk and a fake clock, and checks which unsaved work is offered,
 * restored, moved aside or removed. `edit` changes the title and writes the autosave at once,
 * `crash` closes the song but leaves its autosave to be listed, and `open` reads a file and asks
 * about earlier work. Song A is saved at time 0 and each `edit` moves the clock on by a second, so
 * the age of a version follows from the number of edits before it.
 */
import { readFileSync } from "node:fs";
import { song } from "@quavrelle/model/testing";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { documentKeyForPath, scoreStore } from "../editing/index.ts";
import { retitle } from "../editing/testing/edited.ts";
import { type FakeBridge, installFakeBridge } from "../editing/testing/fake-bridge.ts";
import { windowStore } from "../state/index.ts";
import { flushAutosave, startAutosave } from "./autosave.ts";
import { autosaveSettled } from "./autosave-requests.ts";
import { nativeFileText, openDocumentFromPath } from "./documents.ts";
import { noteFileVersion } from "./file-version.ts";
import {
  askToDiscardRecoveries,
  discardRecoveries,
  listRecoveries,
  offerEarlierWork,
  restoreEarlierWork,
  restoreNewestRecovery,
} from "./recoveries.ts";
import { saveOpenDocument } from "./save.ts";

const A = "/a.quavrelle";
const B = "/b.quavrelle";
const keyA = documentKeyForPath(A);
const keyB = documentKeyForPath(B);

let bridge: FakeBridge;
let stop: () => void;

beforeEach(async () => {
  vi.useFakeTimers({ now: 0 });
  vi.stubGlobal("window", new EventTarget());
  vi.spyOn(console, "info").mockImplementation(() => {});
  bridge = installFakeBridge();
  windowStore.setState({ recoveries: null, earlierWork: null });
  // The list of recoveries lives in its module and outlasts a test; listing the new bridge
  // replaces it.
  await listRecoveries();
  scoreStore.replaceDocument(song("w"), { filePath: A });
  await saveOpenDocument();
  stop = startAutosave();
});
afterEach(async () => {
  stop();
  await vi.runAllTimersAsync();
  vi.useRealTimers();
});

const edit = async (title: string) => {
  // The second gives each autosave a time of its own, without which "the newest first" would have
  // no firm order.
  await vi.advanceTimersByTimeAsync(1000);
  scoreStore.apply(retitle(title));
  await flushAutosave();
};

/** Opens the file as it is now, and asks about what was left of it. */
const open = async (path: string, meanwhile = () => {}) => {
  const document = await openDocumentFromPath(path);
  const { filePath, gpSeed } = document;
  scoreStore.replaceDocument(document.song, { filePath, gpSeed, documentKey: documentKeyForPath(path) });
  noteFileVersion(document.savedAt);
  windowStore.setState({ earlierWork: null });
  // Not awaited yet: it notes the open document before its first wait, so `meanwhile` acts while
  // the answer is still on its way.
  const asked = offerEarlierWork(document);
  meanwhile();
  await asked;
  return windowStore.getState().earlierWork;
};

/** The program ends without a last word; the next start finds what the disk holds. */
const crash = async () => {
  await autosaveSettled();
  // The running autosave may change the disk when the song is replaced, so the entries are copied
  // first and put back afterwards.
  const left = new Map(bridge.autosaves);
  scoreStore.replaceDocument(song("w"));
  await autosaveSettled();
  for (const [key, text] of left) bridge.autosaves.set(key, text);
  return listRecoveries();
};

test.each([
  ["a crash cut off", crash],
  ["an AI client replaced", () => scoreStore.replaceDocument(song("w"), { filePath: B })],
])(
  "unsaved work that %s survives when its file is opened and saved before the user answers",
  async (_, end) => {
    await edit("unsaved work");
    await end();
    expect(await open(A)).toMatchObject({ recovery: { key: keyA }, fileSavedAt: null });
    // This autosave needs the key that the waiting work holds, so `keepRecoveryAside` first moves
    // that work to a new one. No recent file belongs to the new key, hence the null path below.
    await edit("opened again");
    await saveOpenDocument();
    await autosaveSettled();

    const restored = await restoreNewestRecovery();
    expect(restored).toEqual({ key: expect.stringMatching(/^u/), filePath: null });
    expect(scoreStore.getState()).toMatchObject({ dirty: true, documentKey: restored?.key });
    expect(scoreStore.getState().model.title).toBe("unsaved work");
  },
);

test("a recovery takes the path of its file, and discarded ones are gone", async () => {
  for (const path of [A, B]) {
    scoreStore.replaceDocument(song("w"), { filePath: path });
    await edit(path);
    bridge.files.set(path, "");
  }
  await crash();
  // B was edited at 2000 and A at 1000, so B comes first. That takes B off the list and leaves A
  // alone to be discarded; B's autosave stays, as the open document has taken it over.
  expect(await restoreNewestRecovery()).toEqual({ key: keyB, filePath: B });
  await askToDiscardRecoveries();
  expect(windowStore.getState().doomedWork).toMatchObject([{ title: A }]);
  expect([...bridge.autosaves.keys()]).toEqual([keyA, keyB]);
  await discardRecoveries();
  expect(windowStore.getState().doomedWork).toBeNull();
  expect([...bridge.autosaves.keys()]).toEqual([keyB]);
  expect(await restoreNewestRecovery()).toBeNull();
});

test("work that a crash left is offered over its own file only, as long as that is unchanged", async () => {
  // B now holds the same song as A, so just the key, made from the path, can tell whose work it
  // is.
  bridge.files.set(B, bridge.files.get(A)!);
  await edit("unsaved work");
  await crash();
  expect(await open(A)).toMatchObject({ recovery: { key: keyA } });
  expect(await open(A, () => scoreStore.apply(retitle("typed meanwhile")))).toBeNull();
  expect(await open(B)).toBeNull();
});

test("work over a file that was saved since says so, and is saved only when the user agrees", async () => {
  const write = vi.spyOn(globalThis.quavrelle!.file, "write");
  const asks = () => write.mock.lastCall![0].isOutdated;
  await edit("older");
  // "older" dates from 1000 and rests on the file of 0, while "newer" goes into the file at 2000.
  // With the older autosave put back, the file is a version that the work never saw, hence the
  // 2000 in `fileSavedAt`.
  const older = new Map(bridge.autosaves);
  await edit("newer");
  await saveOpenDocument();
  expect(asks()).toBe(false);
  await crash();
  for (const [key, text] of older) bridge.autosaves.set(key, text);
  await listRecoveries();

  expect(await open(A)).toMatchObject({ fileSavedAt: new Date(2000).toISOString() });
  await restoreEarlierWork();
  expect(scoreStore.getState()).toMatchObject({ filePath: A, dirty: true, model: { title: "older" } });

  // It is as old when it is restored once more.
  await edit("older still");
  await crash();
  await restoreNewestRecovery();
  // Null stands for a write that was not agreed to, so the next save has to ask again. Once that
  // one goes through, the work rests on its own file and the third save has nothing to ask.
  write.mockResolvedValueOnce(null);
  await saveOpenDocument();
  expect(asks()).toBe(true);
  await saveOpenDocument();
  expect(asks()).toBe(true);
  await edit("agreed");
  await saveOpenDocument();
  expect(asks()).toBe(false);
});

// The work rests on the file of 0. Files of 500 and of -500 both differ from that, so an older
// copy counts as another version just as a newer one does.
test.each([
  ["a version that somebody else saved while the song was open", 500],
  ["an older copy", -500],
])("%s is not written over unasked after a crash", async (_, time) => {
  const write = vi.spyOn(globalThis.quavrelle!.file, "write");
  const savedAt = new Date(time);
  await edit("ours");
  bridge.files.set(A, nativeFileText(song("h h"), { scoreViewMode: "multi" }, savedAt));
  await crash();
  for (const _ of ["Later", "Restore"])
    expect(await open(A)).toMatchObject({ otherTitle: "ours", fileSavedAt: savedAt.toISOString() });
  await restoreEarlierWork();
  await saveOpenDocument();
  expect(write.mock.lastCall![0].isOutdated).toBe(true);
});

test("a song that stands in its file is not offered again, though the program was killed just behind the save", async () => {
  await edit("kept");
  scoreStore.apply(retitle("saved"));
  let left = "";
  // The clear behind the save removes nothing this once and notes the entry instead, which is what
  // a kill at that moment leaves.
  vi.spyOn(globalThis.quavrelle!.autosave, "clear").mockImplementationOnce(async (key) => {
    left = bridge.autosaves.get(key)!;
  });
  await saveOpenDocument();
  await crash();
  bridge.autosaves.set(keyA, left);
  expect(await listRecoveries()).toEqual([]);
  expect([...bridge.autosaves.keys()]).toEqual([]);
});

test("work that grew while its file was being saved goes over that version without a question", async () => {
  await edit("before");
  const write = vi.spyOn(globalThis.quavrelle!.file, "write");
  let left = "";
  // The file is on the disk before the page hears of it, and the edit falls in between. Its
  // autosave must already name the version being written, or that would later pass for another
  // one.
  write.mockImplementationOnce(async ({ path, bytes }) => {
    bridge.files.set(path, new TextDecoder().decode(bytes));
    await edit("typed during the save");
    left = bridge.autosaves.get(keyA)!;
    return { path };
  });
  await saveOpenDocument();
  await crash();
  // The page never heard that the file was there.
  bridge.autosaves.set(keyA, left);
  await listRecoveries();
  expect(await open(A)).toMatchObject({ fileSavedAt: null });
  await restoreEarlierWork();
  expect(scoreStore.getState().model.title).toBe("typed during the save");
  const remember = vi.spyOn(globalThis.quavrelle!.recent, "add");
  await saveOpenDocument();
  expect(write.mock.lastCall![0].isOutdated).toBe(false);
  expect(remember).toHaveBeenCalledExactlyOnceWith({ path: A, title: "before" });
});

test("work on an imported file is offered when that is opened again, and has no file to be saved to", async () => {
  const bytes = readFileSync(new URL("../../packages/gp/fixtures/hand-made.gp", import.meta.url));
  vi.spyOn(globalThis.quavrelle!.file, "read").mockResolvedValue({ bytes: new Uint8Array(bytes) });
  bridge.files.set("/band.gp", "");
  expect(await open("/band.gp")).toBeNull();
  await edit("band with a solo");
  await crash();
  expect(await open("/band.gp")).toMatchObject({ fileSavedAt: null });
  await restoreEarlierWork();
  const { filePath, gpSeed, model } = scoreStore.getState();
  // An import gives no path to save to, but its bytes stay as `gpSeed` because the restored song
  // still belongs to them.
  expect([filePath, model.title, gpSeed?.length]).toEqual([null, "band with a solo", bytes.length]);
  await crash();
  expect(await restoreNewestRecovery()).toMatchObject({ filePath: null });
});

test("a damaged recovery doesn't keep the older ones back", async () => {
  await edit("sound");
  await crash();
  // A failed read leaves its entry on the list: the first call goes on to "sound", the second
  // finds just the damaged one and throws.
  bridge.autosaves.set("damaged", "{");
  expect(await listRecoveries()).toHaveLength(2);
  expect(await restoreNewestRecovery()).toMatchObject({ key: keyA, failure: expect.any(Error) });
  expect(scoreStore.getState().model.title).toBe("sound");
  await expect(restoreNewestRecovery()).rejects.toThrow(/JSON/);
});

test("one that can't be removed, though it stands in its file, hides no other work", async () => {
  vi.spyOn(console, "error").mockImplementation(() => {});
  await edit("unsaved work");
  bridge.files.set(B, bridge.files.get(A)!);
  bridge.autosaves.set(keyB, bridge.files.get(A)!);
  // `clearRecovery` takes the work off the list before it asks the disk, so B is not listed though
  // its autosave stays.
  vi.spyOn(globalThis.quavrelle!.autosave, "clear").mockRejectedValue(new Error("EBUSY"));
  expect((await crash()).map(({ key }) => key)).toEqual([keyA]);
});
