import { song, withFields } from "@quavrelle/model/testing";
import { expect, onTestFinished, test, vi } from "vitest";
import { takeStore } from "../audio-input/index.ts";
import { scoreStore } from "../editing/index.ts";
import { retitle } from "../editing/testing/edited.ts";
import { open, startAfresh } from "../editing/testing/open-song.ts";
import { autosaveSettled, flushAutosave, startAutosave } from "../files/index.ts";
import { playbackStore } from "../state/index.ts";
import { connectClient } from "./testing/client.ts";

startAfresh();
const client = connectClient();

const openFile = (filePath: string) => scoreStore.replaceDocument(song("w"), { filePath, dirty: true });

test("the song is saved over its file", async () => {
  const { bridge, call, recentFiles } = client();
  open("w");
  expect(await call("save")).toMatchObject({ isError: true, data: { reason: "no-file-path", dirty: false } });
  openFile("/a.quavrelle");
  expect(await call("save")).toMatchObject({
    text: "saved to /a.quavrelle",
    data: { editedDuringSave: false },
  });
  expect(scoreStore.getState().dirty).toBe(false);
  expect(recentFiles).toEqual(["/a.quavrelle"]);

  const disk = bridge.hold();
  const saving = call("save");
  await disk.reached;
  scoreStore.apply(retitle("later"));
  disk.release();
  expect((await saving).text).toBe("saved to /a.quavrelle, but edits made during the save are still unsaved");
  expect(scoreStore.getState().dirty).toBe(true);
});

test("a document opened during a slow save keeps its own file", async () => {
  const { bridge, call } = client();
  openFile("/a.quavrelle");
  const disk = bridge.hold();
  const saving = call("save");
  await disk.reached;
  openFile("/b.quavrelle");
  disk.release();
  expect((await saving).text).toBe("saved to /a.quavrelle");
  expect(scoreStore.getState()).toMatchObject({ filePath: "/b.quavrelle", dirty: true });
});

test("an export replaces a file only when told to", async () => {
  open("w");
  const { bridge, call } = client();
  bridge.files.set("/a.mid", "old");
  expect(await call("exportMidi", { path: "/a.mid" })).toMatchObject({
    isError: true,
    text: "could not write /a.mid: File already exists: /a.mid (pass overwrite: true to replace an existing file)",
  });
  expect(bridge.files.get("/a.mid")).toBe("old");
  expect((await call("exportMidi", { path: "/a.mid", overwrite: true })).text).toBe(
    "exported MIDI to /a.mid",
  );
  expect(bridge.files.get("/a.mid")).toMatch(/^MThd/);
});

test.each([
  ["C:\\songs\\a.MID", null],
  ["\\\\server\\a.mid", null],
  ["a.mid", "path must be absolute: a.mid"],
  ["/a.midi", "path must end with .mid"],
  ["  ", "path must be an absolute path to write to"],
])("the path %j is refused with: %s", async (path, text) => {
  open("w");
  const answer = client().call("exportMidi", { path });
  if (text) await expect(answer).rejects.toThrow(`invalid-args: ${text}`);
  else expect((await answer).data).toMatchObject({ ok: true, path });
});

test("the whole song is replaced, and the unsaved one is kept for the next start", async () => {
  const { bridge, call } = client();
  scoreStore.replaceDocument(song("w"), { filePath: "/a.quavrelle" });
  scoreStore.apply(retitle("mine"));
  const { documentKey } = scoreStore.getState();
  const theirs = { ...song("w"), title: "theirs" };
  expect(await call("replaceDocument", { song: theirs, confirm: true })).toMatchObject({
    text: "replaced the song (1 tracks, 1 bars); the undo history was discarded, and the song has no file until the user saves it",
    data: { trackCount: 1, barCount: 1, undoCleared: true },
  });
  expect(scoreStore.getState()).toMatchObject({ model: theirs, filePath: null, dirty: true, undoStack: [] });
  await autosaveSettled();
  expect(bridge.autosaves.get(documentKey)).toContain('"mine"');
});

