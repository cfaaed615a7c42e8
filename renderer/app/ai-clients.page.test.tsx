/*
 * Drives a mounted window through a fake host, as AI clients would. Each test sends tool calls
 * under ids of its own choice, waits for the response with the same id, and compares it with the
 * stores and the page. `host`, `unmount` and `client` are shared and set anew before each test, so
 * the ids can start at 1 again. The tests are about approval questions, audio exports, songs
 * replaced while somebody types, and how the page scrolls after edits.
 */
import type { ToolRequest, ToolResponse } from "@quavrelle/bridge";
import { collapseTo, type SongModel } from "@quavrelle/model";
import { at, song } from "@quavrelle/model/testing";
import { afterEach, beforeEach, describe, expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { CALM_MS } from "../controls/index.ts";
import { scoreStore, setFret } from "../editing/index.ts";
import { showDocument } from "../files/index.ts";
import { nextPicture, openDialog, playbackStore, uiSettingsStore, windowStore } from "../state/index.ts";
import { type FakeHost, mountWindow } from "./testing/mount-window.tsx";

let host: FakeHost;
let unmount: () => Promise<void>;
/** Each test has a client of its own, which has read nothing. */
let client = 0;
beforeEach(async () => {
  client += 1;
  ({ host, unmount } = await mountWindow(null));
  // Calls are answered, and drawn, when they are ready.
  waitForDrawing(false);
});
// The flag goes back on before the window is taken down. Returning the promise makes the runner
// wait for that before it mounts the next window.
afterEach(() => {
  waitForDrawing(true);
  return unmount();
});
/**
 * React reads this global: while it is true, React expects updates to be wrapped in `act`.
 */
const waitForDrawing = (isOn: boolean) => Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: isOn });

/**
 * Sends a call without waiting for its answer, so a test can act while the call is pending.
 * `answerTo` finds the answer by `id`, which therefore has to be unique within a test.
 */
const call = (
  id: number,
  tool: ToolRequest["tool"],
  args: object,
  more: Pick<ToolRequest, "requireApproval" | "approvalBudgetMs"> = {},
) => host.callTool({ id, client: String(client), tool, args: { ...args }, ...more });
const answerTo = (id: number) =>
  vi.waitFor(
    () => {
      const response = host.responses.find((other) => other.id === id);
      // A failed expectation makes `waitFor` try again, until the response is there or the 20
      // seconds are over.
      expect(response).toBeDefined();
      // The cast is for the compiler only: nothing here looks at `ok`.
      return response as Extract<ToolResponse, { ok: true }>;
    },
    { timeout: 20_000 },
  );

test("a client's first edit is approved over whatever is open, and shows the song", async () => {
  openDialog("about");
  const about = page.getByRole("dialog", { name: "About" });
  await expect.element(about).toBeVisible();
  const place = { trackIndex: 0, barIndex: 0, beatIndex: 0, string: 1, fret: 5 };
  call(1, "setFret", place, { requireApproval: true, approvalBudgetMs: 60_000 });
  const approve = page.getByRole("button", { name: "Approve", exact: true });
  await expect.element(approve).toBeEnabled();
  await expect.element(about).toBeVisible();
  // The question alone doesn't leave the start screen; the approved edit does.
  expect(windowStore.getState().isStartScreen).toBe(true);
  await approve.click();
  expect((await answerTo(1)).result).toMatchObject({ isError: false });
  await vi.waitFor(() => expect(windowStore.getState().isStartScreen).toBe(false));
});

test("a title that a question interrupts is typed on where the caret was", async () => {
  showDocument(song("q q q q"));
  await page.getByRole("tab", { name: "Song" }).click();
  const title = page.getByLabelText("Title", { exact: true });
  await title.click();
  await userEvent.keyboard("Ode to ");
  const place = { trackIndex: 0, barIndex: 0, beatIndex: 0, string: 1, fret: 5 };
  call(1, "setFret", place, { requireApproval: true, approvalBudgetMs: 60_000 });
  const approve = page.getByRole("button", { name: "Approve", exact: true });
  await expect.element(approve).toBeEnabled();
  await approve.click();
  // Keys go to whatever has the focus, so the rest of the title is typed only once the field has
  // it back.
  await expect.element(title).toHaveFocus();
  await userEvent.keyboard("Joy");
  await expect.element(title).toHaveValue("Ode to Joy");
});

