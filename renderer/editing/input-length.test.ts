import { collapseTo } from "@quavrelle/model";
import { expect, onTestFinished, test } from "vitest";
import { uiSettingsStore } from "../state/index.ts";
import { followNoteLength } from "./input-length.ts";
import { scoreStore } from "./score-store.ts";
import { open, startAfresh } from "./testing/open-song.ts";

startAfresh();

test("the next note takes over the length of the one under the cursor, and keeps it on rests", () => {
  onTestFinished(followNoteLength());
  open("e. s rq q q");
  const nextAt = (beatIndex: number) => {
    scoreStore.setSelection(collapseTo({ ...scoreStore.getState().selection.focus, beatIndex }));
    const { inputDuration, inputDots } = uiSettingsStore.getState();
    return [inputDuration, inputDots];
  };
  expect(nextAt(0)).toEqual(["eighth", 1]);
  expect(nextAt(1)).toEqual(["sixteenth", 0]);
  expect(nextAt(2)).toEqual(["sixteenth", 0]);
});
