/*
 * Checks the whole way of an approval: a connected client calls a tool, the question lands in
 * `mcpApprovalStore`, the test answers it there, and the call then settles with a result. The call
 * must not be awaited before the question is answered, or it would wait for its time to run out;
 * that is why tests interested only in the diff still reject and await. The later tests also call
 * `summarizeEditDiff` directly, with two songs and no client, to pin down how changes are grouped,
 * named, cut and cleaned of control characters.
 */
import { createTranslator, type MessageKey } from "@quavrelle/i18n";
import { richSong, song, withFields } from "@quavrelle/model/testing";
import { expect, onTestFinished, test, vi } from "vitest";
import { moveHorizontal, scoreStore } from "../editing/index.ts";
import { open, startAfresh } from "../editing/testing/open-song.ts";
import { playbackStore } from "../state/index.ts";
import { type ApprovalRequest, mcpApprovalStore } from "./approval-store.ts";
import { type EditDiffEntry, summarizeEditDiff } from "./edit-diff.ts";
import { connectClient } from "./testing/client.ts";

startAfresh();
const client = connectClient();

const setFret = { trackIndex: 0, barIndex: 0, beatIndex: 0, string: 1, fret: 7 };
const ask = (tool = "setFret", args: object = setFret, approvalBudgetMs = 60_000) =>
  client().call(tool, args, { requireApproval: true, approvalBudgetMs });
/** The next question to the user, or the one that stands already. */
const question = () =>
  new Promise<ApprovalRequest>((resolve) => {
    // Subscribing alone would miss a question that already stands, hence the extra call below.
    // Later calls do no harm, as a promise resolves only once.
    const look = () => {
      const { pending } = mcpApprovalStore.getState();
      if (pending) resolve(pending);
    };
    onTestFinished(mcpApprovalStore.subscribe(look));
    look();
  });

test("the user sees what an edit changes, approves it, and goes on where they were", async () => {
  // The cursor is in the second bar while the edit goes to the first, so the end of the test can
  // show that neither the edit nor its undo moves the cursor.
  open("q@1:5 q h | w", { barIndex: 1 });
  const answer = ask();
  const { id, title, summary, diff } = await question();
  expect({ title, summary }).toEqual({ title: "Enter a fret", summary: "Enter Fret" });
  expect(diff?.entries).toEqual([
    {
      path: "tracks[0].bars[0].voices[0].beats[0].notes[0].fret",
      location: [
        { key: "diff.container.tracks", fallback: "tracks", index: 1 },
        { key: "diff.container.bars", fallback: "bars", index: 1 },
        { key: "diff.container.beats", fallback: "beats", index: 1 },
        { key: "diff.container.notes", fallback: "notes", index: 1 },
      ],
      field: { key: "diff.field.fret", fallback: "fret" },
      before: { kind: "text", value: "5" },
      after: { kind: "text", value: "7" },
    },
  ]);
  mcpApprovalStore.approve(id);
  expect(await answer).toMatchObject({
    text: expect.stringContaining("The edit is at trackIndex 0, barIndex 0"),
    data: { applied: true },
  });
  expect(mcpApprovalStore.getState().pending).toBeNull();

  // Undo is a tool like the others and needs its own approval, with a new id.
  const undone = ask("undo");
  const undo = await question();
  expect(undo.summary).toBe("Undo “Enter Fret”");
  mcpApprovalStore.approve(undo.id);
  await undone;
  expect(scoreStore.getState()).toMatchObject({
    model: song("q@1:5 q h | w"),
    selection: { focus: { barIndex: 1 } },
    undoStack: [],
  });
});

/**
 * Changes the selection and leaves the model alone.
 */
const moveCursor = () => {
  const { model, selection } = scoreStore.getState();
  scoreStore.setSelection(moveHorizontal(model, selection, 1, false)!);
};
// Each reply gets the id of the waiting question. Withdrawing the call reads like a timeout
// because the store settles `cancel` with that outcome. The last two rows do approve, but only
// after the cursor has moved or playback has begun, and the approval no longer counts.
test.each([
  ["rejected", "propose something different", (id: number) => mcpApprovalStore.reject(id)],
  ["approval-timeout", "did not respond in time", (id: number) => mcpApprovalStore.expire(id)],
  ["approval-timeout", "did not respond in time", () => client().cancel()],
  ["stale", "re-read the current state", (id: number) => [moveCursor(), mcpApprovalStore.approve(id)]],
  [
    "playback-locked",
    "Ask the user to stop it",
    (id: number) => [playbackStore.setIsPlaying(true), mcpApprovalStore.approve(id)],
  ],
])("without a valid approval nothing changes: %s", async (reason, text, reply) => {
  open("q@1:5 q h | w");
  const { model } = scoreStore.getState();
  const answer = ask();
  reply((await question()).id);
  expect(await answer).toMatchObject({
    isError: true,
    text: expect.stringContaining(text),
    data: { reason },
  });
  // Compared by identity: not even an equal copy may have taken the model's place.
  expect(scoreStore.getState().model).toBe(model);
});

