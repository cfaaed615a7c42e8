import type { MenuActionId } from "@quavrelle/bridge";
import { collapseTo, type EditCommand, getBeat } from "@quavrelle/model";
import { at, song } from "@quavrelle/model/testing";
import { act, type MouseEvent } from "react";
import { createRoot, type Root } from "react-dom/client";
import { afterEach, beforeEach, describe, expect, onTestFinished, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { enterField } from "../controls/index.ts";
import { insertBeat, scoreStore } from "../editing/index.ts";
import { playbackStore, uiSettingsStore, windowStore } from "../state/index.ts";
import { MENU_COMMANDS, runAction } from "./actions.ts";
import { KeyboardController } from "./keyboard.tsx";

/** Hears of what is no edit. */
const onAppAction = vi.fn<(id: MenuActionId) => unknown>();
const onMenuKey = vi.fn();
const onClick = vi.fn();
const onRightClick = vi.fn((event: MouseEvent) => event.preventDefault());
const onFretBufferChange = vi.fn<(digits: string | null) => void>();
let root: Root;

const mount = (isDialogOpen: boolean) =>
  act(() =>
    root.render(
      <>
        <KeyboardController
          isDialogOpen={isDialogOpen}
          onAppAction={(id) => (MENU_COMMANDS[id] ? runAction(id) : onAppAction(id))}
          onMenuKey={onMenuKey}
          onFretBufferChange={onFretBufferChange}
        />
        {/* biome-ignore lint/a11y/noNoninteractiveTabindex: as the score has it */}
        <div role="application" aria-label="Score" tabIndex={0} />
        <input aria-label="Title" />
        <input type="checkbox" aria-label="Loop" />
        <div role="menu">
          <button type="button">Item</button>
        </div>
        <div data-region="tools">
          <button type="button" onClick={onClick} onContextMenu={onRightClick}>
            New
          </button>
          <button type="button" onClick={onClick}>
            Open
          </button>
        </div>
        <div data-region="inspector">
          <button type="button" role="tab" aria-selected={false}>
            Song
          </button>
          <button type="button" role="tab" aria-selected={true}>
            Beat
          </button>
          <input aria-label="Lyrics" />
          <input aria-label="Chord" />
        </div>
      </>,
    ),
  );

beforeEach(async () => {
  Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });
  root = createRoot(document.body.appendChild(document.createElement("div")));
  scoreStore.replaceDocument(song("q@1:7 q@1:7 h@1:7"));
  windowStore.setState({ isStartScreen: false });
  await mount(false);
});

afterEach(async () => {
  await act(() => root.unmount());
  document.body.replaceChildren();
  playbackStore.setIsPlaying(false);
  vi.clearAllMocks();
});

const fretsOfBar = () =>
  scoreStore.getState().model.tracks[0]!.bars[0]!.voices[0]!.beats.map((beat) => beat.notes[0]?.fret);
const pause = (milliseconds: number) => new Promise((resolve) => setTimeout(resolve, milliseconds));

/** At once, however busy the machine is. Gives whether the key was answered. */
function press(key: string, init: KeyboardEventInit = {}): boolean {
  const event = new KeyboardEvent("keydown", { key, bubbles: true, cancelable: true, ...init });
  document.body.dispatchEvent(event);
  return event.defaultPrevented;
}

test("two digits in quick succession make one fret and one undo step", () => {
  for (const digit of "12") press(digit);
  expect(fretsOfBar()).toEqual([12, 7, 7]);
  expect(scoreStore.getState().undoStack).toHaveLength(1);
  expect(onFretBufferChange.mock.calls).toEqual([["1"], [null]]);
});

test("an AI client's edit between two digits leaves them one fret", () => {
  for (const key of ["ArrowRight", "1"]) press(key);
  const insertAhead: EditCommand = (state) => insertBeat()({ ...state, selection: collapseTo(at(0)) });
  scoreStore.apply(insertAhead, 0, { keepsSelection: true, isByClient: true });
  press("2");
  expect(fretsOfBar()).toEqual([undefined, 7, 12, 7]);
});

test("a digit typed to a piano shows its keys", async () => {
  scoreStore.replaceDocument(song("piano: w"));
  await userEvent.keyboard("5");
  expect(uiSettingsStore.getState()).toMatchObject({ isBottomPanelOpen: true, bottomPanelTab: "fretboard" });
});

