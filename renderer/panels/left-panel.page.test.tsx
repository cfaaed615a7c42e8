/*
 * Tests the track panel in a real browser page, with the stores it works on. Songs are written as
 * short texts, opened as documents and then shown; the tests act through roles and names as a user
 * would, and check either the page or the stores. Edits and playback go straight to the stores
 * where the panel isn't what starts them.
 */
import { type SongModel, withTracks } from "@quavrelle/model";
import { song } from "@quavrelle/model/testing";
import { gainFromVolume } from "@quavrelle/sequence";
import { beforeEach, describe, expect, onTestFinished, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { show } from "../controls/testing/controls-testing.tsx";
import { documentViewStore, enterRest, scoreStore, selectTrack, toggleDot } from "../editing/index.ts";
import { open, startAfresh } from "../editing/testing/open-song.ts";
import { getEngine, keepLiveEdits } from "../sound/index.ts";
import { dialogStore, playbackStore, uiSettingsStore } from "../state/index.ts";
import { LeftPanel } from "./tracks.tsx";

startAfresh();
// The test with the double click leaves the track properties open in this store, and later tests
// must not begin with that.
beforeEach(() => dialogStore.setState({ open: null }));

/**
 * Four tracks but three instruments: the last line is a second staff of the piano. The tests count
 * rows from 0, so the bass is 1 and the piano has 2 and 3.
 */
const BAND = "guitar: w\nbass: w\npiano: w\nstaff: w";
/**
 * The document is opened before the panel is drawn. The fixed height gives a long list something
 * to scroll in.
 */
const showPanel = (music: string | SongModel) => {
  open(music);
  show(
    <div style={{ display: "flex", height: 400 }}>
      <LeftPanel />
    </div>,
  );
};
/**
 * Stays undefined until an edit gives the bass a volume, as BAND sets none.
 */
const volumeOfBass = () => scoreStore.getState().model.tracks[1]?.volume;
const currentTrack = () => scoreStore.getState().selection.focus.trackIndex;

describe("a volume moved while the song plays", () => {
  // The engine's own method is replaced, so the calls are recorded without being carried out.
  const setChannelGain = vi.spyOn(getEngine(), "setChannelGain").mockReturnValue();
  beforeEach(async () => {
    // What keepLiveEdits returns is called when the test ends, so its work doesn't last into the
    // next one.
    onTestFinished(keepLiveEdits());
    showPanel(BAND);
    // Playback has to run before the keys are pressed, or the volume would not have to wait.
    playbackStore.setIsPlaying(true);
    (page.getByRole("slider", { name: "Volume of Bass" }).element() as HTMLElement).focus();
    // Home goes to 0 and the two arrows to 1 and 2, so each test begins with a volume of 2
    // waiting.
    await userEvent.keyboard("{Home}{ArrowRight}{ArrowRight}");
  });

  test("is heard at once and goes into the song, once, when playback stops", async () => {
    // One call for each key, including the steps on the way to the last value.
    expect(setChannelGain.mock.calls).toEqual([0, 1, 2].map((volume) => [1, gainFromVolume(volume)]));
    expect(volumeOfBass()).toBeUndefined();
    playbackStore.setIsPlaying(false);
    // Polled, as the edit need not be there the moment playback stops. The three key presses end
    // as one entry to undo.
    await expect.poll(volumeOfBass).toBe(2);
    expect(scoreStore.getState().undoStack).toHaveLength(1);
  });

  test("never reaches another document", async () => {
    // The new document has a bass in the same place, so a volume carried over would show as 2
    // instead of 15, the slider's value for a track without one.
    open(BAND);
    await expect
      .element(page.getByRole("slider", { name: "Volume of Bass" }))
      .toHaveAttribute("aria-valuenow", "15");
    expect(scoreStore.getState().undoStack).toEqual([]);
  });
});

test("rows tell what each track is", () => {
  const band = song(BAND);
  // Only the bass loses its name, in a copy of the song. Its row then falls back to its number
  // counted from 1.
  showPanel(withTracks(band, band.tracks.with(1, { ...band.tracks[1]!, name: "" })));
  const rows = page
    .getByRole("listitem")
    .elements()
    .map((row) => [row.querySelector(".track-name")?.textContent, row.querySelector("small")?.textContent]);
  expect(rows).toEqual([
    ["Guitar", "E A D G B E"],
    ["Track 2", "E A D G"],
    ["Piano", "Standard notation"],
    ["Piano", "Extra staff"],
  ]);
});

test("a click on a row goes to its track, one on its controls does not", async () => {
  documentViewStore.setScoreViewMode("single");
  showPanel(BAND);
  documentViewStore.setScoreViewMode("single");
  // In the single view the rows have no switch for visibility; waiting for that makes sure the
  // view has changed.
  await expect.element(page.getByRole("listitem").getByRole("switch")).not.toBeInTheDocument();
  const bass = page.getByRole("listitem").nth(1);
  await bass.getByRole("button", { name: "Mute" }).click();
  await bass.getByRole("slider").click();
  expect(playbackStore.getState().mutedTracks).toEqual([1]);
  // Muting and moving the volume of the bass have left the cursor on the guitar.
  expect(currentTrack()).toBe(0);
  await bass.getByText("Bass").dblClick();
  expect(currentTrack()).toBe(1);
  expect(dialogStore.getState().open).toEqual({ id: "trackProps", props: { trackIndex: 1 } });
});

test("M and S stand for both staves of a piano", async () => {
  showPanel(BAND);
  // Gives the letters of the pressed buttons for each row, so "MS" means both muted and solo.
  const pressed = () =>
    page
      .getByRole("listitem")
      .elements()
      .map((row) =>
        [...row.querySelectorAll(".ms[aria-pressed=true]")].map((key) => key.textContent).join(""),
      );
  const press = (row: number, name: string) =>
    page.getByRole("listitem").nth(row).getByRole("button", { name }).click();
  // Each button is pressed on one staff and released on the other, which shows that the two share
  // one state in both directions.
  await press(2, "Mute");
  await press(3, "Solo");
  expect(pressed()).toEqual(["", "", "MS", "MS"]);
  await press(3, "Mute");
  await press(2, "Solo");
  expect(pressed()).toEqual(["", "", "", ""]);
});

test("the last instrument on the page can't be hidden", async () => {
  showPanel("piano: w\nstaff: w\nbass: w");
  const switches = page.getByRole("switch", { name: "Show in multi-track view" });
  await switches.nth(2).click();
  // The pseudo-class also matches a control disabled by a fieldset around it, which the element's
  // own attribute would not tell. With the bass hidden, both staves of the piano rest, while the
  // bass can still be brought back.
  const isResting = switches.elements().map((element) => element.matches(":disabled"));
  expect(isResting).toEqual([true, true, false]);
});

test("keys go to a track as well", async () => {
  showPanel(BAND);
  (page.getByRole("button", { name: "Bass" }).element() as HTMLElement).focus();
  await userEvent.keyboard("{Enter}");
  expect(currentTrack()).toBe(1);
});

test("a long list brings the track with the cursor into view", async () => {
  showPanel(Array(12).fill("guitar: w").join("\n"));
  // The last of twelve rows, counted from 0.
  selectTrack(11);
  await expect.element(page.getByRole("listitem").nth(11)).toBeInViewport();
});

// A lone instrument can be neither moved nor deleted, and the two staves of a piano count as one.
// With two instruments, the first can only go down and the second only up.
test.each([
  ["guitar: w", 0, ["Properties…"]],
  ["guitar: w\nbass: w", 0, ["Properties…", "Move Down", "Delete…"]],
  ["guitar: w\nbass: w", 1, ["Properties…", "Move Up", "Delete…"]],
  ["piano: w\nstaff: w", 1, ["Properties…"]],
])("the menu of a row offers what is possible: %j, row %i", async (text, row, entries) => {
  showPanel(text);
  await page
    .getByRole("listitem")
    .nth(row)
    .click({ button: "right", position: { x: 60, y: 15 } });
  await expect.element(page.getByRole("menu", { name: "Track actions" })).toBeVisible();
  expect(
    page
      .getByRole("menuitem")
      .elements()
      .map((entry) => entry.textContent),
  ).toEqual(entries);
});

test("the history lists the newest edit first", async () => {
  showPanel(BAND);
  await page.getByRole("tab", { name: "Edit History" }).click();
  await expect.element(page.getByText("No edits yet.")).toBeVisible();
  scoreStore.apply(toggleDot());
  scoreStore.apply(enterRest());
  const texts = () =>
    page
      .getByRole("listitem")
      .elements()
      .map((item) => item.textContent);
  // The text of an entry runs together: "current" marks the newest edit, and "Rest" is its label.
  await expect.poll(texts).toEqual(["currentRest", "Dot"]);
});

test("closed, a rail of buttons leads to the tracks", async () => {
  // Toggled before the panel is shown, so that it is drawn closed from the start.
  uiSettingsStore.toggleTrackPanel();
  showPanel(BAND);
  await expect.element(page.getByRole("button", { name: "Guitar" })).toHaveAttribute("aria-current", "true");
  await page.getByRole("button", { name: "Bass" }).click();
  expect(currentTrack()).toBe(1);
});