test("a question ends with its time, and with the next one", async () => {
  open("w | w");
  // A budget of 0 settles at once without a question, so this call can be awaited directly.
  expect(await ask("setFret", setFret, 0)).toMatchObject({ data: { reason: "approval-timeout" } });
  const first = ask();
  await question();
  // The new request rejects the first and takes its place in the same step, so `question` below
  // finds the second one.
  const second = ask("insertBar", setFret);
  expect(await first).toMatchObject({ data: { reason: "rejected" } });
  const { id, expiresAt } = await question();
  // `approve` is the next to read the clock and sees exactly `expiresAt`, which already counts as
  // too late.
  vi.spyOn(Date, "now").mockReturnValueOnce(expiresAt);
  mcpApprovalStore.approve(id);
  expect(await second).toMatchObject({ data: { reason: "approval-timeout" } });
});

test("a question ends with its song", async () => {
  scoreStore.replaceDocument(song("w"), { filePath: "/a.quavrelle" });
  const saved = ask("save", {});
  expect((await question()).summary).toBe("Save over /a.quavrelle");
  // The songs are equal and only the document is another, yet the question must go: its approval
  // would have been for the first file.
  scoreStore.replaceDocument(song("w"), { filePath: "/b.quavrelle" });
  expect(mcpApprovalStore.getState().pending).toBeNull();
  expect(await saved).toMatchObject({ isError: true, data: { ok: false, reason: "stale" } });
  expect(client().bridge.files.size).toBe(0);
});

test("the question about an edit shows all that goes with it, and so does the one that takes it back", async () => {
  // The first note is tied into the second bar, and the third bar carries a simile mark. A new
  // fret must therefore show up in both tied notes, and an edit in the third bar must also show
  // what happens to its mark.
  open("w@1:5~ | ~w | +simileMark=simple rw");
  const changesOf = async (tool: string, args: object) => {
    const answer = ask(tool, args);
    const { id, diff } = await question();
    mcpApprovalStore.approve(id);
    await answer;
    // Shortens `tracks[0].bars[0].voices[0].beats[0].notes[0].fret` to `tracks[0].bars[0].fret`.
    return diff!.entries.map(({ path }) => path.replaceAll(".voices[0].beats[0].notes[0]", ""));
  };
  const tied = ["tracks[0].bars[0].fret", "tracks[0].bars[1].fret"];
  expect(await changesOf("setFret", setFret)).toEqual(tied);
  expect(await changesOf("undo", {})).toEqual(tied);
  const inRepeat = { ...setFret, barIndex: 2 };
  expect(await changesOf("setFret", inRepeat)).toContain("tracks[0].bars[2].simileMark");
  expect(await changesOf("undo", {})).toContain("tracks[0].bars[2].simileMark");
});

test("nobody is asked about what changes nothing, or can't be done", async () => {
  // The note already has fret 7. Nobody answers in this test, so each call has to settle without a
  // question.
  open("w@1:7");
  expect(await ask()).toMatchObject({ data: { reason: "no-op", cause: "unchanged" } });
  expect(await ask("redo")).toMatchObject({ data: { reason: "no-op" } });
  expect(await ask("save")).toMatchObject({ data: { reason: "no-file-path" } });
});

test("an action is approved as a whole", async () => {
  open("w");
  // An action on a file has no diff to show; the summary and the warning must tell everything.
  const answer = ask("exportMidi", { path: "/a.mid", overwrite: true });
  const { id, summary, diff, warning } = await question();
  expect({ summary, diff, warning }).toEqual({
    summary: "Export MIDI to /a.mid (replacing the existing file)",
    diff: null,
    warning: "This file already exists and will be replaced.",
  });
  mcpApprovalStore.reject(id);
  expect(await answer).toMatchObject({ isError: true, data: { ok: false, reason: "rejected" } });
  expect(client().bridge.files.size).toBe(0);
});