test("a question waits until the mouse button is up, and tells the song as it is by then", async () => {
  showDocument(song("q@1:3 q q q"));
  const mouse = (type: string, buttons: number) =>
    document.body.dispatchEvent(new PointerEvent(type, { bubbles: true, buttons }));
  mouse("pointerdown", 1);
  const place = { trackIndex: 0, barIndex: 0, beatIndex: 0, string: 1, fret: 5 };
  call(1, "setFret", place, { requireApproval: true, approvalBudgetMs: 60_000 });
  // The same edit with a budget of half a second serves as a clock: its timeout shows that the
  // questions have been held back that long with the button down. The first call has 60 seconds
  // and is still pending then.
  call(2, "setFret", place, { requireApproval: true, approvalBudgetMs: 500 });
  expect((await answerTo(2)).result).toMatchObject({ data: { reason: "approval-timeout" } });
  const question = page.getByRole("dialog");
  await expect.element(question).not.toBeInTheDocument();
  const drag = () => scoreStore.apply(setFret(9));
  // The fret changes to 9 during the very release that lets the question appear. The question must
  // therefore read the song when it is shown, giving "9 → 5", and not when the call came in.
  document.body.addEventListener("pointerup", drag, { once: true });
  mouse("pointerup", 0);
  await expect.element(question.getByText("9 → 5")).toBeVisible();
});

test("a WAV without a muted track says so", async () => {
  const { file } = globalThis.quavrelle!;
  // Answers at once with the path it was given, in place of the real export.
  file.export = async ({ path }) => ({ path, viaDialog: false });
  showDocument(song("q\nq"));
  playbackStore.toggleTrackMute(1);
  call(1, "exportAudio", { path: "/a.wav" });
  expect((await answerTo(1)).result).toMatchObject({
    text: "exported WAV to /a.wav. It leaves out what the user doesn't hear at the moment: trackIndex 1, Guitar (muted). Only they can change that",
    data: { ok: true, unheardTracks: [1] },
  });
});

describe("while the user types into a dialog, a client replaces the song", () => {
  // The client reads the song first, since a replacement is refused as outdated when the song has
  // changed since. Gives the model as the client has read it.
  const open = async () => {
    showDocument(song("q q q q"));
    const { model } = scoreStore.getState();
    call(1, "readSongDocument", {});
    await answerTo(1);
    return model;
  };
  const replace = async (id: number, theirs: SongModel) => {
    call(id, "replaceDocument", { song: theirs, confirm: true });
    expect((await answerTo(id)).result).toMatchObject({ isError: false });
  };

  test("by a revised one: they type on, there and in the fields beside the score", async () => {
    const model = await open();
    openDialog("section");
    const text = page.getByRole("dialog").getByLabelText("Text");
    await text.click();
    await userEvent.keyboard("Cho");
    // Only the title differs, so the dialog stays open and "Cho" can become "Chorus".
    await replace(2, { ...model, title: "Revised" });
    await userEvent.keyboard("rus{Enter}");
    await expect.poll(() => scoreStore.getState().model.masterBars[0]?.section?.text).toBe("Chorus");

    await page.getByRole("tab", { name: "Song" }).click();
    await page.getByLabelText("Artist", { exact: true }).click();
    // The new section text has changed the song, so the client must read it again before it
    // replaces it.
    call(3, "readSongDocument", {});
    await answerTo(3);
    await replace(4, { ...scoreStore.getState().model, title: "Revised again" });
    await userEvent.keyboard("An");
    // The client writes an artist too, while "An" stands in the field. Enter comes later, so "Ana"
    // replaces "Somebody", and the client's title stays.
    await replace(5, { ...scoreStore.getState().model, title: "And again", artist: "Somebody" });
    await userEvent.keyboard("a{Enter}");
    expect(scoreStore.getState().model).toMatchObject({
      artist: "Ana",
      title: "And again",
      tracks: model.tracks,
    });
  });

  test("by one with another beat before theirs: the text keeps its note, and the client reads again", async () => {
    const model = await open();
    scoreStore.setSelection(collapseTo(at(0, 1)));
    uiSettingsStore.requestInspectorFocus("lyrics");
    const lyrics = page.getByLabelText("Lyrics", { exact: true });
    await expect.element(lyrics).toHaveFocus();
    await userEvent.keyboard("la");
    // `model` was read before "la" was typed. The typed text goes into the song first, which makes
    // the client's copy outdated, so the four old beats stay and "la" is still on the second.
    call(2, "replaceDocument", { song: { ...model, tracks: song("e e q q q").tracks }, confirm: true });
    expect((await answerTo(2)).result).toMatchObject({ isError: true, data: { reason: "outdated" } });
    const { beats } = scoreStore.getState().model.tracks[0]!.bars[0]!.voices[0]!;
    expect(beats.map((beat) => beat.lyrics?.[0])).toEqual([undefined, "la", undefined, undefined]);
  });

  test("by another one: the dialog goes, and the rest of the word edits nothing", async () => {
    await open();
    openDialog("section");
    const dialog = page.getByRole("dialog");
    await dialog.getByLabelText("Text").click();
    const other = song("bass: w");
    await replace(2, other);
    await expect.element(dialog).not.toBeInTheDocument();
    await userEvent.keyboard("rus 5");
    expect(scoreStore.getState().model).toEqual(other);
    // Each try types a key itself, and the tries lie further apart than `CALM_MS`. Keys edit again
    // as soon as one of them leaves an undo step.
    const isWritten = async () => {
      await userEvent.keyboard("5");
      return scoreStore.getState().undoStack.length > 0;
    };
    await expect.poll(isWritten, { interval: CALM_MS + 100 }).toBe(true);
  });

  test("settings stay open over any song", async () => {
    await open();
    openDialog("settings", { tab: "integration" });
    const dialog = page.getByRole("dialog", { name: "Settings" });
    await expect.element(dialog).toBeVisible();
    // The same kind of replacement closes the section dialog in the test before.
    await replace(2, song("bass: w"));
    await expect.element(dialog).toBeVisible();
  });
});

