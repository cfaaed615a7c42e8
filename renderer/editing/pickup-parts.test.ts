import { type CursorPosition, collapseTo, type EditCommand } from "@quavrelle/model";
import { at, song } from "@quavrelle/model/testing";
import { expect, test } from "vitest";
import { createPlaybackStore } from "../state/index.ts";
import { toggleAnacrusis } from "./bars.ts";
import { changeDuration, deleteBeat, insertBeat, insertBeatAfter, toggleDot } from "./beats.ts";
import { applyInputDuration, enterFret } from "./input-length.ts";
import { keepTime } from "./keep-time.ts";
import { deleteNote } from "./notes.ts";
import { createScoreStore } from "./score-store.ts";

const longer = keepTime(changeDuration("longer"));
const shorter = keepTime(changeDuration("shorter"));
const dotted = keepTime(toggleDot());
const guitar = (beatIndex: number) => at(0, beatIndex);
const bass = (beatIndex: number) => at(0, beatIndex, 1);
const lower = (beatIndex: number) => at(0, beatIndex, 0, 1);
const fret = enterFret(3);

/** Each command at a place, or where the cursor is. */
type Steps = readonly (CursorPosition | EditCommand)[];

test.each<[string, string, Steps, string]>([
  ["tracks", "e\nbass: e", [guitar(0), longer, bass(1), longer], "q\nbass: q"],
  ["voices", "e / e", [guitar(0), longer, lower(1), longer], "q / q"],
  ["staves", "piano: e\nstaff: e", [guitar(0), longer, bass(1), longer], "piano: q\nstaff: q"],
  ["three parts", "e\nbass: e\ndrums: e", [guitar(0), dotted, bass(1), dotted], "e.\nbass: e.\ndrums: rs e"],
  [
    "notes typed behind the last ones",
    "e\nbass: e",
    [guitar(1), enterFret(3, { duration: "eighth" }), bass(2), fret],
    "e e@1:3\nbass: e e@1:3",
  ],
  [
    "notes put before the first ones",
    "e\nbass: e",
    [guitar(0), insertBeat(), fret, bass(1), insertBeat(), fret],
    "e@1:3 e\nbass: e@1:3 e",
  ],
  [
    "less than the rests in front",
    "h\nbass: rq 3(e e e)",
    [bass(4), enterFret(3, { duration: "eighth" })],
    "h\nbass: re 3(e e e) e@1:3",
  ],
  [
    "a longer note, for which a triplet rests",
    "3(re e e)\nbass: re e",
    [guitar(2), longer, bass(1), longer],
    "3(e q)\nbass: q",
  ],
  [
    "a third of a beat more",
    "3(e e e)\nbass: 3(e e e)\ndrums: q",
    [guitar(0), insertBeatAfter(), fret, bass(1), insertBeatAfter(), fret],
    "3(e e@1:3 e e)\nbass: 3(e e@1:3 e e)\ndrums: 3(re) q",
  ],
  [
    "a beat more in one, which then is whole",
    "3(e e e)\nbass: q",
    [guitar(1), insertBeatAfter(), fret, insertBeatAfter(), fret, insertBeatAfter(), fret],
    "3(e e e@1:3 e@1:3 e@1:3 e)\nbass: rq q",
  ],
])("upbeats that get longer meet the bar line without silence before them: %s", (_, before, steps, after) =>
  expectEdited(before, steps, after),
);

test.each<[string, string, Steps, string]>([
  ["a dot, then a sixteenth", "e e\nbass: q", [guitar(0), dotted, guitar(1), shorter], "e. s\nbass: q"],
  ["the same in two voices", "e e / q", [guitar(0), dotted, guitar(1), shorter], "e. s / q"],
  [
    "a wrong length, then the right one",
    "e\nbass: e",
    [guitar(0), applyInputDuration("half"), applyInputDuration("quarter")],
    "q\nbass: re e",
  ],
  [
    "a shorter note, then another behind it",
    "e e\nbass: q",
    [guitar(1), shorter, guitar(2), enterFret(3, { duration: "sixteenth" })],
    "e s s@1:3\nbass: q",
  ],
  [
    "two edits around one of another part",
    "e\nbass: e",
    [guitar(0), longer, bass(1), longer, guitar(0), dotted],
    "q.\nbass: re q",
  ],
])("edits of one part in a row leave an upbeat as if made at once: %s", (_, before, steps, after) =>
  expectEdited(before, steps, after),
);

test("the first bar is made an upbeat, then one of its parts is put right: the others stay with it", () => {
  const store = createScoreStore(createPlaybackStore());
  store.replaceDocument(song("e e rq rh\nbass: q rq rh"));
  for (const edit of [toggleAnacrusis(), dotted]) store.apply(edit);
  store.setSelection(collapseTo(guitar(1)));
  store.apply(shorter);
  expect(store.getState().model).toEqual(pickup("e. s\nbass: q"));
});

