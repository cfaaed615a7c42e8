import {
  type BeatModel,
  type Bend,
  type CursorPosition,
  collapseTo,
  type EditCommand,
  getBeat,
  updateBeat,
} from "@quavrelle/model";
import { at, song, withFields } from "@quavrelle/model/testing";
import { expect, test } from "vitest";
import { createPlaybackStore } from "../state/index.ts";
import { insertBar } from "./bar-list.ts";
import { deleteBeat, insertBeat, setBeatText, setDuration } from "./beats.ts";
import { extractBeats } from "./clipboard-payload.ts";
import { removeGrace, setGraceFret } from "./grace-notes.ts";
import { deleteNote, setFret, setNotePitch } from "./notes.ts";
import { pasteBeats } from "./paste.ts";
import { createScoreStore } from "./score-store.ts";
import { setBend } from "./techniques.ts";
import { cursor } from "./testing/edited.ts";
import { toggleTie } from "./ties.ts";

const store = createScoreStore(createPlaybackStore());
const inBar = (barIndex: number, beatIndex = 0) => collapseTo({ ...at(barIndex, beatIndex), string: 1 });

test.each<[string, string, number, EditCommand, string]>([
  [
    "all that is tied goes with another fret",
    "q@1:5~ ~q@1:5~ | ~q@1:5 q@1:5",
    0,
    setFret(7),
    "q@1:7~ ~q@1:7~ | ~q@1:7 q@1:5",
  ],
  [
    "wherever in the chain that is typed",
    "q@1:5 q@1:5~ ~q@1:5~ | ~q@1:5 q@1:5",
    2,
    setFret(7),
    "q@1:5 q@1:7~ ~q@1:7~ | ~q@1:7 q@1:5",
  ],
  ["without its note a tied one is struck", "q@1:5 q@1:5~ ~q@1:5", 1, deleteNote(), "q@1:5 rq q@1:5"],
  ["without its beat too", "q@1:5 q@1:5~ ~q@1:5", 1, deleteBeat(), "q@1:5 q@1:5"],
  [
    "and when another note is pasted over it",
    "q@1:5~ ~q@1:5",
    0,
    pasteBeats(extractBeats(song("q@1:7"), cursor(0))!),
    "q@1:7 q@1:5",
  ],
  ["without its middle a held sound goes on", "q@1:5~ ~q@1:5~ ~h@1:5", 1, deleteBeat(), "q@1:5~ ~h@1:5"],
  ["a rest that comes between ends the sound", "q@1:5~ ~q@1:5", 1, insertBeat("quarter"), "q@1:5 rq q@1:5"],
  ["as does an empty bar", "w@1:5~ | ~w@1:5~ | ~w@1:5", 0, insertBar(), "w@1:5 | rw | w@1:5~ | ~w@1:5"],
  [
    "one that an imported song ties over changes nothing",
    "q@1:5 rq q@1:5+tiedToPrevious",
    2,
    setDuration("half"),
    "q@1:5 rq h@1:5+tiedToPrevious",
  ],
  ["a longer note stays tied", "q@1:5~ ~q@1:5", 0, setDuration("half"), "h@1:5~ ~q@1:5"],
  ["on keys", "piano: q@C4~ ~q@C4", 0, setNotePitch(at(0), 0, 5, 2), "piano: q@D4~ ~q@D4"],
  ["on a later key", "piano: q@C4~ ~q@C4", 1, setNotePitch(at(0, 1), 0, 5, 2), "piano: q@D4~ ~q@D4"],
])("%s", (_, before, beatIndex, command, after) => {
  store.replaceDocument(song(before));
  store.setSelection(cursor(beatIndex));
  store.apply(command, 0, { reflow: { pushOverflow: false, fillShortage: false } });
  expect(store.getState().model).toEqual(song(after));
});

test("a note that was struck when its tie ended stays so, whatever is typed before it", () => {
  store.replaceDocument(song("q@3:5~ ~q@3:5 rh"));
  store.setSelection(cursor(0, 3));
  for (const [step, command] of [deleteNote(), setFret(7), setFret(5)].entries())
    store.apply(command, 1000 * step);
  expect(store.getState().model).toEqual(song("q@3:5 q@3:5 rh"));
});

