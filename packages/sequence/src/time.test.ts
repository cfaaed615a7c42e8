import { song, withFields } from "@quavrelle/model/testing";
import { expect, test } from "vitest";
import { tempoAtBarStart } from "./time.ts";

test("the tempo of a bar is the last one before it, or its own", () => {
  const model = withFields(song("w | w"), { "masterBars[0].tempoChanges": [{ position: 0.5, bpm: 90 }] });
  expect([0, 1, 2].map((bar) => tempoAtBarStart(model, bar))).toEqual([model.tempoBpm, 90, 90]);
});

test("a gradual change of tempo reaches the next one little by little, wherever that stands", () => {
  const model = withFields(song("w | w | w | w"), {
    "masterBars[0].tempoChanges": [{ position: 0.5, bpm: 120, isLinear: true }],
    "masterBars[2].tempoChanges": [{ position: 0.5, bpm: 80, isLinear: true }],
  });
  const tempos = [0, 1, 2, 3].map((bar) => tempoAtBarStart(model, bar));
  expect(tempos).toEqual([model.tempoBpm, 110, 90, 80]);
});
