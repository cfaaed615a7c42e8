import type { EditCommand } from "@quavrelle/model";
import { at, song } from "@quavrelle/model/testing";
import { expect, test } from "vitest";
import { createPlaybackStore } from "../state/index.ts";
import { deleteBar, insertBar } from "./bar-list.ts";
import { insertBeat, setDynamics } from "./beats.ts";
import { clearBeats } from "./clipboard.ts";
import { deleteNote, deleteNoteAt, setFret } from "./notes.ts";
import { createScoreStore } from "./score-store.ts";
import { setSimileMark } from "./similes.ts";
import { togglePalmMute } from "./techniques.ts";
import { setTuning } from "./tracks.ts";

const one = "+simileMark=simple rw";
const two = "+simileMark=firstOfDouble rw | +simileMark=secondOfDouble rw";

/** A command for the second voice of a bar. */
const below =
  (command: EditCommand): EditCommand =>
  (state) => {
    const focus = { ...state.selection.focus, voiceIndex: 1 };
    return command({ ...state, selection: { anchor: focus, focus } });
  };

test.each<[string, string, number, EditCommand, string]>([
  ["a new bar before it", `w@1:1 | ${one} | ${one}`, 0, insertBar(), `w@1:1 | rw | w@1:1 | ${one}`],
  ["a new bar further away", `w | w@1:1 | ${one}`, 0, insertBar(), `w | rw | w@1:1 | ${one}`],
  [
    "a new bar within what it repeats",
    `w@1:1 | w@1:2 | ${two}`,
    0,
    insertBar(),
    "w@1:1 | rw | w@1:2 | w@1:1 | w@1:2",
  ],
  [
    "with the words over its sign",
    `h+text=Verse h | +simileMark=simple rq rq+text=Chorus rh | ${one}`,
    0,
    insertBar(),
    `h+text=Verse h | rw | q~ ~q+text=Chorus h | ${one}`,
  ],
  ["the repeated bar goes", `w@1:1 | ${one}`, 0, deleteBar(), "w@1:1"],
  ["half of the sign goes", `w@1:1 | w@1:2 | ${two}`, 3, deleteBar(), "w@1:1 | w@1:2 | w@1:1"],
  ["other notes in the repeated bar", `w@1:1 | ${one}`, 0, setFret(7), `w@1:7 | ${one}`],
  ["notes of its own", `w | ${one}`, 1, setFret(7), "w | w@1:7"],
  [
    "notes of its own in another voice",
    `w@1:1 | ${one}`,
    1,
    below(setFret(7)),
    "w@1:1 | w@1:1 / q@1:7 rh rq",
  ],
  ["notes above a repeated bass", `rw / w@6:1 | ${one}`, 1, setFret(7), "rw / w@6:1 | w@1:7 / w@6:1"],
  [
    "notes above, where two voices are repeated",
    `w@1:1 / w@6:1 | ${one}`,
    1,
    setFret(7),
    "w@1:1 / w@6:1 | w@1:7 / w@6:1",
  ],
  [
    "notes below, where two voices are repeated",
    `w@1:1 / w@6:1 | ${one}`,
    1,
    below(setFret(7)),
    "w@1:1 / w@6:1 | w@1:1 / q@1:7 rh rq",
  ],
  [
    "notes in one half",
    `w@1:1 | w@1:2 | ${two} | ${one}`,
    3,
    setFret(7),
    "w@1:1 | w@1:2 | w@1:1 | w@1:7 | w@1:2",
  ],
  [
    "a technique of notes that nobody sees",
    "w | +simileMark=simple w",
    1,
    togglePalmMute(),
    "w | +simileMark=simple w+isPalmMute",
  ],
  ["the mark taken away", `w@1:1 | ${one} | ${one}`, 1, setSimileMark(null), "w@1:1 | rw | w@1:1"],
  ["the mark deleted", `w@1:1 | ${one} | ${one}`, 1, deleteNote(), "w@1:1 | rw | w@1:1"],
  ["the mark deleted from over notes", "w@1:1 | +simileMark=simple w@1:2", 1, deleteNote(), "w@1:1 | w@1:2"],
  [
    "a note deleted that half a sign leaves in view",
    "w@1:1 | +simileMark=firstOfDouble w@1:2",
    1,
    deleteNote(),
    "w@1:1 | +simileMark=firstOfDouble rw",
  ],
  [
    "a note deleted that nobody sees",
    "w@1:1 | +simileMark=simple w@1:2,2:3",
    1,
    deleteNoteAt(at(1), 0),
    "w@1:1 | w@2:3",
  ],
  ["the mark cut", `w@1:1 | ${one} | ${one}`, 1, clearBeats(), "w@1:1 | rw | w@1:1"],
  ["other dynamics", `w | ${one}`, 1, setDynamics("p"), `w | ${one}+chosenDynamics=p`],
  [
    "beats pushed into it",
    `h@1:1 h@1:2 | ${one} | ${one} | rw`,
    0,
    insertBeat("half"),
    "rh h@1:1 | h@1:2 h@1:1 | h@1:2 h@1:1 | h@1:2 rh",
  ],
])("a repeated bar plays the same after an edit: %s", (_, before, barIndex, command, after) => {
  const store = createScoreStore(createPlaybackStore());
  store.replaceDocument(song(before));
  store.setSelection({ anchor: at(barIndex), focus: at(barIndex) });
  expect(store.apply(command, 0, { reflow: { pushOverflow: true, fillShortage: false } })).toBe(true);
  expect(store.getState().model).toEqual(song(after));
});

test("a bar goes on to repeat others when a new tuning moves the notes under its sign", () => {
  const store = createScoreStore(createPlaybackStore());
  store.replaceDocument(song("w@6:1 | +simileMark=simple w@6:2"));
  store.apply(setTuning(0, [45, 50, 55, 59, 64], "clamp"));
  expect(store.getState().model.tracks[0]?.bars).toEqual(
    song("w@5:1 | +simileMark=simple w@5:2").tracks[0]?.bars,
  );
});