const before = song("q q h | w");
/**
 * The expected entry for a list whose length changed. It names no location, which `toMatchObject`
 * lets pass.
 */
const count = (path: string, name: string, from: string, to: string) => ({
  path,
  field: { key: `diff.count.${name}`, fallback: `${name} count` },
  before: { kind: "text", value: from },
  after: { kind: "text", value: to },
});

test("lists that grow are counted, and what else changes is listed beside", () => {
  // The first bar changes and a third is added: the growth is one entry from 2 to 3, and the
  // change in the first bar keeps its own.
  const rebuilt = { ...before, masterBars: [{ isDoubleBar: true }, {}, {}] as const };
  expect(summarizeEditDiff(before, rebuilt)).toMatchObject({
    entries: [count("masterBars", "masterBars", "2", "3"), { path: "masterBars[0].isDoubleBar" }],
    omittedDetail: true,
  });
});

test("tracks that come and go are named, and those that stay are compared", () => {
  const band = song("q | w\nbass: q | w\ndrums: q@3 | w");
  // Bass is left out and piano added, so drums move from index 2 to 1. The path `tracks[1].volume`
  // shows that places are those of the song after the edit.
  const [guitar, , drums] = withFields(band, {
    "tracks[2].volume": 8,
    "tracks[2].bars[0].voices[0].beats[0].notes[0].articulation": 7,
  }).tracks;
  const diff = summarizeEditDiff(band, {
    ...band,
    tracks: [guitar!, drums!, ...song("piano: q | w").tracks],
  });
  expect(diff).toMatchObject({
    entries: [
      { sentence: { key: "diff.removed", params: { name: "Bass" } } },
      { sentence: { key: "diff.added", params: { name: "Piano" } } },
      { path: "tracks[1].volume" },
      { before: { value: "Snare" }, after: { value: "Closed Hi-Hat" } },
    ],
    omittedDetail: false,
  });
});

test("tracks of the same name are told apart by what they play, and moved ones are not rewritten", () => {
  // The first two tracks share a name and differ only in their fret. Dropping the first and
  // swapping the others must give exactly two entries: one removal, and one move that lists the
  // new order.
  const band = song("w@1:1 | w\nw@1:2 | w\nbass: w@1:3 | w");
  const [, second, bass] = band.tracks;
  expect(summarizeEditDiff(band, { ...band, tracks: [bass!, second!] }).entries).toMatchObject([
    { path: "tracks[0] diff.removed" },
    { field: { key: "command.moveTrack" }, after: { value: `Bass, ${second!.name}` } },
  ]);
});

test("a copy of a song is no change", () => {
  // The clone shares no object with the original, so comparing references alone would report
  // changes.
  const copy = structuredClone(richSong);
  expect(summarizeEditDiff(richSong, copy)).toMatchObject({ changed: false, entries: [] });
});

const english = createTranslator("en");
/**
 * Joins an entry into one line: a label with index 3 becomes `Track3`, and the new value follows.
 * It looks up each key without the fallback, so it suits only entries whose labels have keys.
 */
const inWords = ({ location, field, after }: EditDiffEntry) => {
  const labels = [...location, field].map(({ key, index = "" }) => `${english.t(key as MessageKey)}${index}`);
  return `${labels.join(" ")} ${"value" in after ? after.value : after.kind}`;
};
const onNote = { ...setFret, barIndex: 1 };
/**
 * Four quarter tones are a whole tone, which guitarists call a full bend; hence `0 – full` below.
 */