test("digits that make no fret together, or come late, are frets of their own", async () => {
  await userEvent.keyboard("4");
  await userEvent.keyboard("5");
  expect(fretsOfBar()).toEqual([5, 7, 7]);
  await userEvent.keyboard("{ArrowRight}1");
  await pause(650);
  await userEvent.keyboard("2");
  expect(fretsOfBar()).toEqual([5, 2, 7]);
});

test("the first digit counts, also where it changes nothing", async () => {
  await userEvent.keyboard("7{ArrowRight}1{ArrowLeft}{ArrowRight}12");
  expect(fretsOfBar()).toEqual([7, 12, 7]);
});

test("a held key moves on, but switches nothing on and off", async () => {
  await userEvent.keyboard("{ArrowRight>2/}{1>3/}");
  expect(fretsOfBar()).toEqual([7, 7, 1]);
  await userEvent.keyboard("{ >4/}");
  expect(onAppAction.mock.calls).toEqual([["play.playPause"]]);
});

test("moving the cursor ends the number", async () => {
  await userEvent.keyboard("1{ArrowRight}2");
  expect(fretsOfBar()).toEqual([1, 2, 7]);
});

test.each([
  ["in a text field", () => document.querySelector("input")?.focus(), [7, 7, 7]],
  ["in a menu", () => document.querySelector("button")?.focus(), [7, 7, 7]],
  ["while a dialog is open", () => mount(true), [7, 7, 7]],
  ["during playback", () => playbackStore.setIsPlaying(true), [7, 7, 7]],
  ["at a check box", () => document.querySelector<HTMLElement>("[type=checkbox]")?.focus(), [3, 7, 7]],
])("a digit typed %s", async (_, prepare, frets) => {
  await prepare();
  await userEvent.keyboard("3");
  expect(fretsOfBar()).toEqual(frets);
});

test("keys edit, move and extend", async () => {
  await userEvent.keyboard("x{Shift>}{ArrowRight}{/Shift}.");
  const { model, selection } = scoreStore.getState();
  expect(selection).toEqual({ anchor: at(0), focus: at(0, 1) });
  expect(getBeat(model, at(0))).toMatchObject({ dots: 1, notes: [{ isDead: true }] });
  expect(getBeat(model, at(0, 1))?.dots).toBe(1);
});

test("a held key that empties a second voice leaves the first alone", async () => {
  scoreStore.replaceDocument(song("q q h / h@5:3 h@5:5"));
  scoreStore.setSelection(collapseTo({ ...at(0), voiceIndex: 1 }));
  await userEvent.keyboard("{Control>}{Delete>6/}{/Control}");
  const [bar] = scoreStore.getState().model.tracks[0]!.bars;
  expect(bar!.voices.map(({ beats }) => beats.length)).toEqual([3]);
});

test("keys behind a paste wait until its notes are there", async () => {
  const { promise: clipboard, resolve: answer } = Promise.withResolvers<void>();
  onAppAction.mockImplementationOnce(async () => {
    await clipboard;
    scoreStore.setSelection(collapseTo(at(0, 1)));
  });
  await userEvent.keyboard("{Control>}v{/Control}{ArrowRight}5");
  expect(scoreStore.getState().selection.focus).toEqual(at(0));
  answer();
  await expect.poll(fretsOfBar).toEqual([7, 7, 5]);
});

test("a held key that began at a rest takes the rests of its bar, and no note", async () => {
  scoreStore.replaceDocument(song("q re re rq | re q"));
  scoreStore.setSelection(collapseTo(at(0, 1)));
  await userEvent.keyboard("{Control>}{Delete>6/}{/Control}");
  expect(scoreStore.getState().model).toEqual(song("q | re q"));
});

test("a key that can't move the cursor any further lets go of the selection, and shows the cursor", async () => {
  const scrollToAddress = vi.fn();
  windowStore.setState({ scoreView: { scrollToAddress } as never });
  onTestFinished(() => windowStore.setState({ scoreView: null }));
  await userEvent.keyboard("{Shift>}{End}{/Shift}{End}");
  expect(scoreStore.getState().selection).toEqual({ anchor: at(0, 2), focus: at(0, 2) });
  scrollToAddress.mockClear();
  await userEvent.keyboard("{End}");
  expect(scrollToAddress).toHaveBeenCalledWith(at(0, 2));
});

