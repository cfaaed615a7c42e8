import { collapseTo } from "@quavrelle/model";
import { at } from "@quavrelle/model/testing";
import { expect, onTestFinished, test, vi } from "vitest";
import { page } from "vitest/browser";
import { show } from "../../controls/testing/controls-testing.tsx";
import { deleteBar, scoreStore } from "../../editing/index.ts";
import { open, startAfresh } from "../../editing/testing/open-song.ts";
import { playbackStore } from "../../state/index.ts";
import { type FakeGuitar, plugInGuitar } from "../testing/fake-guitar.ts";
import { playPlucks } from "../testing/plucks.ts";
import { RecordDialog } from "./record-dialog.tsx";
import type { RecordingEngine } from "./take.ts";

startAfresh();

const LATENCY = { baseLatency: 0.01, outputLatency: 0.04, engineLatency: 0 };

/** A player who plucks a string whenever a click is heard. */
function playToClicks(guitar: FakeGuitar): RecordingEngine {
  const pluck = playPlucks([{ at: 0, midi: 64 }], 0.45) as Float32Array<ArrayBuffer>;
  return {
    ...guitar.engine,
    latencyInfo: () => LATENCY,
    handleMessages: (_, at) => guitar.play(pluck, at + LATENCY.baseLatency + LATENCY.outputLatency + 0.006),
  };
}

test("what is played to the clicks stands on the beat, however often the window is drawn anew", async () => {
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