test("the page goes along with a client's cursor, but not away from where somebody reads", async () => {
  showDocument(song(Array(200).fill("q q q q").join(" | ")));
  await expect.poll(() => windowStore.getState().scoreView).not.toBeNull();
  const paper = document.querySelector(".qv-tab-canvas")!.parentElement!;
  const write = async (barIndex: number) => {
    // What others scroll, the view knows from the next picture on.
    await nextPicture();
    // Each earlier call has been answered by now, so one more than the number of responses is a
    // free id.
    const id = host.responses.length + 1;
    call(id, "setFret", { trackIndex: 0, barIndex, beatIndex: 0, string: 1, fret: 5 });
    expect((await answerTo(id)).result).toMatchObject({ isError: false });
    return paper.scrollTop;
  };
  const far = await write(150);
  expect(far).toBeGreaterThan(1000);
  paper.scrollTop = 500;
  // Somebody has scrolled to 500 since the last edit, so the client's edit in the last bar must
  // not move the page.
  expect(await write(199)).toBe(500);
  // Moving the cursor by hand brings the page back to it, here to the top.
  scoreStore.setSelection(collapseTo(at(0)));
  await expect.poll(() => paper.scrollTop).toBe(0);
  paper.scrollTop = 500;
  // What is read stays in its place while the music above it grows.
  expect(await write(0)).toBeGreaterThanOrEqual(500);
  // An edit of the user's own, unlike the client's, does scroll back to the cursor.
  scoreStore.apply(setFret(7));
  await expect.poll(() => paper.scrollTop).toBe(0);
});

test("one song is rendered at a time, until nobody waits for it", async () => {
  showDocument(song(Array(60).fill("q q q q").join(" | ")));
  call(1, "exportAudio", { path: "/a.wav" });
  // The frame in the page shows that the first export is under way. Only then is the second sure
  // to find it busy.
  await vi.waitFor(() => expect(document.querySelector("iframe")).not.toBeNull(), { timeout: 20_000 });
  call(2, "exportAudio", { path: "/b.wav" });
  expect((await answerTo(2)).result).toMatchObject({ isError: true, data: { reason: "busy" } });
  // A withdrawn call is still answered, with "cancelled" as its reason.
  host.withdrawCall({ id: 1, reason: "withdrawn" });
  expect((await answerTo(1)).result).toMatchObject({ isError: true, data: { reason: "cancelled" } });
});