test("at the end of the song a new press makes room for the cursor; not a held key, nor during playback", async () => {
  await userEvent.keyboard("{ArrowRight>9/}");
  playbackStore.setIsPlaying(true);
  await userEvent.keyboard("{ArrowRight}");
  expect(scoreStore.getState().model.masterBars).toHaveLength(1);
  playbackStore.setIsPlaying(false);
  await userEvent.keyboard("{ArrowRight}");
  expect(scoreStore.getState().selection.focus).toEqual(at(1));
});

test("the application's own actions go to it; during playback only those that leave the song alone", async () => {
  await userEvent.keyboard("{Control>}z{/Control}");
  playbackStore.setIsPlaying(true);
  await userEvent.keyboard("{Control>}zc{/Control} ");
  expect(onAppAction.mock.calls).toEqual([["edit.undo"], ["edit.copy"], ["play.playPause"]]);
});

test("the arrows select nothing while a Shift is held that has typed a digit", () => {
  const pressShifted = (key: string) => press(key, { shiftKey: true });
  for (const key of ["Shift", "5", "ArrowRight", "6", "ArrowRight", "8"]) pressShifted(key);
  expect(fretsOfBar()).toEqual([5, 6, 8]);
  expect(scoreStore.getState().selection).toEqual(collapseTo(at(0, 2)));
  for (const key of ["Shift", "ArrowLeft"]) pressShifted(key);
  expect(scoreStore.getState().selection).toEqual({ anchor: at(0, 2), focus: at(0, 1) });
  pressShifted("5");
  press("ArrowLeft");
  pressShifted("ArrowRight");
  expect(scoreStore.getState().selection).toEqual({ anchor: at(0), focus: at(0, 1) });
});

test("keys that others have handled, or that compose text, are left alone", () => {
  expect(press("x", { isComposing: true })).toBe(false);
  expect(press("?")).toBe(false);
  expect(press("x")).toBe(true);
});

