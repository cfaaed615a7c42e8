/*
 * Tests the whole window as mountWindow builds it, against a main process in memory. Input goes in
 * through the host, the menu, real keys and clicks; results are read from the stores, the page and
 * what the host has kept: files, autosaves, titles and calls. Each test gets a new window and
 * gives it back in afterEach. The small helpers wrap changes in act, and what is loaded or
 * answered later is awaited by eventually or expect.element, since checking at once would be too
 * early.
 */
import { LOCALES } from "@quavrelle/i18n";
import { at, song } from "@quavrelle/model/testing";
import { act } from "react";
import { afterEach, beforeEach, describe, expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { createStore, useStore } from "zustand";
import { askToDeleteTrack } from "../actions/index.ts";
import { takeStore } from "../audio-input/index.ts";
import { insertBeat, moveTrackTo, scoreStore, selectTrack } from "../editing/index.ts";
import { retitle } from "../editing/testing/edited.ts";
import { flushAutosave, listRecoveries, restoreRecovery, showDocument } from "../files/index.ts";
import { pedalboardStore } from "../sound/index.ts";
import {
  dialogStore,
  getTranslator,
  openDialog,
  playbackStore,
  publishLocale,
  uiSettingsStore,
  windowStore,
} from "../state/index.ts";
import { type FakeHost, mountWindow } from "./testing/mount-window.tsx";

/**
 * Lets a test break the drawing from outside: any truthy fault is thrown at the next render.
 */
const drawing = createStore(() => ({ fault: null as unknown }));
/**
 * Stands beside the app inside AppErrorBoundary, so what it throws takes the same way as an error
 * in the app's own drawing.
 */
function FaultyDrawing() {
  const { fault } = useStore(drawing);
  if (fault) throw fault;
  return null;
}

let host: FakeHost;
/**
 * Can be replaced by a test that mounts a window of its own, so that afterEach always takes down
 * the one that stands.
 */
let unmount: () => Promise<void>;
beforeEach(async () => {
  vi.spyOn(console, "info").mockImplementation(() => {});
  // Some tests fail things on purpose, and their messages would fill the output.
  vi.spyOn(console, "error").mockImplementation(() => {});
  // The parentheses are needed: a statement that begins with a brace would be read as a block, not
  // as an assignment.
  ({ host, unmount } = await mountWindow(<FaultyDrawing />));
});
afterEach(async () => {
  // Before the stores are set back, so that no window draws these changes any more.
  await unmount();
  drawing.setState({ fault: null });
  // Tests here look up buttons by their English names, so a test that changed the language must
  // not leave it behind.
  await uiSettingsStore.setLocalePreference("en");
  publishLocale("en");
  // Also takes back the spies that tests have put on the file, autosave and clipboard calls.
  vi.restoreAllMocks();
});

/**
 * Shows the song directly, without the question about unsaved changes, also over a song that has
 * some.
 */
const open = (text: string, options?: { dirty: boolean; filePath?: string }) =>
  act(async () => showDocument(song(text), options));
/**
 * A small edit that can be recognized later by its title.
 */
const edit = (title: string) => act(async () => void scoreStore.apply(retitle(title)));
const choose = (id: Parameters<FakeHost["chooseInMenu"]>[0]) => act(async () => host.chooseInMenu(id));
const titleNow = () => scoreStore.getState().model.title;
/** Score and sound are loaded with the first document, which takes a busy machine a while. */
const eventually = (hold: () => void) => vi.waitFor(hold, { timeout: 10_000 });
/**
 * Needed before keys, clicks or measurements that depend on the drawn score.
 */
const scoreIsShown = () => eventually(() => expect(windowStore.getState().scoreView).not.toBeNull());
/**
 * A function, so that each use looks the dialog up in the page as it is then.
 */
const question = () => page.getByRole("dialog", { name: "Unsaved Changes" });

// mountWindow draws in StrictMode, which runs effects, cleans them up and runs them again. A
// listener left over from the first run would zoom a second time and go past 110%.
test("what the main process sends arrives once, though effects run twice in development", async () => {
  await choose("file.new");
  await choose("view.zoomIn");
  await expect.element(page.getByRole("button", { name: "Zoom" })).toHaveTextContent("110%");
});

test("without a main process the window still stands", async () => {
  // Takes down the window of beforeEach first, so that two never stand at once.
  await unmount();
  await mountWindow(null, { hasHost: false }).then((mounted) => {
    // Handed over for afterEach, which would otherwise unmount the first window again and leave
    // this one.
    unmount = mounted.unmount;
  });
  await open("w");
  await expect.element(page.getByRole("main")).toBeVisible();
});

test("the key that plays moves the song on, and stops it again", async () => {
  await open("w | w");
  await scoreIsShown();
  const port = () => windowStore.getState().sequencePort;
  await eventually(() => expect(port()).not.toBeNull());
  await act(() => userEvent.keyboard(" "));
  // The position shows that time really passes, which a flag for playing wouldn't.
  await eventually(() => expect(port()?.position()).toBeGreaterThan(0.1));
  await expect.element(page.getByRole("main")).toHaveClass("is-playing");
  await act(() => userEvent.keyboard(" "));
  expect(port()?.isPlaying()).toBe(false);
});

// Each press turns the wish around: one press plays, two cancel each other out, three play again.
// So two is the one case that must stay silent.
test.each([
  ["plays as soon as it can, when asked to", 1],
  ["stays silent when asked to pause again", 2],
  ["plays when asked once more", 3],
])("a song that is still being opened %s", async (_, presses) => {
  await open("w | w", { dirty: false });
  // Gives the song a path and unsaved changes, so that the save puts a file on the fake disk that
  // can be opened below.
  await act(async () =>
    scoreStore.replaceDocument(song("w | w"), { filePath: "/song.quavrelle", dirty: true }),
  );
  await choose("file.save");
  await choose("file.close");
  // The port of the closed song has to be gone, or the keys would reach that one.
  await eventually(() => expect(windowStore.getState().sequencePort).toBeNull());
  const { file } = globalThis.quavrelle!;
  const disk = Promise.withResolvers<void>();
  // Taken before the spy replaces it, so that the spy can still read the real content.
  const read = file.read;
  // Holds up just the first read, until the test resolves disk. The presses fall into that time.
  vi.spyOn(file, "read").mockImplementationOnce(async (request) => {
    await disk.promise;
    return read(request);
  });
  // Collects each value that is published, so a start that is stopped again at once is noticed as
  // well.
  const states = new Set<boolean>();
  const leave = playbackStore.subscribe(({ isPlaying }) => states.add(isPlaying));
  await act(async () => host.openPath("/song.quavrelle"));
  // One act for each press, so that the window has taken in one before the next comes.
  for (let press = 0; press < presses; press += 1) await act(() => userEvent.keyboard(" "));
  await act(async () => disk.resolve());
  await eventually(() => expect(windowStore.getState().sequencePort).not.toBeNull());
  expect(windowStore.getState().sequencePort?.isPlaying()).toBe(presses !== 2);
  // With two presses true must not have come up even for a moment.
  expect(states.has(true)).toBe(presses !== 2);
  leave();
});

test("beats are pasted into the score, never into a text", async () => {
  await open("q q q q");
  await scoreIsShown();
  await choose("edit.copy");
  const paste = (text: string) => {
    const clipboardData = new DataTransfer();
    clipboardData.setData("text/plain", text);
    // dispatchEvent returns false when a listener has prevented the default. So false means that
    // the score took the paste, and true that it was left to the browser. Without cancelable it
    // would be true in both cases.
    return window.dispatchEvent(new ClipboardEvent("paste", { clipboardData, cancelable: true }));
  };
  // The text that Copy has written is recognized as beats.
  expect(paste(String(host.clipboard))).toBe(false);
  expect(paste("la la la")).toBe(true);
});

test("a song is exported as a MIDI file", async () => {
  await open("q q q q");
  // Set before the menu choice, which asks the host for a path.
  host.chosenPath = "/song.mid";
  await choose("file.exportMidi");
  // A standard MIDI file begins with the four letters MThd.
  await eventually(() => expect(host.files.get("/song.mid")).toMatch(/^MThd/));
});

test("a window that is closed during an export waits for the file, unless the user won't", async () => {
  await open("q q q q");
  host.chosenPath = "/song.mid";
  const closeDuringExport = async () => {
    // The hold must be in place before the export starts, so that its write can't finish before
    // the window is asked to close.
    const disk = host.hold();
    await choose("file.exportMidi");
    // Waits until the export counts as running; a request to close before that would meet no
    // export.
    await eventually(() => expect(windowStore.getState().exportCount).toBe(1));
    await act(async () => host.requestClose());
    await expect.element(page.getByRole("dialog")).toHaveTextContent("An export is still running");
    expect(host.confirmClose).not.toHaveBeenCalled();
    return disk;
  };
  const disk = await closeDuringExport();
  await act(async () => disk.release());
  // No answer was given: the end of the export closes the window by itself.
  await eventually(() => expect(host.confirmClose).toHaveBeenCalledOnce());
  expect(host.files.get("/song.mid")).toMatch(/^MThd/);

  // The calls of the first round would otherwise count in the second.
  host.confirmClose.mockClear();
  const dead = await closeDuringExport();
  await act(() => page.getByRole("button", { name: "Close Now" }).click());
  // Confirmed while the write is still held, so this came from the button and not from the end of
  // the export.
  expect(host.confirmClose).toHaveBeenCalledOnce();
  dead.release();
});

test("menu actions see the song as it is now", async () => {
  await open("q q q q");
  await edit("edited");
  // The title of the window is the song's title, a dash and the program's name.
  expect(host.titles.at(-1)).toMatchObject({ dirty: true, title: "edited — Quavrelle" });
  await choose("edit.undo");
  expect(titleNow()).not.toBe("edited");
  await choose("edit.redo");
  expect(titleNow()).toBe("edited");
});

test("on the start screen the window's title follows the language, also behind a closed song", async () => {
  await choose("file.new");
  await scoreIsShown();
  await choose("file.close");
  // Closing is done when the start screen is back; the language changes only after that.
  await eventually(() => expect(windowStore.getState().isStartScreen).toBe(true));
  await act(() => uiSettingsStore.setLocalePreference("es"));
  // Awaited, because the window's title follows after the preference has been set.
  await eventually(() =>
    expect(host.titles.at(-1)).toMatchObject({ title: `${getTranslator().t("song.untitled")} — Quavrelle` }),
  );
  // Makes sure that the text did change. With the English words still in use, the check above
  // would prove nothing.
  expect(getTranslator().t("song.untitled")).not.toBe("Untitled Song");
});

test("a title that is typed and taken back leaves the song as saved", async () => {
  await open("q q q q");
  await act(() => page.getByRole("tab", { name: "Song" }).click());
  await act(() => page.getByLabelText("Title", { exact: true }).click());
  // The title counts as changed with the first letter, while the field still has the focus.
  await act(() => userEvent.keyboard("{End}a"));
  expect(host.titles.at(-1)).toMatchObject({ dirty: true });
  await act(() => userEvent.keyboard("{Backspace}"));
  // The song is back at what was saved, so it must no longer count as changed, although two keys
  // were pressed.
  expect(host.titles.at(-1)).toMatchObject({ dirty: false });
  await act(() => userEvent.keyboard("a"));
  // Opened while the field still holds a typed letter, which must not reach the new song.
  await open("w");
  expect(host.titles.at(-1)).toMatchObject({ dirty: false });
});

// Two places where the focus can be when a new song comes: a text field, and a control outside the
// score. In the second case the 1 is typed into the score first, so that this song has an unsaved
// change too.
test.each([
  [
    "the title that was being typed",
    async () => {
      await act(() => page.getByRole("tab", { name: "Song" }).click());
      await act(() => page.getByLabelText("Title", { exact: true }).click());
    },
  ],
  ["a control that F6 led to", () => act(() => userEvent.keyboard("1{F6}{Tab}"))],
])("a new song takes the keyboard from %s", async (_, leave) => {
  await open("q q q q");
  await scoreIsShown();
  await leave();
  // In the title field this letter is the unsaved change that makes the next step ask.
  await act(() => userEvent.keyboard("a"));
  await choose("file.new");
  // Other buttons may have the same name; last() takes the final one in the page.
  await expect.element(page.getByRole("button", { name: "Save", exact: true }).last()).toHaveFocus();
  await act(() => userEvent.keyboard("{Tab}"));
  await expect.element(question().getByRole("button", { name: "Don’t Save" })).toHaveFocus();
  await act(() => userEvent.keyboard("{Enter}"));
  await eventually(() => expect(titleNow()).toBe("Untitled Song"));
  // The part of the page with the role "application" takes the notes. The focus must not go back
  // to where it was before the question.
  expect(document.activeElement?.role).toBe("application");
  // A key that tells the two places apart: in the score it is fret 5, in the title field it would
  // be a letter of the title.
  await act(() => userEvent.keyboard("5"));
  expect(titleNow()).toBe("Untitled Song");
  expect(scoreStore.getState().model.tracks[0]!.bars[0]!.voices[0]!.beats[0]!.notes[0]).toMatchObject({
    fret: 5,
  });
});

test("a song that comes while settings stand over the title gets the keys in its notes", async () => {
  await open("q q q q");
  await scoreIsShown();
  await act(() => page.getByRole("tab", { name: "Song" }).click());
  await act(() => page.getByLabelText("Title", { exact: true }).click());
  await act(async () => openDialog("settings", { tab: "general" }));
  // The focus is now in the dialog. What had it before, the title field, belongs to the song that
  // is about to go.
  await expect.element(page.getByRole("dialog", { name: "Settings" })).toHaveFocus();
  await open("w");
  // The notes of the new song get the focus, not the title field from which the dialog took it.
  await expect.element(page.getByRole("application")).toHaveFocus();
});

test("a crash of the drawing loses nothing and keeps nobody", async () => {
  await open("q q q q", { dirty: true });
  await edit("precious");
  // Left open on purpose, to see below that it doesn't come back after the crash.
  openDialog("pdf");
  await act(async () => drawing.setState({ fault: "no ink" }));
  await expect.element(page.getByRole("alert")).toHaveTextContent("no ink");
  // The work must be in an autosave by the time the error is shown.
  expect([...host.autosaves.values()].join()).toContain("precious");

  await act(async () => host.requestClose());
  // No question comes first: the work has been kept, and the crashed window couldn't draw one.
  await eventually(() => expect(host.confirmClose).toHaveBeenCalledOnce());

  // Before the click, which draws the app again; the same fault would throw once more.
  drawing.setState({ fault: null });
  await act(() => page.getByRole("button", { name: "Back to the Welcome Screen" }).click());
  await eventually(() => expect(windowStore.getState().recoveries).toHaveLength(1));
  // The crashed song has left the store. It is now to be found among the recoveries.
  expect(scoreStore.getState()).toMatchObject({ dirty: false, filePath: null });
  expect(windowStore.getState().isStartScreen).toBe(true);
  expect(dialogStore.getState().open).toBeNull();

  await act(() => restoreRecovery());
  // Restored work counts as unsaved, since no file of the user holds it yet.
  expect(scoreStore.getState()).toMatchObject({ dirty: true, model: { title: "precious" } });
  expect(windowStore.getState()).toMatchObject({ isStartScreen: false, recoveries: null });
});

test("work that a full disk can't keep survives a crash of the drawing, and is asked about", async () => {
  // No autosave can be written, so the score's store is the one place that still has the work.
  vi.spyOn(globalThis.quavrelle!.autosave, "write").mockRejectedValue(new Error("no space"));
  await open("w");
  await edit("precious");
  await act(async () => drawing.setState({ fault: "no ink" }));
  drawing.setState({ fault: null });
  await act(() => page.getByRole("button", { name: "Back to the Welcome Screen" }).click());
  await eventually(() => expect(windowStore.getState().isStartScreen).toBe(true));
  await choose("file.new");
  // The question shows that the song behind the start screen was not dropped, unlike in the test
  // above, where an autosave held it.
  await expect.element(page.getByRole("dialog")).toHaveTextContent("Unsaved Changes");
  expect(titleNow()).toBe("precious");
});

test("each piece of work that crashes left behind is offered in its turn", async () => {
  for (const title of ["older", "newer"]) {
    await open("w");
    await edit(title);
    // Writes the autosave now instead of waiting for its time.
    await act(() => flushAutosave());
  }
  // Another song takes the place of the last one, so that both pieces are left over.
  await open("w");
  await act(() => listRecoveries());
  // Made in the order older, newer and offered the other way round, the newest first.
  for (const title of ["newer", "older"]) {
    await act(() => restoreRecovery());
    expect(titleNow()).toBe(title);
    // After the first one a single entry is left. After the second the list is null and not empty,
    // so its length is undefined.
    expect(windowStore.getState().recoveries?.length).toBe(title === "newer" ? 1 : undefined);
  }
});

test("what crashes left behind is deleted only when the user agrees to the list", async () => {
  await open("w");
  await edit("precious");
  await act(() => flushAutosave());
  await open("w");
  // Brings up the start screen directly, with the card on it.
  await act(async () => windowStore.setState({ isStartScreen: true }));
  const card = page.getByRole("status");
  // Hides the outer question within this test; this dialog has another name.
  const question = page.getByRole("dialog", { name: "Discard this work for good?" });
  const ask = async () => {
    await act(() => card.getByRole("button", { name: "Discard" }).click());
    // The dialog names the work, so that the user sees what would be deleted.
    await expect.element(question).toHaveTextContent("precious");
  };
  await ask();
  await act(() => question.getByRole("button", { name: "Cancel" }).click());
  await expect.element(card).toBeVisible();
  // Cancel leaves both the card and the autosave on the disk.
  expect(host.autosaves.size).toBe(1);
  await ask();
  await act(() => question.getByRole("button", { name: "Discard" }).click());
  await eventually(() => expect(host.autosaves.size).toBe(0));
  expect(card.query()).toBeNull();
});

test("whoever opens a file again after a crash is offered the newer work", async () => {
  await open("w", { dirty: false, filePath: "/song.quavrelle" });
  // The file on the disk has the state before the edit; the autosave that follows is newer.
  await choose("file.save");
  await edit("newer");
  await act(() => flushAutosave());
  // Leaves the file, as if the window had been started again.
  await open("w");
  await act(() => listRecoveries());
  await act(async () => host.openPath("/song.quavrelle"));
  const restore = page.getByRole("button", { name: "Restore" });
  // It answers once the user has paused.
  await expect.element(restore).toBeEnabled();
  // The offer comes up because the path that is opened is that of the autosave.
  await act(() => restore.click());
  await eventually(() => expect(titleNow()).toBe("newer"));
  // Restored into the same file, but unsaved: a later save goes to this path.
  expect(scoreStore.getState()).toMatchObject({ dirty: true, filePath: "/song.quavrelle" });
});

test("a full disk that keeps no unsaved work is reported once, until it has room again", async () => {
  // Kept in a variable, because the loop below turns the failure off and on.
  const write = vi.spyOn(globalThis.quavrelle!.autosave, "write").mockRejectedValue(new Error("no space"));
  await open("w");
  await edit("unkept");
  await act(() => flushAutosave());
  await expect.element(page.getByRole("alert")).toHaveTextContent("no space");
  // Puts the first message away, so that a second one could be seen.
  await act(() => page.getByRole("button", { name: "Close" }).click());
  await edit("still unkept");
  await act(() => flushAutosave());
  // Writing has failed again, but the user has been told already.
  expect(windowStore.getState().error).toBeNull();

  // A write that succeeds makes the next failure news again. So the steps are: room and no
  // message, full and a message, room again and the message gone.
  for (const [isFull, told] of [
    [false, null],
    [true, expect.stringContaining("no space")],
    [false, null],
  ] as const) {
    if (isFull) write.mockRejectedValue(new Error("no space"));
    else write.mockResolvedValue();
    // The title differs from that of the step before, so each flush has something new to write.
    await edit(`full: ${isFull}`);
    await act(() => flushAutosave());
    // toEqual takes both kinds of expectation: null as it is, and the matcher for a text that
    // contains the words.
    expect(windowStore.getState().error).toEqual(told);
  }
});

describe("a choice in the score's menu is carried out", () => {
  const openMenu = async () => {
    await open("q q q q");
    await scoreIsShown();
    await act(() => page.getByRole("main").click({ button: "right", position: { x: 200, y: 100 } }));
  };
  // Counts the beats of the first bar, which has four at the start.
  const beatCount = () => scoreStore.getState().model.tracks[0]!.bars[0]!.voices[0]!.beats.length;

  test("by mouse", async () => {
    await openMenu();
    await act(() => page.getByRole("menuitem", { name: "Delete Beat" }).click());
    expect(beatCount()).toBe(3);
    expect(document.querySelector('[role="menu"]')).toBeNull();
  });

  test("by keyboard", async () => {
    await openMenu();
    // The entry is found by its first letters. The space is part of the search and must not choose
    // the entry that has the focus by then.
    await act(() => userEvent.keyboard("delete b"));
    await expect.element(page.getByRole("menuitem", { name: "Delete Beat" })).toHaveFocus();
    await act(() => userEvent.keyboard("{Enter}"));
    expect(beatCount()).toBe(3);
  });

  // The place to paste is kept in the store while the menu is open, and has to move along with
  // edits that come in the meantime.
  test("and Paste writes where a click would lead, wherever others have moved that", async () => {
    await open("e@1:5 q q");
    await choose("edit.copy");
    // Opens the menu by its state. The place is beat 3 of bar 0, just behind the three beats that
    // are there.
    await act(async () => windowStore.setState({ scoreMenuAt: { x: 9, y: 9, pasteAt: at(0, 3) } }));
    // Puts a beat in front of the others, as an edit from elsewhere would, without moving the
    // selection.
    await act(async () => scoreStore.apply(insertBeat("eighth"), 0, { keepsSelection: true }));
    await act(() => page.getByRole("menuitem", { name: "Paste" }).click());
    // The new eighth rest moves the place from 3 to 4, so the copied eighth lands behind the
    // second quarter. The last eighth rest fills the bar. Without that move the copy would come
    // before the second quarter.
    await eventually(() => expect(scoreStore.getState().model).toEqual(song("re e@1:5 q q e@1:5 re")));
  });
});

test("the score follows the cursor into the bars that its keys add", async () => {
  await open("w");
  await scoreIsShown();
  // One whole note fills the bar, so each press goes one bar further, and past the end a bar is
  // added: 45 presses lead from bar 0 to bar 45.
  await act(() => userEvent.keyboard("{ArrowRight}".repeat(45)));
  expect(scoreStore.getState().selection.focus.barIndex).toBe(45);
  const cursor = document.querySelector(".edit-cursor")!.getBoundingClientRect();
  const view = document.querySelector(".score-surface")!.getBoundingClientRect();
  expect(cursor.top).toBeGreaterThanOrEqual(view.top);
  // One pixel is allowed for rounding.
  expect(cursor.bottom).toBeLessThanOrEqual(view.bottom + 1);
});

test("the cursor leaves an instrument that is hidden, unless the user goes back to it", async () => {
  await open("q\nbass: q\ndrums: q");
  const trackNow = () => scoreStore.getState().selection.focus.trackIndex;
  await choose("track.hideFromMulti");
  // The cursor was in track 0, which is now hidden, and goes on to the next.
  expect(trackNow()).toBe(1);

  await act(async () => selectTrack(0));
  await act(() => userEvent.keyboard("5"));
  // Two edits: the hiding and the note. Going back to the track is none.
  expect(scoreStore.getState().undoStack).toHaveLength(2);
  // The user chose the hidden track, so writing there doesn't drive the cursor out again.
  expect(trackNow()).toBe(0);
  const { model } = scoreStore.getState();
  // A copy counts as another document. When that is shown, the choice of the hidden track no
  // longer holds.
  await act(async () => showDocument({ ...model }));
  expect(trackNow()).toBe(1);
});

test("beats are pasted where the cursor stood, however slow the clipboard is", async () => {
  await open("q q q q | rw | rw | rw");
  // Three steps with Shift extend the selection over all four quarters of the first bar, which are
  // then copied.
  await act(() => userEvent.keyboard("{Shift>}{ArrowRight>3/}{/Shift}{Control>}c{/Control}"));
  const clipboard = vi.spyOn(globalThis.quavrelle!.clipboard, "readText");
  // Each read takes 50 ms, so the keys that follow a paste are pressed before its text is there.
  clipboard.mockImplementation(async () => {
    await new Promise((resolve) => setTimeout(resolve, 50));
    return host.clipboard as string;
  });
  // Pastes in bar 1 and in bar 2, each time moving on at once, and ends in bar 3.
  await act(() => userEvent.keyboard("{Control>}{ArrowRight}v{ArrowRight}v{ArrowRight}{/Control}"));
  const beatCounts = () =>
    scoreStore.getState().model.tracks[0]!.bars.map((bar) => bar.voices[0]!.beats.length);
  // Bars 1 and 2 have the four quarters, and bar 3 still has its one whole rest. If a paste went
  // to where the cursor is when the text arrives, bar 3 would be written to.
  await eventually(() => expect(beatCounts()).toEqual([4, 4, 4, 1]));
  // The late pastes don't pull the cursor back either.
  expect(scoreStore.getState().selection.focus).toMatchObject({ barIndex: 3, beatIndex: 0 });
});

test("pasted again and again, beats follow each other", async () => {
  await open("e e q h | w");
  // With Control the selection takes in the whole first bar, so four beats are copied.
  await act(() => userEvent.keyboard("{Control>}{Shift>}{ArrowRight}{/Shift}c{/Control}"));
  const beatCounts = () =>
    scoreStore.getState().model.tracks[0]!.bars.map((bar) => bar.voices[0]!.beats.length);
  // Copying is finished only when the text is in the clipboard; a paste before that would find it
  // empty.
  await eventually(() => expect(host.clipboard).toContain("eighth"));
  // Three pastes without a pause, starting in bar 1. They fill bars 1, 2 and 3, though the song
  // had just two bars.
  await act(() => userEvent.keyboard("{Control>}{ArrowRight}vvv{/Control}"));
  await eventually(() => expect(beatCounts()).toEqual([4, 4, 4, 4]));
  // A fourth after a pause still goes behind the others and adds a fifth bar.
  await act(() => userEvent.keyboard("{Control>}v{/Control}"));
  await eventually(() => expect(beatCounts()).toEqual([4, 4, 4, 4, 4]));
});

test("what is pasted after an undo follows what was pasted before", async () => {
  await open("e e q h | w | w");
  await act(() => userEvent.keyboard("{Control>}{Shift>}{ArrowRight}{/Shift}c{/Control}"));
  await eventually(() => expect(host.clipboard).toContain("eighth"));
  const pasteOnce = async () => {
    // An edit makes a new model object, so a changed identity tells that the paste is done.
    const { model } = scoreStore.getState();
    await act(() => userEvent.keyboard("{Control>}v{/Control}"));
    await eventually(() => expect(scoreStore.getState().model).not.toBe(model));
  };
  await act(() => userEvent.keyboard("{Control>}{ArrowRight}{/Control}"));
  await pasteOnce();
  await pasteOnce();
  // The state with the bar pasted twice, to which the last step has to lead again.
  const twice = scoreStore.getState().model;
  // Takes back the second paste. The next one has to go to that same place, not over the first and
  // not one bar further.
  await act(() => userEvent.keyboard("{Control>}z{/Control}"));
  await pasteOnce();
  // Compared by content, since the repeated paste builds new objects.
  expect(scoreStore.getState().model).toEqual(twice);
});

// Two reasons for a refusal: the piano has no frets like those of the guitar, and the bass is
// another kind of stringed instrument.
test.each(["piano", "bass"])(
  "notes that a %s can't play are not pasted, and the window says why",
  async (instrument) => {
    await open(`q@2:3 h.\n${instrument}: w`);
    await act(() => userEvent.keyboard("{Control>}c{/Control}"));
    // The copy is there when the clipboard names the note's length.
    await eventually(() => expect(host.clipboard).toContain("quarter"));
    await act(async () => selectTrack(1));
    await act(() => userEvent.keyboard("{Control>}v{/Control}"));
    await expect.element(page.getByText("nothing was pasted", { exact: false })).toBeVisible();
    await act(async () => selectTrack(0));
    // The same clipboard fits the track it came from. The paste that works also takes the message
    // away.
    await act(() => userEvent.keyboard("{Control>}v{/Control}"));
    await eventually(() => expect(windowStore.getState().error).toBeNull());
  },
);

/** Inside `act` a question that is still to be drawn never comes. */
const answer = async (name: string) => {
  // So the dialog is awaited outside, and just the click is wrapped.
  await expect.element(question()).toBeVisible();
  await act(() => question().getByRole("button", { name, exact: true }).click());
};

describe("unsaved changes", () => {
  // Each test here starts with unsaved changes and a path, so Save can write without asking for a
  // place.
  beforeEach(() => open("q q q q", { dirty: true, filePath: "/old.quavrelle" }));

  test("hold up what would replace them until they are saved", async () => {
    await edit("old");
    await choose("file.new");
    await expect.element(question()).toBeVisible();
    // The new song waits as long as the question stands.
    expect(titleNow()).toBe("old");
    await answer("Save");
    await eventually(() => expect(titleNow()).toBe("Untitled Song"));
    // The file has the edited title, so it was written before the new song took its place.
    expect(host.files.get("/old.quavrelle")).toContain('"old"');
  });

  test("are asked about until the answer, not until the next song is drawn", async () => {
    await choose("file.new");
    await expect.element(question()).toBeVisible();
    const replaced = vi.fn();
    // Notes at each change of the store which song is there and whether the question is still in
    // the page at that moment.
    const end = scoreStore.subscribe(({ model }) => replaced(model.title, question().query()));
    // Outside `act`, which would put the drawing off.
    await question().getByRole("button", { name: "Don’t Save" }).click();
    await eventually(() => expect(replaced).toHaveBeenCalled());
    // The very first change must already find the question gone; a dialog that waits for the next
    // drawing would still be there.
    expect(replaced.mock.calls[0]).toEqual(["Untitled Song", null]);
    end();
  });

  test("are asked about no longer than the save takes that is under way", async () => {
    await edit("old");
    // The save can't finish until this is released, so the song still counts as unsaved when the
    // window is to close.
    const disk = host.hold();
    await choose("file.save");
    await act(async () => host.requestClose());
    await expect.element(question()).toBeVisible();
    await act(async () => disk.release());
    // Nobody has answered. The finished save settles the question, and the window goes on closing.
    await eventually(() => expect(host.confirmClose).toHaveBeenCalledOnce());
    expect(host.files.get("/old.quavrelle")).toContain('"old"');
  });

  test("include the pedals that were changed while the song plays", async () => {
    await open("w | w", { dirty: false, filePath: "/old.quavrelle" });
    await eventually(() => expect(windowStore.getState().sequencePort).not.toBeNull());
    await act(() => userEvent.keyboard(" "));
    // Changes the sound that is playing, not the song in scoreStore.
    await act(async () =>
      pedalboardStore.setLivePedalboard({ kind: "song", sound: "steelGuitar" }, { chain: [] }),
    );
    // The window counts as changed all the same, or closing it would lose the pedals without a
    // question.
    expect(host.titles.at(-1)?.dirty).toBe(true);
    await act(async () => host.requestClose());
    await answer("Save");
    await eventually(() => expect(host.confirmClose).toHaveBeenCalledOnce());
    // Saving has taken the live pedals over into the file.
    expect(host.files.get("/old.quavrelle")).toContain('"steelGuitar"');
  });

  test("include a take that still runs: it is written before anything is asked", async () => {
    await open("w");
    const write = () => {
      // The take ends before its notes are applied, as there must be no running take left to write
      // a second time.
      takeStore.setState({ take: null });
      scoreStore.apply(retitle("played"));
    };
    await act(async () => takeStore.setState({ take: { stop: () => null, write } }));
    // Nothing has been edited yet; the running take alone makes the window count as changed.
    expect(host.titles.at(-1)?.dirty).toBe(true);
    await act(async () => host.requestClose());
    await expect.element(question()).toBeVisible();
    // The question is about the song with the take in it, so Save would include what was played.
    expect(titleNow()).toBe("played");
  });

  test("stay when the answer is Cancel, and so does the window", async () => {
    await edit("old");
    await act(async () => host.requestClose());
    await answer("Cancel");
    // The host has to hear of the refusal too, as it is waiting for one of the two answers.
    expect(host.cancelClose).toHaveBeenCalledOnce();
    expect(host.confirmClose).not.toHaveBeenCalled();
    expect(titleNow()).toBe("old");
  });

  test("keep the window when saving them fails", async () => {
    // A tempo below zero is put in through the store, so that the save has a song it refuses to
    // write.
    await act(async () =>
      scoreStore.apply(({ model, selection }) => ({
        model: { ...model, tempoBpm: -1 },
        selection,
        label: "command.tempoChange",
      })),
    );
    await act(async () => host.requestClose());
    await answer("Save");
    // A failed save counts like Cancel: the window stays, and the work with it.
    await eventually(() => expect(host.cancelClose).toHaveBeenCalledOnce());
    // The lookahead rejects a message that goes on to say "song has errors", so the alert has to
    // give another reason.
    await expect.element(page.getByRole("alert")).toHaveTextContent(/Save failed: (?!.*song has errors)/);
  });
});

test("a bar that is too short is counted, listed, and a click away", async () => {
  // The third bar has a half note where a whole bar is due, so the count is 1.
  await open("w | w | h");
  await act(() => page.getByRole("button", { name: "Bar length 1" }).click());
  await act(() => page.getByRole("button", { name: /bar 3/ }).click());
  // Bars are counted from 1 in the list and from 0 in the selection.
  expect(scoreStore.getState().selection.focus).toMatchObject({ barIndex: 2, beatIndex: 0 });
});

describe.each([
  [1024, 700],
  [1280, 840],
])("in a window of %i x %i", (width, height) => {
  test.each(LOCALES)("the bars hold all their tools side by side: %s", async (locale) => {
    // Set before the song is opened, so that the bars are laid out for this size from the start.
    await page.viewport(width, height);
    // Longer words make wider buttons, so each language is measured.
    await act(() => uiSettingsStore.setLocalePreference(locale));
    publishLocale(locale);
    await open("q q");
    await scoreIsShown();
    await act(async () => uiSettingsStore.setLayoutMode("horizontal"));
    for (const bar of [".toolbar", ".palette", ".statusbar"]) {
      // Takes the boxes in the order of the page. Hidden elements have no width and would look
      // like overlaps at 0.
      const boxes = [...document.querySelectorAll(`${bar} :is(button, .song-name, .bar-meter)`)]
        .map((element) => element.getBoundingClientRect())
        .filter((box) => box.width > 0);
      // A selector that matches nothing would pass the other checks.
      expect(boxes.length).toBeGreaterThan(0);
      // Rounded down, so that a fraction of a pixel is no overlap: an end at 100.4 becomes 100,
      // and a neighbour at 100.2 passes.
      const ends = boxes.map(({ right }) => Math.floor(right));
      expect(ends.at(-1)).toBeLessThanOrEqual(width);
      // slice(1) shifts the index by one, so each left edge is compared with the end of the box
      // before it. A button that wraps onto a second line starts further left and is caught as
      // well.
      const isOverlapping = boxes.slice(1).map(({ left }, index) => left < ends[index]!);
      expect(isOverlapping).not.toContain(true);
    }
  });
});

test("a double click that opens the neck writes no note there", async () => {
  await open("w@3:5 | w");
  await scoreIsShown();
  const { model } = scoreStore.getState();
  // Measured before the click, since the tab may move when the neck opens.
  const { x, y } = page.getByRole("tab", { name: "Fretboard" }).element().getBoundingClientRect();
  // Clicks a point and not the tab, so the second click hits whatever has come up there, as a real
  // mouse would.
  await userEvent.dblClick(document.body, { position: { x: x + 20, y: y + 15 }, force: true });
  await expect.element(page.getByRole("slider", { name: "Frets shown" })).toBeVisible();
  // Compared by identity: any edit at all would have made another object.
  expect(scoreStore.getState().model).toBe(model);
});

test("in a window that is too narrow for the toolbar only that moves to its last button", async () => {
  await page.viewport(720, 422);
  await open("q q");
  const last = page.getByRole("button", { name: "Toggle the inspector" }).element() as HTMLElement;
  // Focusing scrolls the button into view.
  last.focus();
  expect(last.getBoundingClientRect().right).toBeLessThanOrEqual(720);
  // The status bar still begins at the left edge, so the toolbar scrolled and not the whole page.
  expect(document.querySelector(".statusbar")!.getBoundingClientRect().left).toBe(0);
});

test("files that the system opens in a row end with the last one", async () => {
  await open("w", { dirty: false });
  // Writes two files to the fake disk, each with its own name as title.
  for (const title of ["one", "two"]) {
    await act(async () =>
      scoreStore.replaceDocument({ ...song("w"), title }, { filePath: `/${title}.quavrelle`, dirty: true }),
    );
    await choose("file.save");
  }
  // Both requests come before the first file can have been read.
  await act(async () => {
    host.openPath("/two.quavrelle");
    host.openPath("/one.quavrelle");
  });
  await eventually(() => expect(titleNow()).toBe("one"));

  const { file } = globalThis.quavrelle!;
  const slow = Promise.withResolvers<Awaited<ReturnType<typeof file.read>>>();
  // Holds up one read, the next. Later reads go to the fake disk again.
  vi.spyOn(file, "read").mockReturnValueOnce(slow.promise);
  await act(async () => {
    host.openPath("/one.quavrelle");
    host.openPath("/two.quavrelle");
  });
  // The second file is shown while the first is still being read.
  await eventually(() => expect(titleNow()).toBe("two"));
  // The first read is answered last, with the file's real content, and must not replace the newer
  // song.
  await act(async () => slow.resolve(await file.read({ path: "/one.quavrelle" })));
  expect(titleNow()).toBe("two");

  // The last request names a file that doesn't exist.
  await act(async () => {
    host.openPath("/one.quavrelle");
    host.openPath("/gone.quavrelle");
  });
  // A request that fails doesn't cancel the one before it. The message about the lost file comes
  // up beside the opened song.
  await eventually(() => expect(titleNow()).toBe("one"));
  await expect.element(page.getByText(/gone\.quavrelle/)).toBeVisible();
});

describe("a confirmed edit meets the song that it was meant for, or nothing", () => {
  const threeTracks = "q\nbass: q\ndrums: q";
  // Gives the number of tracks, not their names.
  const namesNow = () => scoreStore.getState().model.tracks.length;

  test("deleting a track that has moved", async () => {
    await open(threeTracks);
    // Keeps the track object itself, to find out later whether this very one is gone.
    const [, , drums] = scoreStore.getState().model.tracks;
    await act(async () => askToDeleteTrack(2));
    await expect.element(page.getByRole("dialog")).toBeVisible();
    // While the question stands, the order changes from guitar, bass, drums to drums, guitar,
    // bass. Index 2 is now the bass, so deleting by the old index would hit the wrong track.
    await act(async () => scoreStore.apply(moveTrackTo(2, 0)));
    await act(() => page.getByRole("button", { name: "Delete", exact: true }).click());
    expect(namesNow()).toBe(2);
    // toContain compares by identity, so this looks for the same drums and not for a track that is
    // alike.
    expect(scoreStore.getState().model.tracks).not.toContain(drums);
  });

  test("questions about a document that is gone are gone too", async () => {
    await open(threeTracks);
    await act(async () => askToDeleteTrack(2));
    await expect.element(page.getByRole("dialog")).toBeVisible();
    // The same notes, but another document: the question must not be carried over to it.
    await open(threeTracks);
    expect(page.getByRole("dialog").query()).toBeNull();
  });

  test("cutting when the clipboard can't be written", async () => {
    await open("q@1:5 q q q");
    const before = scoreStore.getState().model;
    // Makes the fake host's writeText throw.
    host.clipboard = new Error("busy");
    await choose("edit.cut");
    // The same object, so nothing was cut: beats that aren't in the clipboard must stay in the
    // score.
    expect(scoreStore.getState().model).toBe(before);
    host.clipboard = "";
    await choose("edit.cut");
    // With a clipboard that works the same command does cut, so the check above didn't pass for
    // lack of anything to cut.
    await eventually(() => expect(scoreStore.getState().model).not.toBe(before));
  });
});
