import { collapseTo } from "@quavrelle/model";
import { at } from "@quavrelle/model/testing";
import { expect, onTestFinished, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { show } from "../../controls/testing/controls-testing.tsx";
import { deleteBar, insertBar, scoreStore } from "../../editing/index.ts";
import { open, startAfresh } from "../../editing/testing/open-song.ts";
import { playbackStore } from "../../state/index.ts";
import { audioInputStore } from "../audio-input-store.ts";
import { type FakeGuitar, plugInGuitar } from "../testing/fake-guitar.ts";
import { playPlucks } from "../testing/plucks.ts";
import { RecordDialog } from "./record-dialog.tsx";
import type { RecordingEngine } from "./take.ts";

startAfresh();

/** These play in real time: where a busy machine lets the page stand still meanwhile, notes are missed. */
const LIVE = { retry: 2 };

const LATENCY = { baseLatency: 0.01, outputLatency: 0.04, engineLatency: 0 };

/** A player who plucks a string whenever a click is heard. */
function playToClicks(guitar: FakeGuitar, midi = 64): RecordingEngine {
  const pluck = playPlucks([{ at: 0, midi }], 0.45) as Float32Array<ArrayBuffer>;
  return {
    ...guitar.engine,
    latencyInfo: () => LATENCY,
    handleMessages: (_, at) => guitar.play(pluck, at + LATENCY.baseLatency + LATENCY.outputLatency + 0.006),
  };
}

test("what is played to the clicks stands on the beat, however often it is drawn anew", LIVE, async () => {
  const guitar = await plugInGuitar();
  open("w | w");
  scoreStore.setSelection(collapseTo(at(1)));
  const engine = playToClicks(guitar);
  const analysers = vi.spyOn(guitar.context, "createAnalyser");
  const draw = () => (
    <RecordDialog getEngine={() => engine} stopPlayback={() => playbackStore.setIsPlaying(false)} />
  );
  const redraw = show(draw());
  const timer = setInterval(() => redraw(draw()), 100);
  onTestFinished(() => clearInterval(timer));

  await page.getByRole("button", { name: "Turn On Audio Input" }).click();
  await page.getByRole("button", { name: "Start Recording" }).click();
  await expect.element(page.getByText("Bar 3", { exact: true })).toBeInTheDocument();
  // Four in the bar before; those of the count-in are not written.
  await expect.element(page.getByText(/^[4-6] notes$/)).toBeInTheDocument();
  // Meanwhile an AI client takes away the bar before: the take goes with its own.
  scoreStore.apply(({ model }) => deleteBar()({ model, selection: collapseTo(at(0)) }));
  // The score takes no edits while it plays; the take is written all the same.
  playbackStore.setIsPlaying(true);
  await page.getByRole("button", { name: "Stop and Write" }).click();
  const [bar] = scoreStore.getState().model.tracks[0]!.bars;
  expect(bar?.voices[0]?.beats).toEqual(
    Array(4).fill({ duration: "quarter", notes: [{ string: 1, fret: 0 }] }),
  );
  expect(analysers).toHaveBeenCalledTimes(2);
});

test("a take without a playable note leaves the song alone, and says what to play", LIVE, async () => {
  const guitar = await plugInGuitar();
  open("bass: w@1:5 | w");
  const before = scoreStore.getState().model;
  // Above its neck, as a click is that a microphone hears.
  const engine = playToClicks(guitar, 76);
  show(<RecordDialog getEngine={() => engine} stopPlayback={() => {}} />);
  audioInputStore.setEnabled(true);
  await expect.element(page.getByText(/^Play one note at a time\.Recording starts/)).toBeVisible();
  await page.getByRole("button", { name: "Start Recording" }).click();
  await expect.element(page.getByText("Bar 2", { exact: true })).toBeInTheDocument();
  await page.getByRole("button", { name: "Stop and Write" }).click();
  await expect
    .element(page.getByRole("alert"))
    .toHaveTextContent(/^\d notes were outside this track’s range.*Play one note at a time\.$/);
  expect(scoreStore.getState().model).toBe(before);
});

test("a take that failed is undone at once, and the next one begins in its place", LIVE, async () => {
  const guitar = await plugInGuitar();
  open("w | w");
  scoreStore.setSelection(collapseTo(at(1)));
  const before = scoreStore.getState().model;
  const engine = playToClicks(guitar);
  show(<RecordDialog getEngine={() => engine} stopPlayback={() => {}} />);
  audioInputStore.setEnabled(true);
  await page.getByRole("button", { name: "Start Recording" }).click();
  await expect.element(page.getByText(/^[1-4] notes?$/)).toBeInTheDocument();
  await page.getByRole("button", { name: "Stop and Write" }).click();
  await expect.element(page.getByText("Undo with Ctrl+Z")).toBeVisible();
  expect(scoreStore.getState().model).not.toBe(before);
  // An AI client's edit, which goes first.
  scoreStore.apply(insertBar());
  await userEvent.keyboard("{Control>}z{/Control}");
  await expect.element(page.getByText("Undo with Ctrl+Z")).toBeVisible();
  await userEvent.keyboard("{Control>}z{/Control}");
  await expect.element(page.getByRole("button", { name: "Start Recording" })).toBeVisible();
  await expect.element(page.getByText("from bar 2")).toBeVisible();
  expect(scoreStore.getState().model).toBe(before);
});

test("when the instrument is unplugged, the take ends with what was played", LIVE, async () => {
  const guitar = await plugInGuitar();
  open("w | w");
  const engine = playToClicks(guitar);
  show(<RecordDialog getEngine={() => engine} stopPlayback={() => {}} />);
  const unplug = () => guitar.streams.at(-1)!.getTracks()[0]!.dispatchEvent(new Event("ended"));
  audioInputStore.setEnabled(true);

  await page.getByRole("button", { name: "Start Recording" }).click();
  await expect.element(page.getByText("Count-in", { exact: true })).toBeInTheDocument();
  unplug();
  await expect.element(page.getByText("No notes were recorded. Try again.")).toBeInTheDocument();
  await expect.element(page.getByText("No audio input device was found.")).toBeInTheDocument();

  await page.getByRole("button", { name: "Start Recording" }).click();
  await expect.element(page.getByText(/^[1-4] notes?$/)).toBeInTheDocument();
  unplug();
  await expect.element(page.getByRole("button", { name: "Record More" })).toBeInTheDocument();
  expect(scoreStore.getState().model.tracks[0]?.bars[0]?.voices[0]?.beats[0]?.notes).toHaveLength(1);
});
