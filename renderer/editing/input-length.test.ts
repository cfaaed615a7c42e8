import { collapseTo, type EditCommand } from "@quavrelle/model";
import { song } from "@quavrelle/model/testing";
import { expect, onTestFinished, test } from "vitest";
import { uiSettingsStore } from "../state/index.ts";
import { setDuration, setDynamics } from "./beats.ts";
import {
  applyInputDots,
  applyInputDuration,
  applyInputStep,
  enterFret,
  followNoteLength,
  hasInputDots,
} from "./input-length.ts";
import { scoreStore } from "./score-store.ts";
import { open, startAfresh } from "./testing/open-song.ts";

startAfresh();

test("the next note takes over the length of the one under the cursor, and keeps it on rests of the same song", () => {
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
  open("rw");
  expect(nextAt(0)).toEqual(["quarter", 0]);
});

test("a note that was entered in less time leaves the length of the next one as it was chosen", () => {
  onTestFinished(followNoteLength());
  open("e re q. q rh", { beatIndex: 1 });
  uiSettingsStore.setState({ inputDuration: "half", inputDots: 1 });
  for (const fret of [1, 12]) scoreStore.apply(enterFret(fret));
  expect(scoreStore.getState().model).toEqual(song("e e@1:12 q. q rh"));
  expect(uiSettingsStore.getState()).toMatchObject({ inputDuration: "half", inputDots: 1 });
  scoreStore.apply(setDuration("sixteenth"));
  expect(uiSettingsStore.getState()).toMatchObject({ inputDuration: "sixteenth", inputDots: 0 });
});

test("a level that is chosen within a rest is that of the note entered there", () => {
  open("rw / q q h", { offset: 960 });
  for (const command of [setDynamics("p"), enterFret(5)]) scoreStore.apply(command);
  expect(scoreStore.getState().model).toEqual(song("rq q@1:5+dynamics=p rh / q q h"));
});

test("at a rest the dots are those of the next note, which a rest with room for them gets, too", () => {
  open("rh rh");
  scoreStore.apply(applyInputDots(1));
  scoreStore.apply(enterFret(0, { duration: "half" }));
  scoreStore.setSelection(collapseTo({ ...scoreStore.getState().selection.focus, beatIndex: 1 }));
  expect(scoreStore.getState().model).toEqual(song("h. rq"));
  expect(hasInputDots(scoreStore.getState(), 1)).toBe(true);
  expect(scoreStore.apply(applyInputDots(1))).toBe(false);
  expect(hasInputDots(scoreStore.getState(), 1)).toBe(false);
});

test.each([
  ["q q q rq", [applyInputStep, "shorter"], "q q q re re", "q q q e re"],
  ["rw", [applyInputStep, "longer"], "rh rh", "h rh"],
  ["e re q h", [applyInputStep, "longer"], "e re q h", "e e q h"],
  ["e re q h", [applyInputDuration, "half"], "e re q h", "e e q h"],
  ["3(re re re) rq rh", [applyInputDuration, "half"], "rh rh", "h rh"],
  ["3(e re re) h.", [applyInputDuration, "half"], "3(e re re) h.", "3(e e re) h."],
] as const)(
  "a key for another length at a rest is for the next note, and the rest goes along: %s",
  (before, [key, to], rest, note) => {
    open(before, {
      beatIndex: Math.max(
        0,
        before.split(" ").findIndex((beat) => beat.startsWith("r")),
      ),
    });
    scoreStore.apply((key as (to: string) => EditCommand)(to));
    expect(scoreStore.getState().model).toEqual(song(rest));
    scoreStore.apply(enterFret(0));
    expect(scoreStore.getState().model).toEqual(song(note));
  },
);