test("of a song that a client revises again and again, each version that the user wrote in is kept", async () => {
  vi.stubGlobal("window", new EventTarget());
  onTestFinished(startAutosave());
  const { bridge, call } = client();
  open("w");
  const kept = async () => {
    await flushAutosave();
    await autosaveSettled();
    return [...bridge.autosaves.values()].map((file) => JSON.parse(file).model.artist);
  };
  const revise = async (artist: string, changes = {}) => {
    const { text } = await call("readSongDocument");
    const theirs = { ...JSON.parse(text), ...changes, artist };
    expect(await call("replaceDocument", { song: theirs, confirm: true })).toMatchObject({ isError: false });
  };
  scoreStore.apply(retitle("mine"));
  for (const version of ["1", "2", "3"]) {
    await revise(version);
    expect(await kept()).toEqual([undefined, version]);
  }
  for (const version of ["4", "5", "6"]) await revise(version);
  expect(await kept()).toEqual([undefined, "6"]);
  await call("setSongInfo", { album: "theirs" });
  await revise("7");
  scoreStore.apply(retitle("mine, too"));
  await revise("8");
  await revise("9");
  expect(await kept()).toEqual([undefined, "7", "9"]);
  scoreStore.apply(retitle("mine, long ago"));
  for (let edit = 0; edit < 200; edit++) await call("setSongInfo", { album: `theirs ${edit}` });
  await revise("10");
  expect(await kept()).toEqual([undefined, "7", "9", "10"]);
  await revise("another song of that name", { tracks: song("h h").tracks });
  expect(await kept()).toEqual([undefined, "7", "9", "10", "another song of that name"]);
});

test.each([
  ["playing", () => playbackStore.setIsPlaying(true)],
  ["being recorded", () => takeStore.setState({ take: { stop: () => null, write: () => {} } })],
])("the song is not replaced while it is %s", async (_, begin) => {
  onTestFinished(() => takeStore.setState({ take: null }));
  open("w");
  begin();
  const answer = await client().call("replaceDocument", { song: song("h h"), confirm: true });
  expect(answer.data).toMatchObject({ reason: "playback-locked" });
});

test("the answer names what a new song says in vain: fields, bars of another length", async () => {
  open("w");
  const plain = song("q q q | w q");
  const replace = async (theirs: unknown) =>
    (await client().call("replaceDocument", { song: theirs, confirm: true })).text;
  const text = await replace(withFields(plain, { "masterBars[1].tempoBpm": 180 }));
  expect(text).toContain("barIndex 0 now has 3 of 4 beats; trackIndex 0, barIndex 1 now has 5 of 4 beats");
  expect(text).toContain("These fields mean nothing and were left out: masterBars[1].tempoBpm");
  expect(scoreStore.getState().model).toEqual(plain);
  expect(await replace({ ...plain, title: "again" })).toMatch(/until the user saves it$/);
});

/** Lists within lists, more than a stack has room for. */
const abyss = () => {
  let list: unknown[] = [];
  for (let depth = 0; depth < 200_000; depth++) list = [list];
  return list;
};
const FIRST_BEAT = "tracks[0].bars[0].voices[0].beats[0]";
test.each<[what: string, song: () => unknown, text: string]>([
  ["a list", () => [], "song must be an object shaped like"],
  ["a hidden prototype", () => JSON.parse('{"tracks":[{"__proto__":{}}]}'), "forbidden key (__proto__)"],
  ["too many beats", () => song("x ".repeat(20_001)), "song has too many beats (20001; limit 20000)"],
  [
    "too many bars",
    () => withFields(song("w"), { "tracks[0].bars": Array(20_001).fill({ voices: [{ beats: [] }] }) }),
    "song has too many beats (20001; limit 20000)",
  ],
  [
    "too many tracks",
    () => ({ ...song("w"), tracks: Array(1001).fill(song("w").tracks[0]) }),
    "song has too many tracks (1001; limit 1000)",
  ],
  [
    "150,000 tempo changes in a bar",
    () =>
      withFields(song("w"), { "masterBars[0].tempoChanges": Array(150_000).fill({ position: 0, bpm: 90 }) }),
    "tempoChanges",
  ],
  [
    "a null note",
    () => withFields(song("w"), { [`${FIRST_BEAT}.notes`]: [null] }),
    "song has 1 validation error(s)",
  ],
  [
    "a note on a missing string",
    () => withFields(song("w"), { [`${FIRST_BEAT}.notes[0].string`]: 9 }),
    "String 9 is outside the range 1–6.",
  ],
  [
    "an abyss",
    () => ({ ...song("w"), anything: abyss() }),
    "validation error(s) and was not applied: [invalid-field]",
  ],
  [
    "a bar of a billion beats",
    () => withFields(song("w"), { "masterBars[0].timeSignature": { numerator: 1e9, denominator: 1 } }),
    "timeSignature",
  ],
])("%s never becomes the open song", async (_, value, text) => {
  open("w");
  const { model } = scoreStore.getState();
  const { call } = client();
  await expect(call("replaceDocument", { song: value(), confirm: true })).rejects.toThrow(text);
  expect(scoreStore.getState().model).toBe(model);
  expect((await call("getSongMetadata")).text).toContain("Song");
});

test("replacing needs the client's word", async () => {
  open("w");
  await expect(client().call("replaceDocument", { song: song("w") })).rejects.toThrow("pass confirm: true");
});
