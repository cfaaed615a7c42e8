import { collapseTo, type EditCommand } from "@quavrelle/model";
import { song, withFields } from "@quavrelle/model/testing";
import { expect, test } from "vitest";
import {
  deleteBar,
  documentViewStore,
  enterFret,
  insertBar,
  moveTrack,
  removeTrack,
  scoreStore,
  toggleRepeatStart,
} from "../editing/index.ts";
import { retitle } from "../editing/testing/edited.ts";
import { open, startAfresh } from "../editing/testing/open-song.ts";
import { playbackStore } from "../state/index.ts";
import { connectClient } from "./testing/client.ts";

startAfresh();
const client = connectClient();

const setFret = { trackIndex: 0, barIndex: 0, beatIndex: 0, string: 1, fret: 7 };
const theirs = { song: { ...song("w"), title: "theirs" }, confirm: true };

const read = () => client().call("readSongDocument");
const readBars = (bar: number) => client().call("getBarRange", { trackIndex: 0, fromBar: bar, toBar: bar });
const readTitle = () => client().call("getSongMetadata");
const readTracks = () => client().call("getTracksSummary");
const type = () => scoreStore.apply(retitle("the user's"));
const typeFret = () => scoreStore.apply(enterFret(3));
const repeat = () => scoreStore.apply(toggleRepeatStart());

test.each<[what: string, isRefused: boolean, steps: readonly (() => unknown)[]]>([
  ["nobody else changed it", false, [read]],
  ["the user changed it", true, [read, type]],
  ["the user has taken their change back", false, [read, type, () => scoreStore.undo()]],
  ["the client has read it again", false, [read, type, read]],
  ["the client has read a bar again", true, [read, type, () => readBars(0)]],
  ["the client has read each bar again", false, [read, typeFret, () => readBars(0), () => readBars(1)]],
  ["but the user then repeats one", true, [read, typeFret, () => readBars(0), repeat, () => readBars(1)]],
  [
    "each bar, but not the title that the user changed",
    true,
    [read, type, () => readBars(0), () => readBars(1)],
  ],
  ["each bar and the title", false, [read, type, () => readBars(0), () => readBars(1), readTitle]],
  ["the client itself edited it", false, [read, () => client().call("setFret", setFret)]],
  ["both changed it", true, [read, type, () => client().call("setFret", setFret)]],
  [
    "the user undid the client's edit",
    true,
    [read, () => client().call("setFret", setFret), () => scoreStore.undo()],
  ],
  ["another client edited it", true, [read, () => client().call("setFret", setFret, { client: "other" })]],
  ["the client never read it", false, [type]],
  ["the client wrote it, and the user went on", true, [() => client().call("replaceDocument", theirs), type]],
  ["the client read a bar of it only", false, [() => readBars(0), type]],
  [
    "the client read all of it, part by part",
    true,
    [readTitle, readTracks, () => readBars(0), () => readBars(1), typeFret],
  ],
  [
    "the client read all of it so, and the user wrote meanwhile",
    true,
    [readTitle, readTracks, () => readBars(0), typeFret, () => readBars(1)],
  ],
  [
    "the client read all of it so, and then the bar again in which the user wrote meanwhile",
    false,
    [readTitle, readTracks, () => readBars(0), typeFret, () => readBars(1), () => readBars(0)],
  ],
  [
    "the client read all of it so, and the user deleted the first bar",
    true,
    [
      typeFret,
      readTitle,
      readTracks,
      () => readBars(0),
      () => readBars(1),
      () => atBar(0, deleteBar())(),
      readTitle,
    ],
  ],
  [
    "the client read all of it so, and the user deleted the last bar",
    true,
    [readTitle, readTracks, () => readBars(0), () => readBars(1), () => atBar(1, deleteBar())(), readTracks],
  ],
])("a client's copy takes the song's place unless it is old: %s", async (_, isRefused, steps) => {
  open("w | w");
  for (const step of steps) await step();
  const { model } = scoreStore.getState();
  const { text, data } = await client().call("replaceDocument", theirs);
  expect(data?.reason === "outdated").toBe(isRefused);
  if (isRefused) {
    expect(text).toContain("Read it again");
    expect(scoreStore.getState().model).toBe(model);
  } else expect(scoreStore.getState().model.title).toBe("theirs");
});

