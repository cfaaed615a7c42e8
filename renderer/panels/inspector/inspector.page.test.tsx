/*
 * Mounts the inspector in a real browser page and works it as a user does, through roles, labels
 * and keys. A test opens a song from a short notation or a built model, sometimes moves the
 * selection in scoreStore, and then acts on the panel. What comes of it is read in two places: the
 * page, for fields, focus and messages, and the store, for the model and the undo stack. The page
 * follows the store with a delay, so page checks mostly wait, while store checks read at once.
 */
import {
  type BeatModel,
  collapseTo,
  createEmptySong,
  getBeat,
  type MasterBarModel,
  type SongModel,
} from "@quavrelle/model";
import { song, withFields } from "@quavrelle/model/testing";
import axe from "axe-core";
import { beforeEach, describe, expect, onTestFinished, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { handBackFocus, keepFocus } from "../../controls/index.ts";
import { show } from "../../controls/testing/controls-testing.tsx";
import { scoreStore, selectTrack } from "../../editing/index.ts";
import { open, startAfresh } from "../../editing/testing/open-song.ts";
import { keepLiveEdits } from "../../sound/index.ts";
import { playbackStore, uiSettingsStore } from "../../state/index.ts";
import { Inspector } from "./inspector.tsx";

startAfresh();

// The panel is mounted before a song is opened, so each test also has it follow a change of song
// instead of starting with the right one.
beforeEach(() => {
  show(
    <div data-region="inspector" style={{ display: "flex", height: 700 }}>
      <Inspector />
    </div>,
  );
});

/**
 * Without the exact match, "Add" would also find "Add a note", and a click needs one single
 * element.
 */
const button = (name: string | RegExp) => page.getByRole("button", { name, exact: true });
const tab = (name: string) => page.getByRole("tab", { name });
/**
 * Exact for the same reason: "Fret" is also a part of "Grace note fret".
 */
const field = (name: string) => page.getByLabelText(name, { exact: true });
/**
 * Reads the headings as they are at this moment, in page order. It doesn't wait, so callers have
 * to poll it.
 */
const titles = () =>
  page
    .getByRole("heading", { level: 2 })
    .elements()
    .map(({ textContent }) => textContent);

const now = () => scoreStore.getState();
/**
 * Read from the store at each call, because an edit puts a new model there. A beat kept from
 * before the edit would still show the old values.
 */
const beat = (): BeatModel => getBeat(now().model, now().selection.focus)!;
const masterBar = (): MasterBarModel => now().model.masterBars[now().selection.focus.barIndex]!;

/** Types into a field and ends with Enter. */
async function enter(name: string, text: string): Promise<void> {
  // Filling replaces the whole text and leaves the focus in the field, which is where the Enter of
  // the next line has to arrive.
  await field(name).fill(text);
  await userEvent.keyboard("{Enter}");
}

/**
 * Three grace notes before one beat: the first in "notes", two more in "run". Grace index 0 is
 * thus the note on string 2, index 1 is run[0] on string 3, and index 2 is run[1].
 */
const graced = withFields(song("q@2:5 q h | w"), {
  "tracks[0].bars[0].voices[0].beats[0].grace": {
    type: "beforeBeat",
    duration: "thirtySecond",
    notes: [{ string: 2, fret: 3 }],
    run: [{ notes: [{ string: 3, fret: 4 }] }, { notes: [{ string: 2, fret: 4 }] }],
  },
});

describe("shows what is under the cursor", () => {
  // These two end every list below, as the bar has its sections even when it holds no beat.
  const bar = ["Bar 1", "Structure & Symbols"];
  // Each row has a name, a song, where the cursor goes in it, the section titles in order, and the
  // caption. The caption counts from 1, so beatIndex 1 reads "Beat 2", and it names a string only
  // on tracks that have strings.
  test.each<[string, string | SongModel, object, string[], string]>([
    ["a string", "q@2:5 q h", { string: 2 }, ["Note", "Beat", ...bar], "Bar 1 · Beat 1 · String 2"],
    ["a rest", "rq q h", {}, ["Note", "Beat", ...bar], "Bar 1 · Beat 1 · String 1"],
    ["a piano", "piano: q q h", {}, ["Notes (Pitched)", "Beat", ...bar], "Bar 1 · Beat 1"],
    ["drums", "drums: q q h", { beatIndex: 1 }, ["Notes (Drums)", "Beat", ...bar], "Bar 1 · Beat 2"],
    [
      "a grace note",
      graced,
      { isGrace: true, graceIndex: 1 },
      ["Grace Note 2 of 3", "Beat", ...bar],
      "Bar 1 · Beat 1 · String 1",
    ],
    ["a bar without beats", " / w", {}, bar, "Bar 1 · Beat 1 · String 1"],
  ])("%s", async (_, text, at, sections, caption) => {
    open(text, at);
    // The whole list is compared, so a section too many fails as well as one that is missing.
    await expect.poll(titles).toEqual(sections);
    await expect.element(page.getByText(caption)).toBeVisible();
  });

  test("several beats are counted", async () => {
    open("w | q q q q", { barIndex: 1 });
    const { focus } = now().selection;
    // Both ends belong to the selection: from beat 0 to beat 2 makes 3 beats.
    scoreStore.setSelection({ anchor: focus, focus: { ...focus, beatIndex: 2 } });
    await expect.element(page.getByText("Bar 2 · 3 beats selected")).toBeVisible();
  });

  test("a song without tracks", async () => {
    // The cursor's track index then points at nothing, which the panel must survive in each tab it
    // shows here.
    open({ ...createEmptySong(), tracks: [] });
    await tab("Track").click();
    await expect.element(page.getByText("There are no tracks.")).toBeVisible();
  });
});

test("a request leads to its field, whatever is shown and closed, each time anew", async () => {
  open(withFields(song("q q h"), { "tracks[0].bars[0].voices[0].beats[0].lyrics": ["la"] }));
  // Closes the section that holds the lyrics. With the tab changed on the next line, the field is
  // hidden in two ways when the request comes.
  await button("Beat").click();
  await tab("Song").click();
  // The second round asks for the same field again. It works only if the first request was
  // cleared, since an unchanged request would set nothing going.
  for (const _ of [1, 2]) {
    uiSettingsStore.requestInspectorFocus("lyrics");
    await expect.element(field("Lyrics")).toHaveFocus();
    // The old text is selected, so that typing replaces it.
    expect(getSelection()?.toString()).toBe("la");
    expect(uiSettingsStore.getState().inspectorFocusRequest).toBeNull();
    // Closes the section again, so the next round has to open it anew.
    await button("Beat").click();
  }
});

test("one press gives all selected beats a technique, the next takes it from all", async () => {
  // Beats 1 and 3 have the slap, 2 and 4 don't. A mixed selection counts as not having it, so the
  // first press fills the gaps instead of clearing.
  open("q+slap=true q q+slap=true q");
  const { focus } = now().selection;
  scoreStore.setSelection({ anchor: focus, focus: { ...focus, beatIndex: 3 } });
  // A beat without the technique may lack the property altogether; the comparison makes that a
  // plain false.
  const slaps = () => now().model.tracks[0]!.bars[0]!.voices[0]!.beats.map(({ slap }) => slap === true);
  await button("Slap (bass)").click();
  expect(slaps()).toEqual([true, true, true, true]);
  await button("Slap (bass)").click();
  expect(slaps()).toEqual([false, false, false, false]);
  // Four beats changed by one press are one step to undo, so two presses make two.
  expect(now().undoStack).toHaveLength(2);
});

describe("a text that the song can't take", () => {
  test("stays with the focus, and the reason is said", async () => {
    open("w | w");
    // The 1 would do, but 9 is out of range, and one bad number holds back the whole text.
    await enter("Alternate Endings", "1,9");
    await expect.element(page.getByRole("alert")).toHaveTextContent("Endings are numbers from 1 to 8");
    await expect.element(field("Alternate Endings")).toHaveFocus();
    // Turns "1,9" into "1,2". The message has to go while typing, before Enter is pressed.
    await userEvent.keyboard("{Backspace}2");
    expect(page.getByRole("alert").query()).toBeNull();
    await userEvent.keyboard("{Enter}");
    expect(masterBar().alternateEndings).toEqual([1, 2]);
  });

  test("is taken back when the field is left", async () => {
    open("w");
    await tab("Track").click();
    // Only spaces, which count as no name at all.
    await field("Name").fill("  ");
    await userEvent.tab();
    // Leaving puts the old name back into the field, yet the reason stays to be read.
    await expect.element(field("Name")).toHaveValue("Guitar");
    await expect.element(page.getByRole("alert")).toHaveTextContent("A track needs a name.");
  });
});

// Spaces, points, repeats, either kind of dash and full-width digits are all understood. The first
// row shows sorting too: 2, 1, 2 becomes 1,2.
test.each([
  [" 2, 1 ,2", "1,2"],
  ["1-3", "1,2,3"],
  ["1. 2.", "1,2"],
  ["1. – 3.", "1,2,3"],
  ["１、２", "1,2"],
])("endings are typed as musicians write them: %s", async (typed, shown) => {
  open("w | w");
  await enter("Alternate Endings", typed);
  // The model holds numbers, and joining them gives the very text that the field must show
  // afterwards.
  expect(masterBar().alternateEndings?.join()).toBe(shown);
  await expect.element(field("Alternate Endings")).toHaveValue(shown);
});

test("a half-typed lyric stays away from the beat that the cursor is moved to", async () => {
  open("q q h");
  // There is no Enter here, so the text is in the field and not yet in the song.
  await field("Lyrics").fill("la");
  // Anchor and focus move together, which keeps the selection at a single beat.
  scoreStore.setSelection({
    anchor: { ...now().selection.focus, beatIndex: 1 },
    focus: { ...now().selection.focus, beatIndex: 1 },
  });
  await expect.element(field("Lyrics")).toHaveValue("");
  // If "la" had come along to the second beat, this Enter would write it there and leave a step in
  // the history.
  await userEvent.keyboard("{Enter}");
  expect(now().undoStack).toEqual([]);
});

test("the first line of the lyrics is written, the others stay", async () => {
  open(withFields(song("q q h"), { "tracks[0].bars[0].voices[0].beats[0].lyrics": ["la", "li"] }));
  // The emptied first line stays as an empty string. If it were dropped, "li" would move up and
  // become the first line.
  await enter("Lyrics", "");
  expect(beat().lyrics).toEqual(["", "li"]);
});

test("arrow keys go from level to level in one step of the history, from the one that is heard", async () => {
  // On a busy machine the keys would not follow each other closely enough.
  const clock = vi.spyOn(Date, "now").mockReturnValue(0);
  // The clock is shared by the whole page, so it is given back however the test ends.
  onTestFinished(() => clock.mockRestore());
  open("piano: w+dynamics=p\nstaff: w", { trackIndex: 1 });
  // The second line writes no level itself; the p of the first is the one it starts from. The
  // radio is focused by script, so three keys are the only input: p to mp, to mf, to f.
  (page.getByRole("radio", { name: "p", exact: true }).element() as HTMLElement).focus();
  await userEvent.keyboard("{ArrowRight}{ArrowRight}{ArrowRight}");
  expect(beat().dynamics).toBe("f");
  expect(now().undoStack).toHaveLength(1);
});

test("a rolled chord is slow at first, and keeps its speed in another direction", async () => {
  open("q q h");
  // The gentle spread sets the speed to slow, and the strum chosen next may change only the
  // direction.
  await page.getByRole("radio", { name: "Arpeggio Up (gentle spread)" }).click();
  await page.getByRole("radio", { name: "Strum Down" }).click();
  expect(beat().strum).toEqual({ direction: "down", speed: "slow" });
});

test("a section that has only a letter shows it", async () => {
  // An empty text must not win over the marker.
  open(withFields(song("w"), { "masterBars[0].section": { text: "", marker: "B" } }));
  await expect.element(page.getByRole("button", { name: "Section: B" })).toBeVisible();
});

describe("keys", () => {
  test("the octave is that of the name", async () => {
    // The model's octave is one more than that of the name: C4 is stored as octave 5, tone 0. So
    // -1, typed below, ends as octave 0.
    open("piano: q@C4 q h");
    await expect.element(field("Octave of note 1")).toHaveValue("4");
    await enter("Pitch class of note 1", "f#");
    await enter("Octave of note 1", "-1");
    expect(beat().notes).toEqual([{ octave: 0, tone: 6 }]);
    await expect.element(page.getByText("F♯-1")).toBeVisible();
  });

  test("black keys are named as the key signature writes them, and found by either name", async () => {
    // Five flats, so tone 8 is written A♭ although the song was typed with G#. In the same way
    // "C#" is understood as tone 1 and comes back as D♭.
    open(
      withFields(song("piano: q@G#4 q h"), {
        "masterBars[0].keySignature": { accidentals: -5, mode: "major" },
      }),
    );
    await expect.element(page.getByText("A♭4")).toBeVisible();
    await enter("Pitch class of note 1", "Gb");
    expect(beat().notes).toEqual([{ octave: 5, tone: 6 }]);
    await enter("Pitch class of note 1", "C#");
    await expect.element(field("Pitch class of note 1")).toHaveValue("D♭");
  });

  test("no key lies above the highest MIDI note", async () => {
    // C9 is MIDI 120, and the highest note is 127, which leaves tones 0 to 7 in this octave. G#
    // would be tone 8 and is refused; G is tone 7 and just fits.
    open("piano: q@C9 q h");
    await enter("Pitch class of note 1", "G#");
    expect(beat().notes).toEqual([{ octave: 10, tone: 0 }]);
    await enter("Pitch class of note 1", "G");
    expect(beat().notes).toEqual([{ octave: 10, tone: 7 }]);
  });
});

test("a drum that is hit already can't be added; the focus stays at the button for the next one", async () => {
  open("drums: q@0 q h");
  await button("Add a note (articulation)").click();
  await expect.element(page.getByRole("menuitem", { name: "Acoustic Kick (35)" })).toBeDisabled();
  // The first item is disabled, so Enter takes the one after it, which is articulation 1.
  await userEvent.keyboard("{Enter}");
  expect(beat().notes).toEqual([{ articulation: 0 }, { articulation: 1 }]);
  await expect.element(button("Add a note (articulation)")).toHaveFocus();
});

test("a drum added to a rest is as long as the next note", async () => {
  open("drums: rw");
  // The rest is a whole note long, but the added hit takes this length and makes the beat an
  // eighth.
  scoreStore.setState({ inputLength: { duration: "eighth", dots: 0 } });
  await button("Add a note (articulation)").click();
  await page.getByRole("menuitem", { name: "Snare (38)" }).click();
  // The 3 is the place in the list of articulations, not the MIDI number 38 in the label.
  expect(beat()).toMatchObject({ duration: "eighth", notes: [{ articulation: 3 }] });
});

test("a grace note is reached, changed on its own string, and removed alone", async () => {
  open(graced, { string: 1 });
  // Counted from 0, so this is the second grace note. Selecting it also moves the cursor from
  // string 1 to the note's own string 3.
  await button("Select").nth(1).click();
  expect(now().selection.focus).toMatchObject({ isGrace: true, graceIndex: 1, string: 3 });
  await enter("Grace note fret", "9");
  expect(beat().grace?.run?.[0]).toEqual({ notes: [{ string: 3, fret: 9 }] });
  await button("Remove This Grace Note").click();
  // One of the two notes in the run is gone; the other is left.
  expect(beat().grace?.run).toHaveLength(1);
});

test("rows stay in their places when the cursor goes on to a rest", async () => {
  open("q rq h");
  // The top edge on the screen shows whether the rows above the lyrics have changed their height.
  const place = (element: HTMLElement | SVGElement) => element.getBoundingClientRect().top;
  const before = place(field("Lyrics").element());
  scoreStore.setSelection(collapseTo({ ...now().selection.focus, beatIndex: 1 }));
  await expect.element(field("Fret")).toBeDisabled();
  // The field is not empty but holds a no-break space.
  await expect.element(field("Fret")).toHaveValue("\u00a0");
  await expect.element(button("Whammy: None")).toBeDisabled();
  expect(place(field("Lyrics").element())).toBe(before);
});

test("whoever adds a grace note by keyboard types its fret next", async () => {
  // keepFocus starts working at once, and what it returns is called when the test ends.
  onTestFinished(keepFocus());
  open("q@1:5 q h");
  await expect.element(button("Add Grace Note")).toBeEnabled();
  // Focused and pressed by key instead of clicked, because the focus is to move on for keyboard
  // users.
  (button("Add Grace Note").element() as HTMLElement).focus();
  await userEvent.keyboard("{Enter}");
  await expect.element(field("Grace note fret")).toHaveFocus();
  await userEvent.keyboard("4{Enter}");
  expect(beat().grace?.notes).toMatchObject([{ string: 1, fret: 4 }]);
});

test("the key that is offered to add is free", async () => {
  open("piano: q@C4 q h");
  await button("Add a note").click();
  // C4 is taken, so the popover begins one key higher, at octave 5, tone 1, and can be submitted
  // as it is.
  await button("Add").click();
  expect(beat().notes).toEqual([
    { octave: 5, tone: 0 },
    { octave: 5, tone: 1 },
  ]);
});

test("whoever removes entries by keyboard stays in their list", async () => {
  onTestFinished(keepFocus());
  open("piano: q@C4,E4 q h");
  await expect.element(button("Remove E4")).toBeVisible();
  (button("Remove C4").element() as HTMLElement).focus();
  await userEvent.keyboard("{Enter}");
  // The focus goes to the entry that is left, and when the list is empty, to the button that adds
  // one.
  await expect.element(button("Remove E4")).toHaveFocus();
  await userEvent.keyboard("{Enter}");
  await expect.element(button("Add a note")).toHaveFocus();
});

test("a clicked control that goes away leaves the keys with the score", async () => {
  onTestFinished(handBackFocus());
  onTestFinished(keepFocus());
  open("w\ndrums: w");
  await tab("Track").click();
  const letRing = page.getByRole("checkbox", { name: "Auto Let Ring" });
  // The click puts the focus on the checkbox, which the drum track selected next doesn't have.
  await letRing.click();
  selectTrack(1);
  await expect.element(letRing).not.toBeInTheDocument();
  expect(document.activeElement).toBe(document.body);
});

test("a pan is typed as it is shown", async () => {
  open("w");
  await tab("Track").click();
  const pan = page.getByRole("spinbutton", { name: "Pan" });
  // The middle is 8 and is stored as undefined: L3 is 8 - 3 = 5, R8 is 16. A bare 9 is taken as
  // the stored number and shown as R1. The rows build on each other: R9 is out of range, so the R1
  // of the row before stays.
  for (const [text, shown, balance] of [
    ["l3", "L3", 5],
    ["R 8", "R8", 16],
    ["9", "R1", 9],
    ["R9", "R1", 9],
    ["c", "C", undefined],
  ] as const) {
    await pan.fill(text);
    await userEvent.keyboard("{Enter}");
    await expect.element(pan).toHaveValue(shown);
    expect(now().model.tracks[0]?.balance).toBe(balance);
  }
});

test("while the song plays, volume and pan can be moved and all else rests", async () => {
  onTestFinished(keepLiveEdits());
  open("q h.");
  playbackStore.setIsPlaying(true);
  // The wait makes sure that the panel has noticed the playback before anything is typed.
  await expect.element(button("Time signature: 4/4")).toBeDisabled();
  await tab("Track").click();
  await expect.element(field("Capo")).toBeDisabled();
  await page.getByRole("spinbutton", { name: "Pan" }).fill("L3");
  await userEvent.keyboard("{Enter}");
  await page.getByRole("spinbutton", { name: "Volume" }).fill("7");
  await userEvent.keyboard("{Enter}");
  await expect.element(page.getByRole("slider", { name: "Volume" })).toHaveAttribute("aria-valuenow", "7");
  // Moves made during playback leave no step in the history while the song is still running.
  expect(now().undoStack).toEqual([]);
  playbackStore.setIsPlaying(false);
  // Once the song has stopped, both values are in the model: 7 as typed, and L3 as 8 - 3 = 5.
  await expect.poll(() => now().model.tracks[0]).toMatchObject({ volume: 7, balance: 5 });
  await expect.element(field("Capo")).toBeEnabled();
});

test("a tempo change is added where it belongs, and removed again", async () => {
  open("w");
  await button("Add a tempo change").click();
  await expect.element(field("Tempo (BPM)")).toHaveFocus();
  // The new entry already has the focus in its tempo; Tab goes on to the position, where 50
  // percent is stored as 0.5.
  await userEvent.keyboard("140{Tab}50{Enter}");
  expect(masterBar().tempoChanges).toEqual([{ position: 0.5, bpm: 140 }]);
  await button("Remove Position 50% — ♩= 140").click();
  // An empty list of tempo changes left behind would fail here.
  expect(masterBar()).toEqual({});
});

describe("axe finds nothing:", () => {
  test.each<[string, string | SongModel, object, string]>([
    ["a string", "q@2:5 q h", { string: 2 }, "Selection"],
    ["a grace note", graced, { isGrace: true }, "Selection"],
    ["a piano", "piano: q@C4,E4 q h", {}, "Selection"],
    ["drums", "drums: q@0,5 q h", {}, "Selection"],
    ["the track", "w", {}, "Track"],
    ["the song", "w", {}, "Song"],
  ])("%s", async (_, text, at, name) => {
    // Opened before the tab is chosen, so that the check runs on the finished content of that tab.
    open(text, at);
    await tab(name).click();
    // Only the panel is checked. The rule about regions concerns a whole page, and here the panel
    // stands alone.
    const { violations } = await axe.run(".inspector", {
      rules: {
        region: { enabled: false },
        // Some icons are letters, which say less than the names of their buttons.
        "label-content-name-mismatch": { enabled: false },
      },
    });
    // Rule and first element are picked out, so that a failure says what is wrong and where.
    expect(violations.map(({ id, nodes }) => [id, nodes[0]?.html])).toEqual([]);
  });
});
