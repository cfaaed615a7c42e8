import { collapseTo, type EditCommand, type NoteValue } from "@quavrelle/model";
import { song } from "@quavrelle/model/testing";
import { expect, test } from "vitest";
import { insertBeat, setDynamics } from "./beats.ts";
import { advanceCursor, moveHorizontal, moveString } from "./cursor.ts";
import {
  applyInputDots,
  applyInputDuration,
  applyInputStep,
  atInputDuration,
  enterFret,
  enterRest,
  enterTuplet,
  hasInputDots,
  inInputLength,
  playInputDuration,
} from "./input-length.ts";
import { addPercussionNote } from "./notes.ts";
import { scoreStore } from "./score-store.ts";
import { retitle } from "./testing/edited.ts";
import { open, startAfresh } from "./testing/open-song.ts";

startAfresh();

const lengthNow = () => scoreStore.getState().inputLength;

/** What the right arrow does. */
const goOn = () => {
  const { model, selection } = scoreStore.getState();
  const next = advanceCursor(model, selection);
  if (next.kind === "select") scoreStore.setSelection(next.selection);
  else scoreStore.apply(next.command);
};

test("the next note takes over the length of the one under the cursor, and keeps it on rests of the same song", () => {
  open("e. s rq q q");
  expect(lengthNow()).toEqual({ duration: "eighth", dots: 1 });
  goOn();
  expect(lengthNow()).toEqual({ duration: "sixteenth", dots: 0 });
  goOn();
  expect(lengthNow()).toEqual({ duration: "sixteenth", dots: 0 });
  open("rw");
  expect(lengthNow()).toEqual({ duration: "quarter", dots: 0 });
});

test("from the next bar the cursor comes behind the last note of an upbeat, and goes on in its length", () => {
  open("+isAnacrusis e@1:5 | w", { barIndex: 1 });
  const { model, selection } = scoreStore.getState();
  scoreStore.setSelection(moveHorizontal(model, selection, -1)!);
  scoreStore.apply(enterFret(7));
  expect(scoreStore.getState().model).toEqual(song("+isAnacrusis e@1:5 e@1:7 | w"));
});

test("a note that was entered in less time leaves the length of the next one as it was chosen", () => {
  open("e re q. q re", { beatIndex: 1 });
  for (const command of [applyInputDuration("half"), enterFret(1), enterFret(12)]) scoreStore.apply(command);
  expect(scoreStore.getState().model).toEqual(song("e e@1:12 q. q re"));
  expect(lengthNow()).toEqual({ duration: "half", dots: 0 });
  scoreStore.apply(applyInputDuration("eighth"));
  expect(lengthNow()).toEqual({ duration: "eighth", dots: 0 });
});

const fret = (number: number) => () => scoreStore.apply(enterFret(number));
const value = (duration: NoteValue) => () => scoreStore.apply(applyInputDuration(duration));
const played = () => scoreStore.apply(playInputDuration("eighth"));
const longer = () => scoreStore.apply(applyInputStep("longer"));
const dot = () => scoreStore.apply(applyInputDots(1));
const kick = () => scoreStore.apply(inInputLength((place) => addPercussionNote(place, 1)));
const insert = () => scoreStore.apply(atInputDuration(insertBeat));
const triplet = () => scoreStore.apply(enterTuplet(3));
const down = () => {
  const { model, selection } = scoreStore.getState();
  scoreStore.setSelection(moveString(model, selection, 1)!);
};
const undo = () => scoreStore.undo();
const redo = () => scoreStore.redo();