const points = [
  { offset: 0, quarterTones: 0 },
  { offset: 60, quarterTones: 4 },
];
// The lines must be among the entries, but others may stand beside them. The first pitch of a
// tuning belongs to string 6, so 38 is shown there. The percussion note is the second of its beat,
// as the drums already have one.
test.each([
  ["setFret", setFret, ["Track1 Bar1 Beat1 Note1 String 1 / Fret 7"]],
  ["deleteBar", { trackIndex: 0, barIndex: 1 }, ["Bar2 Bar count 2"]],
  ["setTuning", { trackIndex: 0, tuning: [38, 45, 50, 55, 59, 64] }, ["Track1 String6 38"]],
  ["setTimeSignature", { ...setFret, numerator: 3, denominator: 4 }, ["Bar1 Time signature 3/4"]],
  ["setKeySignature", { ...setFret, accidentals: 1, mode: "minor" }, ["Bar1 Key signature E Minor"]],
  ["setFret", { ...setFret, duration: "half" }, ["Track1 Bar1 Beat1 Note value Half Note"]],
  ["setBend", { ...onNote, type: "bend", points }, ["Track1 Bar2 Beat1 Note1 Bend 0 – full"]],
  ["setNoteEffects", { ...onNote, harmonic: "pinch" }, ["Track1 Bar2 Beat1 Note1 Harmonic Pinch"]],
  ["addPercussionNote", { ...setFret, trackIndex: 1, articulation: 3 }, ["Track2 Bar1 Beat1 Note2 Snare"]],
])("the user can tell what %s is about", async (tool, args, lines) => {
  open("rw | w | w\ndrums: w | w | w");
  const answer = ask(tool, args);
  const { id, diff } = await question();
  expect(diff!.entries.map(inWords)).toEqual(expect.arrayContaining(lines));
  // Rejecting settles the call, so no question is left standing for the next row.
  mcpApprovalStore.reject(id);
  await answer;
});

test("a bar that goes is named once, though its neighbour takes over from it", async () => {
  const waltz = { numerator: 3, denominator: 4 };
  // The second of four bars sets 3/4 and the third follows it. When the second goes, its follower
  // moves up and has to carry the 3/4 itself. Both tracks lose a bar, but the user reads of it
  // once: the count falls to 3.
  open(withFields(song("w | w | w | w\nbass: w | w | w | w"), { "masterBars[1].timeSignature": waltz }));
  const answer = ask("deleteBar", { trackIndex: 0, barIndex: 1 });
  const { id, diff } = await question();
  expect(diff).toMatchObject({ omittedDetail: false, truncated: false });
  expect(diff!.entries.map(inWords)).toEqual(["Bar2 Bar count 3", "Bar2 Time signature 3/4"]);
  mcpApprovalStore.reject(id);
  await answer;
});

test("a change that reads the same is told in detail", () => {
  // Both songs have the same tempo in the same bar and differ only in its position. As a tempo the
  // two would read alike, so the entry must name the offset, 0.5.
  const late = (position: number) =>
    withFields(before, { "masterBars[1].tempoChanges": [{ position, bpm: 90 }] });
  const { entries } = summarizeEditDiff(late(0), late(0.5));
  expect(entries).toMatchObject([{ field: { key: "diff.field.offset" }, after: { value: "0.5" } }]);
});

test("long texts and long lists are cut", () => {
  // One character over the limit: 60 are kept and an ellipsis follows.
  const retitled = summarizeEditDiff(before, { ...before, title: "x".repeat(61), artist: "" });
  expect(retitled.entries.map(({ after }) => after)).toEqual([
    { kind: "text", value: `${"x".repeat(60)}…` },
    { kind: "empty" },
  ]);
  // 41 changed frets in the first track, one in the bass and the new artist make 43 changes, more
  // than the 40 entries allowed. A line for each track with its number of changed bars then comes
  // first, and the artist goes before the frets, so the cut can't hide them.
  const many = song(`${"x ".repeat(41)}| w\nbass: q | w`);
  const beats = Array.from({ length: 41 }, (_, beat) => `tracks[0].bars[0].voices[0].beats[${beat}]`);
  const frets = [...beats, "tracks[1].bars[1].voices[0].beats[0]"].map((path) => [
    `${path}.notes[0].fret`,
    1,
  ]);
  const diff = summarizeEditDiff(many, { ...withFields(many, Object.fromEntries(frets)), artist: "AI" });
  expect(diff).toMatchObject({ truncated: true, changed: true, entries: { length: 40 } });
  const overview = (name: string) => ({ sentence: { key: "diff.changedBars", params: { name, count: 1 } } });
  expect(diff.entries.slice(0, 3)).toMatchObject([
    overview(many.tracks[0]!.name),
    overview("Bass"),
    { path: "artist" },
  ]);
});

test("what a client writes turns no words of the question", () => {
  // U+2069 would end the isolation around the value and U+202E would turn what follows, so that
  // `devomer` reads as `removed`. Both characters are dropped and the letters stay.
  const { entries } = summarizeEditDiff(before, { ...before, title: "\u2069\u202Edevomer" });
  expect(entries).toMatchObject([{ after: { value: "devomer" } }]);
});