test("a client that replaced the song knows it, until the user goes on", async () => {
  open("w");
  await read();
  await client().call("replaceDocument", theirs);
  expect((await client().call("replaceDocument", { ...theirs, song: song("h h") })).isError).toBe(false);
  type();
  // Nobody is asked about an old copy.
  const answer = await client().call("replaceDocument", theirs, { requireApproval: true });
  expect(answer.data).toMatchObject({ reason: "outdated" });
});

test.each<[what: string, hasRead: boolean, bars: string, barIndex: number, isWorkKept: boolean]>([
  ["goes on in a revised copy", true, "h h | h h", 1, true],
  ["stays in their bar where the copy has more bars", true, "h h | h h | w", 1, false],
  ["begins a new song at its start", false, "h h | h h", 0, false],
])("the user %s", async (_, hasRead, bars, barIndex, isWorkKept) => {
  open("w | w");
  scoreStore.setSelection(collapseTo({ ...setFret, voiceIndex: 0, barIndex: 1 }));
  scoreStore.setState({ inputLength: { duration: "eighth", dots: 0 } });
  playbackStore.toggleTrackMute(0);
  playbackStore.toggleLoop();
  documentViewStore.setScoreViewMode("single");
  const work = () => [
    scoreStore.getState().inputLength.duration,
    playbackStore.getState().mutedTracks,
    playbackStore.getState().isLoopEnabled,
    documentViewStore.getState().scoreViewMode,
  ];
  if (hasRead) await read();
  await client().call("replaceDocument", { song: song(bars), confirm: true });
  expect(scoreStore.getState().selection.focus.barIndex).toBe(barIndex);
  expect(work()).toEqual(isWorkKept ? ["eighth", [0], true, "single"] : ["half", [], false, "multi"]);
});

test("in a revised copy the cursor stays with its beat", async () => {
  open("q q h", { beatIndex: 1 });
  await read();
  await client().call("replaceDocument", { song: song("e e q h"), confirm: true });
  expect(scoreStore.getState().selection.focus.beatIndex).toBe(2);
});

test("a revised copy mutes and solos what it asks for otherwise than before", async () => {
  open(withFields(song("w\nw\nw"), { "tracks[0].isMute": true }));
  playbackStore.toggleTrackMute(1);
  await read();
  const revised = withFields(song("h h\nw\nw"), { "tracks[2].isMute": true });
  await client().call("replaceDocument", { song: revised, confirm: true });
  expect(playbackStore.getState().mutedTracks).toEqual([1, 2]);
});

test("who has read one song changes no other before they have read of that", async () => {
  open("w");
  const { call, bridge } = client();
  await call("getSongMetadata");
  scoreStore.replaceDocument(song("h h"), { filePath: "/b.quavrelle" });
  const { model } = scoreStore.getState();
  const changes = [
    ["setFret", setFret],
    ["undo", {}],
    ["save", {}],
    ["exportMidi", { path: "/b.mid" }],
    ["replaceDocument", theirs],
  ] as const;
  for (const [tool, args] of changes)
    expect(await call(tool, args)).toMatchObject({
      isError: true,
      text: expect.stringContaining("another song may be open now"),
      data: { reason: "other-song" },
    });
  expect(scoreStore.getState().model).toBe(model);
  expect(bridge.files.size).toBe(0);

  expect((await call("setFret", setFret, { client: "one that never reads" })).isError).toBe(false);
  await readBars(0);
  expect((await call("setFret", { ...setFret, fret: 8 })).isError).toBe(false);
});

test("a file that is opened again is the song that the client has read", async () => {
  const openFile = () => scoreStore.replaceDocument(song("w | w"), { filePath: "/a.quavrelle" });
  openFile();
  await read();
  openFile();
  expect((await client().call("setFret", setFret)).isError).toBe(false);
  expect((await client().call("replaceDocument", theirs)).isError).toBe(false);
});

test("who read a song before the program was started again reads first, and whole before replacing it", async () => {
  open("w");
  const call = (tool: string, args = {}) => client().call(tool, args, { hasRead: true });
  expect((await call("setFret", setFret)).data?.reason).toBe("other-song");
  await call("getSongMetadata");
  expect((await call("setFret", setFret)).isError).toBe(false);
  expect((await call("replaceDocument", theirs)).data?.reason).toBe("outdated");
  await call("readSongDocument");
  expect((await call("replaceDocument", theirs)).isError).toBe(false);
});