test.each([
  ["when it gets the fret before it", 2, setFret(7), "w@1:5 | w@1:7 | w@1:7"],
  ["when the note before it gets its fret", 1, setFret(5), "w@1:5 | w@1:5 | w@1:5"],
])("a note whose tie leads from another fret is struck, also %s", (_, barIndex, command, after) => {
  store.replaceDocument(song("w@1:5 | w@1:7 | w@1:5+tiedToPrevious"));
  store.setSelection(inBar(barIndex));
  store.apply(command);
  expect(store.getState().model).toEqual(song(after));
});

test("a note tied to its bent grace note stays with it, whichever of them gets another fret", () => {
  const bend = { type: "bend", points: [{ offset: 0, quarterTones: 4 }] } as const;
  const tiedAt = (fret: number): BeatModel => ({
    ...getBeat(played, at(0, 1))!,
    notes: [{ string: 3, fret, tiedToPrevious: true, bend: { ...bend, type: "hold" } }],
    grace: { type: "onBeat", duration: "eighth", notes: [{ string: 3, fret, bend }] },
  });
  const played = song("q@3:5 h.@3:7");
  store.replaceDocument(updateBeat(played, at(0, 1), () => tiedAt(7)));
  const edit = (place: Partial<CursorPosition>, command: EditCommand) => {
    store.setSelection(collapseTo({ ...at(0, 1), string: 3, ...place }));
    store.apply(command, 0);
    return getBeat(store.getState().model, at(0, 1));
  };
  expect(edit({}, setBeatText("bend"))).toEqual({ ...tiedAt(7), text: "bend" });
  expect(edit({ isGrace: true }, setGraceFret(8))).toEqual({ ...tiedAt(8), text: "bend" });
  expect(edit({}, setFret(9))).toEqual({ ...tiedAt(9), text: "bend" });
  expect(edit({}, removeGrace())?.notes).toEqual([{ string: 3, fret: 9 }]);
});

const bendOf = (type: Bend["type"], ...heights: readonly number[]): Bend => ({
  type,
  points: heights.map((quarterTones, index) => ({
    offset: (60 * index) / (heights.length - 1),
    quarterTones,
  })),
});

test.each([
  ["held", bendOf("hold", 4, 4), undefined],
  ["further", bendOf("bend", 4, 8), bendOf("bend", 0, 8)],
])("without the bent note before it one that was bent %s starts from the fret", (_, bend, struck) => {
  const bent = withFields(song("h@1:7~ ~h@1:7"), {
    "tracks[0].bars[0].voices[0].beats[1].notes[0].bend": bend,
  });
  store.replaceDocument(bent);
  store.setSelection(cursor(0));
  store.apply(deleteNote());
  expect(getBeat(store.getState().model, at(0, 1))?.notes).toEqual([
    { string: 1, fret: 7, ...(struck && { bend: struck }) },
  ]);
});

/** Bent further for a moment. */
const further = (height: number) => bendOf("bendRelease", height, 8, height);

test.each([
  ["another bend", bendOf("bend", 0, 2), [bendOf("hold", 2, 2), further(2), bendOf("release", 2, 0)]],
  ["a bend and its release", bendOf("bendRelease", 0, 0), [undefined, further(0), undefined]],
  ["no bend", null, [undefined, further(0), undefined]],
])("what is tied to a bent note goes on from %s, and back", (_, bend, led) => {
  const bends = [bendOf("bend", 0, 4), bendOf("hold", 4, 4), further(4), bendOf("release", 4, 0)];
  const bent = withFields(
    song("q@3:5~ ~q~ ~q~ ~q"),
    Object.fromEntries(
      bends.map((each, beat) => [`tracks[0].bars[0].voices[0].beats[${beat}].notes[0].bend`, each]),
    ),
  );
  store.replaceDocument(bent);
  store.setSelection(cursor(0, 3));
  store.apply(setBend(bend));
  const { model } = store.getState();
  expect([1, 2, 3].map((beat) => getBeat(model, at(0, beat))?.notes[0]?.bend)).toEqual(led);
  store.apply(setBend(bends[0]!));
  expect(store.getState().model).toEqual(bent);
});