test.each<[string, string, readonly (() => unknown)[], string]>([
  [
    "undo gives back the length from before the edit",
    "rw",
    [fret(3), goOn, longer, undo, fret(5)],
    "q@1:3 q@1:5 rh",
  ],
  [
    "whatever was chosen since",
    "rq h.",
    [fret(3), undo, value("half"), value("quarter"), fret(3), value("half"), undo, undo, fret(5)],
    "q@1:5 h.",
  ],
  [
    "redo that from right before the undo",
    "rw",
    [fret(3), goOn, longer, undo, redo, fret(5)],
    "q@1:3 h@1:5 rq",
  ],
  [
    "a value that is chosen at a rest is a plain one",
    "q@1:5 q@1:5 q@1:5 rq | rw",
    [goOn, goOn, dot, goOn, value("eighth"), fret(7), goOn, value("quarter"), fret(8)],
    "q@1:5 q@1:5 q.@1:5 e@1:7 | q@1:8 rq rh",
  ],
  [
    "a note put into a full bar is as long as was chosen, at once or after another length",
    "e e h q",
    [insert, value("quarter"), dot, fret(5), insert, value("eighth"), value("quarter"), fret(7)],
    "q@1:7 q.@1:5 e e h q",
  ],
  [
    "a wrong length that is put right ends no hammer-on, whatever string the cursor is on by then",
    "h+hammerPullToNext h@1:2",
    [value("eighth"), down, value("half")],
    "h+hammerPullToNext h@1:2",
  ],
  ["a dot comes after it", "rw", [value("eighth"), dot, fret(7)], "e.@1:7 rs rq rh"],
  [
    "who plays notes in chooses it without changing rests",
    "rh rh",
    [played, goOn, fret(7)],
    "rh e@1:7 re rq",
  ],
  ["at a note the dots stay", "q.@1:5 re rh", [value("eighth")], "e.@1:5 rs rq rh"],
  [
    "notes fill a triplet that took the time of a rest",
    "h. rq | rw",
    [goOn, triplet, fret(7), goOn, fret(8), goOn, fret(9)],
    "h. 3(e@1:7 e@1:8 e@1:9) | rw",
  ],
  [
    "also when the first two make a round length",
    "rw",
    [
      value("eighth"),
      triplet,
      fret(5),
      goOn,
      value("sixteenth"),
      fret(6),
      goOn,
      fret(7),
      goOn,
      longer,
      fret(8),
    ],
    "3(e@1:5 s@1:6 s@1:7 e@1:8) rq rh",
  ],
  [
    "or would, if no dot came",
    "rw",
    [value("eighth"), triplet, value("sixteenth"), fret(5), goOn, longer, dot, fret(6), goOn, fret(7)],
    "3(s@1:5 e.@1:6 e@1:7) rq rh",
  ],
  [
    "but no note reaches into an empty one behind it",
    "3(re re re) 3(re re re) rh",
    [value("eighth"), fret(5), goOn, value("sixteenth"), fret(6), goOn, longer, fret(7), goOn, fret(8)],
    "3(e@1:5 s@1:6 e@1:7 s@1:8) 3(re re re) rh",
  ],
  [
    "and takes the time of its own rests before another one, too",
    "3(re re re) 3(e@1:0 e@1:0 e@1:0) h@1:0",
    [value("sixteenth"), fret(5), goOn, fret(6), goOn, value("quarter"), fret(7)],
    "3(s@1:5 s@1:6 q@1:7) 3(e@1:0 e@1:0 e@1:0) h@1:0",
  ],
  [
    "and goes on behind the last note of an upbeat",
    "+isAnacrusis 3(e.@1:5 s@1:6) | w",
    [goOn, goOn, fret(7)],
    "+isAnacrusis 3(e.@1:5 s@1:6 s@1:7 rs) | w",
  ],
  [
    "and the next one begins behind a short one, too",
    "3(s s s) 3(re re re) 3(re re re) re rq",
    [goOn, goOn, goOn, value("half"), fret(5)],
    "3(s s s) h@1:5 re rq",
  ],
  [
    "and it stays whole when its last note, which was held on, gets shorter",
    "3(e@1:5 e@1:7 e@1:8~) ~q@1:8 h@1:5",
    [goOn, goOn, value("sixteenth")],
    "3(e@1:5 e@1:7 s@1:8 rs) q@1:8 h@1:5",
  ],
])("%s", (_, before, keys, after) => {
  open(before);
  for (const press of keys) press();
  expect(scoreStore.getState().model).toEqual(song(after));
});

test("in free time, where each bar has room, a note entered before others is as long as was chosen", () => {
  open("+isFreeTime rq q@1:5");
  for (const command of [applyInputDuration("half"), enterFret(7)]) scoreStore.apply(command);
  expect(scoreStore.getState().model).toEqual(song("+isFreeTime h@1:7 q@1:5"));
});

test("a rest is entered as long as a note would be, whatever silence it is entered in", () => {
  open("e@1:3 e@1:5 rq rh | rw", { beatIndex: 1 });
  for (const command of [enterRest(), enterFret(7), enterFret(8)]) {
    goOn();
    scoreStore.apply(command);
  }
  expect(scoreStore.getState().model).toEqual(song("e@1:3 e@1:5 re e@1:7 e@1:8 re rq | rw"));
});

test("no rest is longer than the silence that it is entered in", () => {
  open("w | rq q rq rq", { barIndex: 1 });
  scoreStore.setSelection(collapseTo({ ...scoreStore.getState().selection.focus, barIndex: 0 }));
  goOn();
  expect(lengthNow().duration).toBe("whole");
  expect(scoreStore.apply(enterRest())).toBe(false);
  goOn();
  goOn();
  scoreStore.apply(applyInputDuration("whole"));
  scoreStore.apply(enterRest());
  expect(scoreStore.getState().model).toEqual(song("w | rq q rh"));
});

test("where another voice leaves a note less room, the next one has the length that was chosen", () => {
  open("drums: h. s s s s | rw", { voiceIndex: 1, offset: 3600 });
  for (const press of [value("eighth"), kick, goOn, kick]) press();
  expect(scoreStore.getState().model).toEqual(
    song("drums: h. s s s s / rh rq re rs s@1 | rw / e@1 re rq rh"),
  );
});

test("a length by itself is no step: redo stays, and a saved song stays saved", () => {
  open("q@1:5 q@1:5 q@1:5 q@1:5 / rw", { voiceIndex: 1, offset: 960 });
  scoreStore.apply(retitle("Etude"));
  scoreStore.undo();
  scoreStore.markSaved("/etude.quavrelle");
  const before = scoreStore.getState();
  expect(scoreStore.apply(applyInputDuration("eighth"))).toBe(false);
  expect(scoreStore.getState()).toEqual({ ...before, inputLength: { duration: "eighth", dots: 0 } });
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
