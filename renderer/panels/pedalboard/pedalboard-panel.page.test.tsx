/*
 * Drives the whole panel in a browser, from the pedals and the scope to history, playback and
 * presets. Before each test the pedalboard store is reset, a song with a guitar and a drum track
 * is opened and the panel is shown. The tests press the controls by their accessible names and
 * then read the stores, mostly the song's board for the clean guitar, so they cover the way from a
 * click to the recorded edit.
 */
import type { IpcClient } from "@quavrelle/bridge";
import { song, withFields } from "@quavrelle/model/testing";
import { afterEach, beforeEach, describe, expect, onTestFinished, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { show } from "../../controls/testing/controls-testing.tsx";
import { scoreStore, selectTrack } from "../../editing/index.ts";
import { open, startAfresh } from "../../editing/testing/open-song.ts";
import { keepLiveEdits, parsePresetFile, pedalboardStore, serializePresetFile } from "../../sound/index.ts";
import { playbackStore, windowStore } from "../../state/index.ts";
import { PedalboardPanel } from "./pedalboard.tsx";

startAfresh();
/**
 * beforeEach puts the real function here. The empty one lets afterEach run even if the set-up
 * fails before that.
 */
let stopKeeping = () => {};
beforeEach(() => {
  // With true the state is replaced, not merged, so presets, defaults and scope of an earlier test
  // don't linger.
  pedalboardStore.setState(pedalboardStore.getInitialState(), true);
  stopKeeping = keepLiveEdits();
  // Counted from 0, program 27 is the clean electric guitar of General MIDI, whose board songBoard
  // reads.
  open(withFields(song("guitar: w\ndrums: w"), { "tracks[0].midiProgram": 27 }));
  // The first two add up to 23.4 ms, which the head shows as 23. With engineLatency in the sum it
  // would be 35.
  windowStore.setState({ latency: { baseLatency: 0.01, outputLatency: 0.0134, engineLatency: 0.012 } });
  show(
    <div style={{ display: "flex", width: 1280, height: 203 }}>
      <PedalboardPanel />
    </div>,
  );
});
afterEach(() => stopKeeping());

/**
 * Names overlap: without exact, "Hall Reverb" would also match "Remove Hall Reverb" and "Hall
 * Reverb bypass".
 */
const button = (name: string) => page.getByRole("button", { name, exact: true });
const pick = async (list: string | RegExp, option: string) => {
  await page.getByRole("button", { name: list }).click();
  await page.getByRole("option", { name: option }).click();
};
const shownPedals = () => [...document.querySelectorAll(".pedal")].map((pedal) => pedal.ariaLabel);
/**
 * Undefined as long as the song holds no board for this sound.
 */
const songBoard = () => scoreStore.getState().model.pedalboards?.cleanGuitar?.chain;

test("the pedals of the track's sound can be changed, which records them in the song", async () => {
  expect(shownPedals()).toEqual(["Compressor", "Overdrive", "Amp", "Cabinet", "Delay", "Hall Reverb"]);
  expect(document.querySelectorAll(".patch-cables g")).toHaveLength(5);
  expect(songBoard()).toBeUndefined();

  // Delay starts out bypassed, so the click turns it on; the one true left belongs to Overdrive.
  // The first edit writes all six pedals into the song, not just the changed one.
  await button("Delay bypass").click();
  expect(songBoard()?.map(({ bypass }) => bypass)).toEqual([false, true, false, false, false, false]);

  await button("Hall Reverb").click();
  await page.getByRole("menuitem", { name: "Spring Reverb" }).click();
  expect(songBoard()?.at(-1)?.params).toEqual({ size: 1.2, damp: 0.4, mix: 0.3 });

  await button("Remove Overdrive").click();
  await button("Pedal").click();
  await page.getByRole("menuitem", { name: "Phaser" }).click();
  expect(shownPedals()).toEqual(["Compressor", "Amp", "Cabinet", "Delay", "Spring Reverb", "Phaser"]);
  const endOf = (selector: string) => document.querySelector(selector)!.getBoundingClientRect().right;
  // The right edge of the new pedal lies within that of the row, so adding it has scrolled it into
  // sight.
  expect(endOf('[aria-label="Phaser"]')).toBeLessThan(endOf(".pedal-row"));

  await userEvent.dragAndDrop(
    page.getByText("Cabinet", { exact: true }),
    page.getByRole("article", { name: "Phaser" }).getByText("Rate"),
  );
  await expect.poll(() => shownPedals().at(-1)).toBe("Cabinet");

  await button("Use app default").click();
  // Taking away the song's last board removes the whole field, not just the entry.
  expect(scoreStore.getState().model.pedalboards).toBeUndefined();
});

test("a track shows the board that it plays through; the other one says that it isn't heard", async () => {
  const chain = [{ id: "own", type: "delay", model: "standard", bypass: false, params: {} }];
  open(withFields(song("guitar: w\nguitar: w"), { "tracks[1].pedalboard": { chain } }));
  selectTrack(1);
  await expect.poll(shownPedals).toEqual(["Delay"]);
  await pick("Scope", "Song: Clean Guitar");
  await expect
    .element(page.getByText("Not heard: this track plays through its dedicated board"))
    .toBeVisible();
  // Track 0 has no board of its own and plays through the song's, so the scope picked above is now
  // the one that is heard.
  selectTrack(0);
  await expect.element(page.getByText("Not heard", { exact: false })).not.toBeInTheDocument();
});

test("the head tells how loud and how late the engine is", async () => {
  await expect.element(page.getByText("— dB | Latency 23 ms")).toBeVisible();
  // 0.2 * 3 is 0.6, and 20 * log10(0.6) is about -4.4.
  pedalboardStore.setOutputLevel(0.2);
  await expect.element(page.getByText("-4.4 dB | Latency 23 ms")).toBeVisible();
});

test("a turned knob is one step of the history", async () => {
  // However long the machine takes from one key to the next.
  vi.useFakeTimers({ toFake: ["Date"] });
  // Registered before the first expectation, so that the real clock comes back even when one
  // fails.
  onTestFinished(() => void vi.useRealTimers());
  const knob = page.getByRole("article", { name: "Amp" }).getByRole("slider", { name: "Gain" });
  (knob.element() as HTMLElement).focus();
  await userEvent.keyboard("{ArrowUp}{ArrowUp}{ArrowUp}");
  expect(songBoard()?.[2]?.params.gain).toBeGreaterThan(2.5);
  expect(scoreStore.getState().undoStack).toHaveLength(1);
});

test("changes during playback are heard at once and written when it stops", async () => {
  playbackStore.setIsPlaying(true);
  await button("Delay bypass").click();
  await expect.element(button("Delay bypass")).toHaveAttribute("aria-pressed", "false");
  // The panel already shows the pedal switched on, while the song has no board yet. Even so it
  // counts as changed.
  expect(songBoard()).toBeUndefined();

  expect(scoreStore.getState().dirty).toBe(true);

  playbackStore.setIsPlaying(false);
  expect(songBoard()?.[4]?.bypass).toBe(false);
  // A single undo takes back what the stop has written, so the written edits form a step of the
  // history.
  scoreStore.undo();
  await expect.element(button("Delay bypass")).toHaveAttribute("aria-pressed", "true");
});

test("while a changed sound plays, pedals go to the board of that sound, wherever the cursor stands", async () => {
  playbackStore.setIsPlaying(true);
  // Track 0 now plays program 30 although the song gives it 27. The pedal must land on the
  // distortion board, six default pedals and the Phaser, and leave the clean one alone.
  pedalboardStore.setState({ playedPrograms: new Map([[0, 30]]) });
  await button("Pedal").click();
  await page.getByRole("menuitem", { name: "Phaser" }).click();
  playbackStore.setIsPlaying(false);
  expect(scoreStore.getState().model.pedalboards).toEqual({
    distortionGuitar: { chain: expect.objectContaining({ length: 7 }) },
  });
});

describe("a drum track", () => {
  // Runs after the outer beforeEach and replaces the song that was opened there, with the cursor
  // on the drums.
  beforeEach(() => open("guitar: w\ndrums: w", { trackIndex: 1 }));

  test("has pedals only on a board of its own", async () => {
    await expect.element(page.getByText(/This sound has no song board/)).toBeVisible();
    await expect.element(button("Pedal")).toBeDisabled();
    await pick(/Scope/, "Track: Drums");
    await button("Make dedicated").click();
    await button("Pedal").click();
    await page.getByRole("menuitem", { name: "Compressor" }).click();
    expect(scoreStore.getState().model.tracks[1]?.pedalboard?.chain).toHaveLength(1);
  });
});

describe("presets", () => {
  // A locator looks for its element anew at each use, so it can be made before the panel is shown.
  const presetList = page.getByRole("button", { name: /^Preset/ });

  test("a board is chosen, changed, kept under a name and thrown away", async () => {
    await pick(/^Preset/, "Lead");
    expect(songBoard()).toHaveLength(6);
    await button("Remove Delay").click();
    await expect.element(presetList).toHaveTextContent("(edited)");

    await button("Save…").click();
    // A name that the factory uses too.
    await userEvent.keyboard("Clean{Enter}");
    await expect.element(presetList).toHaveTextContent("Clean");
    await pick(/^Preset/, "Crunch");
    await page.getByRole("button", { name: /^Preset/ }).click();
    // Two presets are now called Clean. The factory's group comes first, so the second is the
    // user's, with five pedals because Delay was removed before saving.
    await page.getByRole("option", { name: "Clean", exact: true }).nth(1).click();
    expect(songBoard()).toHaveLength(5);

    await button("Delete").click();
    await page.getByRole("dialog").getByRole("button", { name: "Delete" }).click();
    expect(pedalboardStore.getState().userPresets).toEqual([]);
  });

  test("files bring presets in and out, and say what is wrong with them", async () => {
    const saved: Uint8Array[] = [];
    let content = "{";
    const dialog: Partial<IpcClient["dialog"]> = {
      // Reads content at the time of the call, so each import gets what was last assigned to it.
      openFile: async () => ({ path: "/presets.json", bytes: new TextEncoder().encode(content) }),
      saveFile: async ({ bytes }) => {
        // The bytes are kept before the failure, so one export serves to check both the message
        // and the written file.
        saved.push(bytes!);
        throw new Error("disk full");
      },
    };
    globalThis.quavrelle = { dialog } as IpcClient;

    await button("Import…").click();
    await expect.element(page.getByRole("alert")).toHaveTextContent("The file is not valid JSON.");
    const presets = [{ name: "Mine", voiceType: "karplus", chain: [] }] as const;
    content = serializePresetFile(presets);
    await button("Import…").click();
    await expect.poll(() => pedalboardStore.getState().userPresets).toEqual(presets);
    await expect.element(page.getByRole("alert")).not.toBeInTheDocument();

    await button("Export…").click();
    await expect.element(page.getByRole("alert")).toHaveTextContent("disk full");
    expect(parsePresetFile(new TextDecoder().decode(saved[0]))).toEqual({ ok: true, presets });
    globalThis.quavrelle = undefined;
  });
});
