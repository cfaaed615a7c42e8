/*
 * Checks the note-entry palette in a real browser, from the click on a tool to the change in the
 * score. Each test opens a song from a short text, draws the palette, and reads either the first
 * voice of the first bar or the state of the buttons. The groups cover single techniques,
 * selections, which tools are enabled when, and the bar meter. Some tests also write to the
 * playback or audio input store, which the palette follows.
 */
import type { NoteModel } from "@quavrelle/model";
import { song, withFields } from "@quavrelle/model/testing";
import { beforeEach, describe, expect, onTestFinished, test } from "vitest";
import { page } from "vitest/browser";
import { Keyboard } from "../actions/index.ts";
import { audioInputStore } from "../audio-input/index.ts";
import { show } from "../controls/testing/controls-testing.tsx";
import { scoreStore } from "../editing/index.ts";
import { open, startAfresh } from "../editing/testing/open-song.ts";
import { playbackStore, windowStore } from "../state/index.ts";
import { InputPalette } from "./palette.tsx";

startAfresh();
beforeEach(() => windowStore.setState({ isStartScreen: false }));

/**
 * Exact names are needed because a technique can have a second button for its menu: "Vibrato"
 * would otherwise also fit "Choose the Vibrato type".
 */
const button = (name: string | RegExp) => page.getByRole("button", { name, exact: true });
/**
 * Looks into the store anew at each call, so it sees the score as the last edit left it.
 */
const beats = () => scoreStore.getState().model.tracks[0]!.bars[0]!.voices[0]!.beats;
const firstNote = () => beats()[0]!.notes[0]!;
const TRILL = "Trill (defaults to 2 frets up, 16th notes)";

// Columns: button, song, the field to look at, and what the click should make of the first note.
// An empty object means that the field is gone, as for the slide that was already there. The
// trills go two frets up but not past 40: 38 gives 40, and so does 39.
test.each<[string, string, string, Partial<NoteModel>]>([
  ["Slide", "q@1:5 q q q", "slide", { slide: { out: "shift" } } as Partial<NoteModel>],
  ["Slide", "q@1:5+slide=legato q q q", "slide", {}],
  ["Accent", "drums: q@0 q q q", "accent", { accent: "normal" }],
  ["Ornament", "piano: q@C4 q q q", "ornament", { ornament: "turn" }],
  ["Palm Mute", "q@1:5 q q q", "isPalmMute", { isPalmMute: true }],
  [TRILL, "q@1:38 q q q", "trill", { trill: { fret: 40, speed: "sixteenth" } } as Partial<NoteModel>],
  [TRILL, "q@1:39 q q q", "trill", { trill: { fret: 40, speed: "sixteenth" } } as Partial<NoteModel>],
])("%s on %s", async (name, text, field, expected) => {
  open(text);
  show(<InputPalette />);
  await button(name).click();
  expect({ [field]: firstNote()[field as keyof NoteModel] }).toEqual({ [field]: undefined, ...expected });
});

// Keys and clicks follow each other without an await, so a palette that waits for a later task to
// catch up would mark the wrong beat. The accents belong on the first two beats. The "3" then
// turns the rest at the third beat into a note, which takes the palm mute.
test("a click right after a key is about the beat to which that led", () => {
  open("q@1:5 q@1:5 rq rq");
  show(
    <>
      <Keyboard />
      <InputPalette />
    </>,
  );
  const press = (key: string) =>
    document.body.dispatchEvent(new KeyboardEvent("keydown", { key, bubbles: true, cancelable: true }));
  const click = (name: string) => {
    // click() by itself sends no pointer events, so the pointerdown that comes before a real click
    // is sent by hand.
    const tool = button(name).element() as HTMLElement;
    tool.dispatchEvent(new PointerEvent("pointerdown", { bubbles: true }));
    tool.click();
  };
  click("Accent");
  press("ArrowRight");
  click("Accent");
  press("ArrowRight");
  press("3");
  click("Palm Mute");
  expect(beats().map(({ notes: [note] }) => [note?.accent, note?.isPalmMute])).toEqual([
    ["normal", undefined],
    ["normal", undefined],
    [undefined, true],
    [undefined, undefined],
  ]);
});

