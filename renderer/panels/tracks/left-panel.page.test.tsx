/*
 * Renders the left panel in a browser page with spies for callbacks, then checks what the page
 * shows and which spy a gesture reaches. Props come from `panel`, which builds its tracks from a
 * short text through `song`. The function that `show` returns renders again with other props, and
 * that is how these tests stop playback, open another document or empty the history.
 */
import { song } from "@quavrelle/model/testing";
import { beforeEach, describe, expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { show } from "../../controls/testing.tsx";
import { LeftPanel, type LeftPanelProps } from "./left-panel.tsx";

const on = {
  onToggleOpen: vi.fn(),
  onToggleVisibility: vi.fn(),
  onToggleMute: vi.fn(),
  onToggleSolo: vi.fn(),
  onSelectTrack: vi.fn(),
  onAddTrack: vi.fn(),
  onRemoveTrack: vi.fn(),
  onMoveTrack: vi.fn(),
  onReorderTrack: vi.fn(),
  onOpenTrackProps: vi.fn(),
  onSetTrackVolume: vi.fn(),
  onPreviewTrackVolume: vi.fn(),
};
// The spies are shared by the whole file. Calls left over from one test would break the checks on
// full `mock.calls` lists in the next.
beforeEach(() => vi.clearAllMocks());

/**
 * `props` is spread last, so what a test passes wins over the defaults and the spies.
 */
const panel = (text: string, props: Partial<LeftPanelProps> = {}) => (
  <div style={{ display: "flex", height: 400 }}>
    <LeftPanel
      isOpen
      tracks={song(text).tracks}
      documentInstance={1}
      scoreViewMode="multi"
      mutedTracks={[]}
      soloTracks={[]}
      activeTrackIndex={0}
      isPlaying={false}
      historyLabels={[]}
      audioSection={null}
      {...on}
      {...props}
    />
  </div>
);
/**
 * Four tracks, of which the last is a second staff of the piano: it shows the piano's name and
 * counts as a row of its own.
 */
const BAND = "guitar: w\nbass: w\npiano: w\nstaff: w";
const rows = () =>
  page
    .getByRole("listitem")
    .elements()
    .map((row) => [row.querySelector(".track-name")?.textContent, row.querySelector("small")?.textContent]);

describe("a volume moved while the song plays", () => {
  // Keys go to the focused element, hence the focus first. Home sets the slider to its minimum of
  // 0 and each arrow adds 1, so the volume passes through 0, 1 and 2.
  const turnDown = async (name: string) => {
    (page.getByRole("slider", { name }).element() as HTMLElement).focus();
    await userEvent.keyboard("{Home}{ArrowRight}{ArrowRight}");
  };

  test("is heard at once and goes into the song, once, when playback stops", async () => {
    const render = show(panel(BAND, { isPlaying: true }));
    await turnDown("Volume of Bass");
    expect(on.onPreviewTrackVolume.mock.calls).toEqual([
      [1, 0],
      [1, 1],
      [1, 2],
    ]);
    expect(on.onSetTrackVolume).not.toHaveBeenCalled();
    // The first stop writes the volume. Playing and stopping once more must not write it again, as
    // nothing is waiting by then.
    render(panel(BAND, { isPlaying: false }));
    render(panel(BAND, { isPlaying: true }));
    render(panel(BAND, { isPlaying: false }));
    expect(on.onSetTrackVolume.mock.calls).toEqual([[1, 2]]);
  });

  test("never reaches another document", async () => {
    const render = show(panel(BAND, { isPlaying: true }));
    await turnDown("Volume of Bass");
    // Playback stops and the document changes in one render, so the volume still waits at that
    // moment but belongs to document 1.
    render(panel(BAND, { isPlaying: false, documentInstance: 2 }));
    // The moved volume of 2 is gone, and the slider is back at 15, which a row shows for a track
    // without a volume.
    await expect
      .element(page.getByRole("slider", { name: "Volume of Bass" }))
      .toHaveAttribute("aria-valuenow", "15");
    expect(on.onSetTrackVolume).not.toHaveBeenCalled();
  });
});

test("rows tell what each track is", () => {
  const { tracks } = song(BAND);
  // With an empty name the label falls back to the track's number: index 1 reads "Track 2".
  show(panel(BAND, { tracks: tracks.map((track, index) => (index === 1 ? { ...track, name: "" } : track)) }));
  expect(rows()).toEqual([
    ["Guitar", "E2A2D3G3B3E4"],
    ["Track 2", "E1A1D2G2"],
    ["Piano", "Standard notation"],
    ["Piano", "Extra staff"],
  ]);
});

test("a click on a row goes to its track, one on its controls does not", async () => {
  show(panel(BAND, { scoreViewMode: "single" }));
  expect(page.getByRole("switch").query()).toBeNull();
  const bass = page.getByRole("listitem").nth(1);
  await bass.getByRole("button", { name: "Mute" }).click();
  await bass.getByRole("slider").click();
  expect(on.onToggleMute).toHaveBeenCalledWith(1);
  expect(on.onSelectTrack).not.toHaveBeenCalled();
  // A double click brings ordinary clicks with it, so the row is selected too. The properties must
  // open just once.
  await bass.getByText("Bass").dblClick();
  expect(on.onSelectTrack).toHaveBeenCalledWith(1);
  expect(on.onOpenTrackProps.mock.calls).toEqual([[1]]);
});

// The first track can't move up, the last can't move down, and a lone one can't be deleted either.
test.each([
  ["guitar: w", 0, ["Properties…"]],
  ["guitar: w\nbass: w", 0, ["Properties…", "Move Down", "Delete…"]],
  ["guitar: w\nbass: w", 1, ["Properties…", "Move Up", "Delete…"]],
])("the menu of a row offers what is possible: %j, row %i", async (text, row, entries) => {
  show(panel(text));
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
  const render = show(panel(BAND, { historyLabels: ["command.bend", "command.dot", "command.bend"] }));
  await page.getByRole("tab", { name: "Edit History" }).click();
  const texts = () =>
    page
      .getByRole("listitem")
      .elements()
      .map((item) => item.textContent);
  // `textContent` runs the tag and the label of the newest edit together, hence "currentBend".
  await expect.poll(texts).toEqual(["currentBend", "Dot", "Bend"]);
  render(panel(BAND));
  await expect.element(page.getByText("No edits yet.")).toBeVisible();
});

test("closed, a rail of buttons leads to the tracks", async () => {
  show(panel(BAND, { isOpen: false, activeTrackIndex: 1 }));
  await expect.element(page.getByRole("button", { name: "Bass" })).toHaveAttribute("aria-current", "true");
  await page.getByRole("button", { name: "Guitar" }).click();
  expect(on.onSelectTrack).toHaveBeenCalledWith(0);
});