test("of a piano chord those notes are tied that the beat before it has", () => {
  store.replaceDocument(song("piano: q@C4,E4 q@G4 h@C4,G4"));
  store.setSelection(cursor(2));
  store.apply(toggleTie());
  expect(getBeat(store.getState().model, at(0, 2))?.notes).toEqual([
    { octave: 5, tone: 0 },
    { octave: 5, tone: 7, tiedToPrevious: true },
  ]);
});

const reflow = { pushOverflow: true, fillShortage: true };

test.each(["q@1:5 rq h@1:7", "piano: q@C4 rq h@D4"])(
  "nothing sounds on through a written rest: %s",
  (text) => {
    store.replaceDocument(song(text));
    store.setSelection(cursor(2));
    expect(store.apply(toggleTie())).toBe(false);
  },
);

test("a rest that fills the bar ends the sound, too", () => {
  store.replaceDocument(song("h h@1:5~ | ~h@1:5 h"));
  store.setSelection(cursor(1));
  store.apply(setDuration("quarter"), 0, { reflow });
  expect(store.getState().model).toEqual(song("h q@1:5 rq | h@1:5 h"));
});

test("a note cut at the bar line stays one sound when it gets another fret", () => {
  store.replaceDocument(song("h. q@1:5"));
  store.setSelection(cursor(1));
  store.apply(setDuration("half"), 0, { reflow });
  store.apply(setFret(7), 0, { reflow });
  expect(store.getState().model).toEqual(song("h. q@1:7~ | ~q@1:7 rq rh"));
});

test("a tie ends before a chord that has the new key already", () => {
  const tied = "tracks[0].bars[0].voices[0].beats[1].notes[0].tiedToPrevious";
  const held = withFields(song("piano: q@F4,A4 q@F4,A#4 h@F4+tiedToPrevious"), { [tied]: true });
  store.replaceDocument(held);
  store.apply(setNotePitch(at(0, 1), 0, 5, 10));
  expect(store.getState().model).toBe(held);
  store.apply(setNotePitch(at(0), 0, 5, 10));
  expect(store.getState().model).toEqual(song("piano: q@A#4,A4 q@F4,A#4 h@F4+tiedToPrevious"));
});

test("a tie into the second ending goes on from before the first, and with that alone", () => {
  const signs = { "[0].repeatStart": true, "[1].alternateEndings": [1], "[1].repeatEnd": { count: 2 } };
  const played = (text: string) =>
    withFields(
      song(text),
      Object.fromEntries(Object.entries(signs).map(([path, sign]) => [`masterBars${path}`, sign])),
    );
  store.replaceDocument(played("w@1:5 | w@1:7 | w@1:5"));
  const edit = (barIndex: number, command: EditCommand) => {
    store.setSelection(inBar(barIndex));
    store.apply(command, barIndex * 1000);
    return store.getState().model;
  };
  expect(edit(2, toggleTie())).toEqual(played("w@1:5 | w@1:7 | w@1:5+tiedToPrevious"));
  expect(edit(1, setFret(8))).toEqual(played("w@1:5 | w@1:8 | w@1:5+tiedToPrevious"));
  expect(edit(0, setFret(4))).toEqual(played("w@1:4 | w@1:8 | w@1:4+tiedToPrevious"));
});

test.each([
  ["behind a rest it is struck", "w@1:5~ | ~h.@1:5 rq | rw", "w@1:5~ | ~h.@1:5 rq | h.@1:5 rq"],
  [
    "behind other strings it rings on",
    "w@1:5~ | ~h@1:5 h@2:0 | rw",
    "w@1:5~ | ~h@1:5 h@2:0 | h@1:5+tiedToPrevious h@2:0",
  ],
])("of a copied bar that begins with a tied note, %s", (_, before, after) => {
  const model = song(before);
  store.replaceDocument(model);
  store.setSelection(inBar(2));
  store.apply(pasteBeats(extractBeats(model, { anchor: inBar(1).anchor, focus: inBar(1, 1).focus })!));
  expect(store.getState().model).toEqual(song(after));
});