test("the menu of a technique marks the kind that all selected notes have", async () => {
  open("q@1:5+vibrato=wide q@1:5+vibrato=wide q@1:5 q");
  const { focus } = scoreStore.getState().selection;
  // Moves only the far end of the selection; the anchor stays on the first beat.
  const selectTo = (beatIndex: number) =>
    scoreStore.setSelection({ anchor: focus, focus: { ...focus, beatIndex } });
  selectTo(1);
  show(<InputPalette />);
  const caret = button("Choose the Vibrato type");
  await caret.click();
  // Gathers just the entries with the checkbox role. It is polled, since the menu stays open and
  // redraws some time after the selection has changed.
  const marked = () =>
    page
      .getByRole("menuitemcheckbox")
      .elements()
      .map((entry) => entry.textContent);
  await expect.poll(marked).toEqual(["Wide Vibrato"]);
  // The third beat has no vibrato, so the three notes no longer agree and no kind is marked.
  // "None" still clears it from all of them.
  selectTo(2);
  await expect.poll(marked).toEqual([]);
  await page.getByRole("menuitem", { name: "None" }).click();
  expect(beats().some(({ notes }) => notes.some((note) => note.vibrato))).toBe(false);
});

describe("what works", () => {
  test("nothing edits while the song plays; the tuner stays", async () => {
    open("q@1:5 q q");
    playbackStore.setIsPlaying(true);
    audioInputStore.setState({ isEnabled: true });
    // Runs even when the test fails, so the switched-on input doesn't leak into the next one.
    onTestFinished(() => audioInputStore.setState({ isEnabled: false }));
    show(<InputPalette />);
    const enabled = page
      .getByRole("button")
      .elements()
      .filter((element) => !(element as HTMLButtonElement).disabled)
      .map((element) => element.getAttribute("aria-label"));
    expect(enabled).toEqual(["Tuner…", "Calibrate Strings…", "Real-Time Recording…", "Audio Note Input"]);
  });

  test("off the strings a hint says why the audio tools are disabled", async () => {
    open("drums: q q q q");
    show(<InputPalette />);
    await expect.element(button("Real-Time Recording…")).toBeDisabled();
    // force skips the checks that would hold the pointer back from a control that isn't ready for
    // use.
    await button("Real-Time Recording…").hover({ force: true });
    await expect
      .element(page.getByRole("tooltip"))
      .toHaveTextContent("Real-time recording works on string tracks only.");
  });

  test("one trill at a time", async () => {
    open("q@1:5 q@1:7 q q");
    const { focus } = scoreStore.getState().selection;
    scoreStore.setSelection({ anchor: focus, focus: { ...focus, beatIndex: 1 } });
    show(<InputPalette />);
    await expect.element(button(TRILL)).toBeDisabled();
  });
});

describe("the bar meter", () => {
  test("a click fills a short bar with rests", async () => {
    // Three quarters make 2880 of 3840 ticks. The missing 960 are one quarter, which is the rest
    // that the click puts at the end.
    open("q q q");
    show(<InputPalette />);
    const meter = button("Fill Rest of Bar with Rests");
    await expect.element(meter).toHaveTextContent("3.0 / 4.0");
    await meter.hover();
    await expect
      .element(page.getByRole("tooltip"))
      .toHaveTextContent("Short by 960 ticks (1 Quarter Note) Click to fill the rest of the bar with rests.");
    await meter.click();
    expect(beats().at(-1)).toMatchObject({ duration: "quarter", isRest: true });
  });

  test("a pickup says so and need not be filled", async () => {
    // A single quarter would leave the bar three beats short if it weren't marked as a pickup.
    open(withFields(song("q | w"), { "masterBars[0].isAnacrusis": true }));
    show(<InputPalette />);
    await expect.element(page.getByText("Anacrusis")).toBeVisible();
    expect(button("Fill Rest of Bar with Rests").query()).toBeNull();
  });

  test("a bar is not short of a voice that it doesn't have", async () => {
    open("w", { voiceIndex: 1 });
    show(<InputPalette />);
    // Waiting for an enabled button first makes sure the palette is drawn. Before that, the
    // missing meter would prove nothing.
    await expect.element(button("Tuplet")).toBeEnabled();
    expect(button("Fill Rest of Bar with Rests").query()).toBeNull();
  });
});