describe("keys go where one writes", () => {
  const focusNow = () => document.activeElement?.textContent || document.activeElement?.ariaLabel;

  test("a clicked control leaves them to the score", async () => {
    await page.getByRole("button", { name: "New" }).click();
    await userEvent.keyboard(" {ArrowRight}5");
    expect(onClick).toHaveBeenCalledOnce();
    expect(onAppAction.mock.calls).toEqual([["play.playPause"]]);
    expect(fretsOfBar()).toEqual([7, 5, 7]);
  });

  test("Enter ends the typing in a clicked field and in those that Tab leads on to", async () => {
    await page.getByRole("textbox", { name: "Lyrics" }).click();
    await userEvent.keyboard("la{Enter} ");
    await expect.element(page.getByRole("textbox", { name: "Lyrics" })).toHaveValue("la");
    expect(onAppAction.mock.calls).toEqual([["play.playPause"]]);
    await page.getByRole("textbox", { name: "Lyrics" }).click();
    await userEvent.keyboard("{Tab}Em{Enter}5");
    await expect.element(page.getByRole("textbox", { name: "Chord" })).toHaveValue("Em");
    expect(fretsOfBar()).toEqual([5, 7, 7]);
  });

  test("Tab right after that Enter leads to the next field, later through the score", async () => {
    await page.getByRole("textbox", { name: "Lyrics" }).click();
    await userEvent.keyboard("la{Enter}{Tab}r{Enter}{Shift>}{Tab}{/Shift}");
    await expect.element(page.getByRole("textbox", { name: "Chord" })).toHaveValue("r");
    expect(focusNow()).toBe("Lyrics");
    await userEvent.keyboard("{Enter}{ArrowRight}{Tab}5");
    expect(focusNow()).toBe("Score");
    expect(fretsOfBar()).toEqual([7, 5, 7]);
  });

  test("Enter ends the typing also after a dialog over it, and in a field that a command led to", async () => {
    const lyrics = page.getByRole("textbox", { name: "Lyrics" });
    await lyrics.click();
    await userEvent.keyboard("l");
    document.querySelector<HTMLElement>('[role="menu"] button')!.focus();
    lyrics.element().focus();
    await userEvent.keyboard("a{Enter}5");
    await expect.element(lyrics).toHaveValue("la");
    enterField(page.getByRole("textbox", { name: "Chord" }).element() as HTMLElement);
    await userEvent.keyboard("Em{Enter}{ArrowRight}6");
    expect(fretsOfBar()).toEqual([5, 6, 7]);
  });

  test("in a field that F6 and Tab led to, Enter stays there, whatever was clicked before", async () => {
    await page.getByRole("tab", { name: "Beat" }).click();
    await userEvent.keyboard("{F6}{Tab}{Enter}");
    expect(focusNow()).toBe("Lyrics");
  });

  test("F6 leads through the window, Tab through its parts, Escape back to the score", async () => {
    await userEvent.keyboard("{F6}");
    expect(focusNow()).toBe("Beat");
    await userEvent.keyboard("{F6}");
    expect(focusNow()).toBe("New");
    await userEvent.keyboard("{Tab}{Enter}");
    expect(focusNow()).toBe("Open");
    await userEvent.keyboard("{Tab}");
    expect(focusNow()).toBe("New");
    expect(scoreStore.getState().selection.focus).toEqual(at(0));
    await userEvent.keyboard("3{Escape}{ArrowRight}4");
    expect(onClick).toHaveBeenCalledOnce();
    expect(fretsOfBar()).toEqual([3, 4, 7]);
    await userEvent.keyboard("{Shift>}{F6}{/Shift}");
    expect(focusNow()).toBe("New");
  });

  test("Tab brings the whole control into view", async () => {
    const open = page.getByRole("button", { name: "Open" }).element();
    const tools = open.closest<HTMLElement>('[data-region="tools"]')!;
    const rightOf = (element: Element) => Math.round(element.getBoundingClientRect().right);
    tools.style.cssText = `overflow: auto; white-space: nowrap; width: ${open.getBoundingClientRect().left + 10}px`;
    expect(rightOf(open)).toBeGreaterThan(rightOf(tools));
    await userEvent.keyboard("{F6}{F6}{Tab}");
    expect(focusNow()).toBe("Open");
    expect(rightOf(open)).toBeLessThanOrEqual(rightOf(tools));
  });

  test("F6 returns to the control that was left", async () => {
    await userEvent.keyboard("{F6}{F6}{Tab}");
    const left = focusNow();
    await userEvent.keyboard("{Escape}{ArrowRight}{F6}{F6}");
    expect(focusNow()).toBe(left);
    await userEvent.keyboard("{Tab}{Escape}{F6}{F6}");
    expect(focusNow()).not.toBe(left);
  });

  test("arrows that a control has no use for lead on through the score; Delete takes no note", async () => {
    await userEvent.keyboard("{F6}{F6}{Enter}{Delete}{ArrowRight}{Enter}5");
    expect(onClick).toHaveBeenCalledTimes(2);
    expect(focusNow()).toBe("New");
    expect(fretsOfBar()).toEqual([7, 5, 7]);
  });

  test("the menu key opens the menu of the control that has the focus, else that of the score", async () => {
    await userEvent.keyboard("{F6}{F6}{Shift>}{F10}{/Shift}");
    expect(onRightClick).toHaveBeenCalledOnce();
    expect(onMenuKey).not.toHaveBeenCalled();
    await userEvent.keyboard("{Tab}{Shift>}{F10}{/Shift}");
    expect(onMenuKey).toHaveBeenCalledOnce();
  });

  test("a field keeps the keys that it has a use for; Ctrl+S saves from there too", async () => {
    await page.getByRole("textbox", { name: "Lyrics" }).click();
    await userEvent.keyboard("r5{Control>}bzes{/Control}");
    await expect.element(page.getByRole("textbox", { name: "Lyrics" })).toHaveValue("");
    expect(onAppAction.mock.calls).toEqual([["view.togglePedalboard"], ["file.save"]]);
    expect(fretsOfBar()).toEqual([7, 7, 7]);
  });

  test("on a Mac, Control with a letter belongs to the field, and Command to the program", async () => {
    const platform = vi.spyOn(navigator, "platform", "get").mockReturnValue("MacIntel");
    onTestFinished(() => platform.mockRestore());
    await page.getByRole("textbox", { name: "Lyrics" }).click();
    await userEvent.keyboard("{Control>}neo{/Control}{Meta>}s{/Meta}");
    expect(onAppAction.mock.calls).toEqual([["file.save"]]);
  });

  test("Ctrl+Enter breaks the line in the score, not from a field", async () => {
    scoreStore.replaceDocument(song("w | w"));
    scoreStore.setSelection(collapseTo(at(1)));
    await page.getByRole("textbox", { name: "Lyrics" }).click();
    await userEvent.keyboard("{Control>}{Enter}{/Control}");
    expect(scoreStore.getState().undoStack).toHaveLength(0);
    await userEvent.keyboard("{Control>}{Enter}{/Control}");
    expect(scoreStore.getState().undoStack).toHaveLength(1);
  });
});