test("the same song again costs neither the history nor the file", async () => {
  scoreStore.replaceDocument(song("w | w"), { filePath: "/a.quavrelle" });
  type();
  const before = scoreStore.getState();
  const same = JSON.parse((await read()).text);
  const answer = await client().call("replaceDocument", { song: same, confirm: true });
  expect(answer).toMatchObject({
    text: expect.stringMatching(/^nothing changed/),
    data: { reason: "no-op" },
  });
  expect(scoreStore.getState()).toBe(before);
});

const atBar = (barIndex: number, command: EditCommand) => () => {
  scoreStore.setSelection(collapseTo({ ...setFret, voiceIndex: 0, barIndex }));
  scoreStore.apply(command);
};
const undo = () => scoreStore.undo();
const insertAsClient = (extras?: object) => () =>
  client().call("insertBar", { trackIndex: 0, barIndex: 0 }, extras);

test.each<[what: string, steps: readonly (() => unknown)[], refused: readonly string[]]>([
  ["a bar in front", [atBar(0, insertBar())], ["1 is now 2", "2 is now 3", "2 is now 3"]],
  ["a bar that is gone", [atBar(1, deleteBar())], ["1 is gone", "2 is now 1"]],
  ["a bar that came back", [atBar(1, deleteBar()), type, undo, undo], []],
  ["a bar at the end", [atBar(2, insertBar())], []],
  ["another client's bar", [insertAsClient({ client: "b" })], ["1 is now 2", "2 is now 3", "2 is now 3"]],
  ["its own bar", [insertAsClient()], []],
  ["its own bar, undone by itself", [insertAsClient(), () => client().call("undo")], []],
  ["its own bar, undone by the user", [insertAsClient(), undo], ["1 is gone", "2 is now 1", "3 is now 2"]],
  [
    "its own bar, the user's behind it, and one at the end",
    [atBar(2, insertBar()), atBar(1, insertBar()), insertAsClient()],
    ["3 is now 4", "3 is now 4"],
  ],
])("no edit goes where a number means another bar than the client knows: %s", async (_, steps, refused) => {
  open("w | w | w");
  const { call } = client();
  const write = () =>
    Promise.all([0, 1, 2, 3, 4, 5].map((barIndex) => call("setFret", { ...setFret, barIndex })));
  await call("getSongMetadata");
  for (const step of steps) await step();
  // What goes to no bar is done, and tells the client nothing of them.
  expect((await call("setSongInfo", { title: "theirs" })).isError).toBe(false);
  const texts = (await write()).flatMap(({ data, text }) => (data?.cause === "moved" ? [text] : []));
  expect(texts).toEqual(
    refused.map((text) => expect.stringContaining(text.replaceAll(/(?=\d)/g, "barIndex "))),
  );
  await call("getTracksSummary");
  expect((await write()).filter(({ data }) => data?.cause === "moved")).toEqual([]);
});

test("an edit goes to the track that the client has read", async () => {
  open("w\ndrums: w\nw");
  const { call } = client();
  await call("getSongMetadata");
  scoreStore.apply(moveTrack(2, -1));
  const tune = (trackIndex: number) => call("setTuning", { trackIndex, tuning: [40, 45, 50] });
  expect((await tune(1)).text).toContain("what you know as trackIndex 1 is now trackIndex 2");
  expect((await call("addTrack", { preset: "bass" })).data?.focus).toMatchObject({ trackIndex: 3 });
  for (const trackIndex of [0, 3]) expect((await tune(trackIndex)).isError).toBe(false);
  scoreStore.apply(removeTrack(0));
  expect((await tune(0)).text).toContain("what you know as trackIndex 0 is gone");
});

test("a file that is opened again has the bars that it was saved with", async () => {
  const openFile = () => scoreStore.replaceDocument(song("w | w"), { filePath: "/a.quavrelle" });
  openFile();
  const { call } = client();
  await call("getSongMetadata");
  await insertAsClient()();
  openFile();
  expect((await call("setFret", { ...setFret, barIndex: 1 })).text).toContain("barIndex 1 is gone");
});