test.each([
  ["where the cursor is", collapseTo(bass(0))],
  ["from selected notes on", { anchor: bass(0), focus: at(1, 0, 1) }],
])("a rest that was put into one part %s stays when a dialog or a client edits another", (_, selection) => {
  const store = opened("e e e | w\nbass: e e | w");
  store.setSelection(selection);
  store.apply(insertBeat());
  store.apply((state) => shorter({ ...state, selection: collapseTo(guitar(0)) }));
  expect(store.getState().model).toEqual(pickup("s rs e e | w\nbass: re e e | w"));
});

test.each<[string, string, Steps, string]>([
  [
    "the first",
    "e@1:1 e@1:2\nbass: q",
    [guitar(0), insertBeatAfter(), fret, guitar(0)],
    "e@1:3 e@1:2\nbass: q",
  ],
  [
    "the last",
    "e@1:1 e@1:2\nbass: q",
    [guitar(0), insertBeatAfter(), fret, guitar(2)],
    "e@1:1 e@1:3\nbass: q",
  ],
  ["a full one's first", "e@1:1 e@1:2 e@1:3\nbass: e e e", [guitar(0)], "re e@1:2 e@1:3\nbass: e e e"],
  ["a full one's last", "e@1:1 e@1:2 e@1:3\nbass: e e e", [guitar(2)], "e@1:1 e@1:2\nbass: e e e"],
  ["the last before a rest", "e@1:1 e@1:2 re\nbass: e e e", [guitar(1)], "e@1:1 re\nbass: e e e"],
  ["a rest before all", "re e\nbass: re e", [guitar(0)], "e\nbass: e"],
  ["a rest before one", "re e\nbass: q", [guitar(0)], "e\nbass: q"],
  ["a rest before all, and more in one", "rq re e\nbass: rq q", [guitar(0)], "re e\nbass: q"],
  ["a rest of which all share a part", "rq e\nbass: re q", [guitar(0)], "re e\nbass: q"],
])("a beat taken out of an upbeat moves none behind it: %s", (_, before, steps, after) =>
  expectEdited(before, [...steps, deleteBeat()], after),
);

test.each<[string, EditCommand, string]>([
  ["a deleted note", deleteNote(), "re q"],
  ["a shorter one", shorter, "s rs q"],
])("%s leaves the other parts of an upbeat alone", (_, command, after) =>
  expectEdited("e q\nbass: re q", [guitar(0), command], `${after}\nbass: re q`),
);

test.each<[string, number, EditCommand, string, number]>([
  ["before a note goes where one is already", 1, insertBeat(), "e e\nbass: re e", 0],
  ["behind a rest is another one", 0, insertBeatAfter(), "re e e\nbass: re re e", 1],
])("a rest that is put into an upbeat %s", (_, beatIndex, command, after, cursor) => {
  const store = opened("e e\nbass: re e");
  store.setSelection(collapseTo(bass(beatIndex)));
  store.apply(command);
  expect(store.getState()).toMatchObject({ model: pickup(after), selection: collapseTo(bass(cursor)) });
});

test("a length chosen at a rest in front of an upbeat is that of the next note, and moves none", () => {
  const store = opened("q / re e");
  const { model } = store.getState();
  store.setSelection(collapseTo(lower(0)));
  store.apply(applyInputDuration("half"));
  expect(store.getState()).toMatchObject({ model, inputLength: { duration: "half" } });
});

test("where nobody else plays, a note put before an upbeat gets the length that was chosen last for it", () => {
  const lengths = [applyInputDuration("half"), applyInputDuration("quarter")];
  expectEdited("e", [guitar(0), insertBeat(), ...lengths, fret], "q@1:3 e");
});

test("rests in front of an upbeat that are selected with its notes make nobody wait", () => {
  const store = opened("q q\nbass: rq e e");
  store.setSelection({ anchor: bass(0), focus: bass(2) });
  store.apply(longer);
  expect(store.getState()).toMatchObject({
    model: pickup("q q\nbass: q q"),
    selection: { anchor: bass(0), focus: bass(1) },
  });
});

test("two digits behind the last note of an upbeat make one step, also where that loses rests in front", () => {
  const store = opened("q\nbass: re e");
  store.setSelection(collapseTo(bass(2)));
  for (const [index, digits] of [1, 12].entries()) store.apply(enterFret(digits), 100 * index);
  expect(store.getState()).toMatchObject({ model: pickup("q\nbass: e e@1:12"), undoStack: { length: 1 } });
});

function expectEdited(before: string, steps: Steps, after: string) {
  const store = opened(before);
  const { model } = store.getState();
  for (const [index, step] of steps.entries())
    if (typeof step === "function") store.apply(step, 1000 * index);
    else store.setSelection(collapseTo(step));
  expect(store.getState().model).toEqual(pickup(after));
  for (const _step of store.getState().undoStack) store.undo();
  expect(store.getState().model).toBe(model);
}

function opened(text: string) {
  const store = createScoreStore(createPlaybackStore());
  store.replaceDocument(pickup(text));
  return store;
}

const pickup = (text: string) => song(text.replace(/^(\w+: )?/, "$1+isAnacrusis "));
