import {
  type CursorPosition,
  collapseTo,
  type EditCommand,
  type Selection,
  type SongModel,
} from "@quavrelle/model";
import { at, deepFreeze, song, withFields } from "@quavrelle/model/testing";
import { describe, expect, onTestFinished, test } from "vitest";
import { createPlaybackStore, playbackStore } from "../state/index.ts";
import { changeDuration } from "./beats.ts";
import { clearBeats } from "./clipboard.ts";
import { extractBeats } from "./clipboard-payload.ts";
import {
  advanceAtSongEnd,
  advanceCursor,
  advanceCursorAppend,
  moveBar,
  moveHorizontal,
  moveString,
  moveToBarBoundary,
  moveToSongEdge,
  moveToTrack,
  selectTrack,
  switchVoice,
} from "./cursor.ts";
import { enterFret } from "./input-length.ts";
import { keepTime } from "./keep-time.ts";
import { deleteNote, deleteNoteAt, setFret } from "./notes.ts";
import { pasteBeats } from "./paste.ts";
import { createScoreStore, scoreStore } from "./score-store.ts";

test("a beat's grace notes are stops of their own, on the way there and from the beat back", () => {
  const graceNotes = [{ string: 1, fret: 3 }];
  const model = withFields(song("h h | w"), {
    "tracks[0].bars[0].voices[0].beats[1].grace": {
      type: "beforeBeat",
      duration: "thirtySecond",
      notes: graceNotes,
      run: [{ notes: graceNotes }, { notes: graceNotes }],
    },
  });
  const stops = [
    at(0, 0),
    { ...at(0, 1), isGrace: true },
    { ...at(0, 1), isGrace: true, graceIndex: 1 },
    { ...at(0, 1), isGrace: true, graceIndex: 2 },
    at(0, 1),
    at(1, 0),
  ];
  const walk = (from: CursorPosition, direction: 1 | -1): readonly CursorPosition[] => {
    const next = moveHorizontal(model, collapseTo(from), direction)?.focus;
    return next ? [from, ...walk(next, direction)] : [from];
  };
  expect(walk(at(0, 0), 1)).toEqual(stops);
  expect(walk(at(1, 0), -1)).toEqual(stops.toReversed());
});

test("a bar without beats is a stop, as in imported songs", () => {
  const model = withFields(song("h h | w | w"), { "tracks[0].bars[1].voices[0].beats": [] });
  const step = (from: CursorPosition, direction: 1 | -1) =>
    moveHorizontal(model, collapseTo(from), direction)?.focus;
  expect([step(at(0, 0), 1), step(at(0, 1), 1), step(at(1), 1)]).toEqual([at(0, 1), at(1), at(2)]);
  expect([step(at(2), -1), step(at(1), -1)]).toEqual([at(1), at(0, 1)]);
});

type Move = (song: SongModel, selection: Selection) => Selection | null;

const places = song("q q q q / h h | q q h | w\npiano: w | w | h h\nbass: w | rq rq rh | rh rh");
const inBass = at(0, 1, 0, 1);
const withinRest = { ...at(1, 0, 0, 1), offset: 960 };

test.each<[string, Move, CursorPosition, CursorPosition | null]>([
  ["back to the start of the bar", (s, at) => moveToBarBoundary(s, at, -1), at(1, 2), at(1)],
  ["then to that of the bar before", (s, at) => moveToBarBoundary(s, at, -1), at(1), at(0)],
  ["no further", (s, at) => moveToBarBoundary(s, at, -1), at(0), null],
  ["on to the next bar", (s, at) => moveToBarBoundary(s, at, 1), at(1, 2), at(2)],
  ["to the end of the song", (s, at) => moveToSongEdge(s, at, "end"), at(0, 1, 1), at(2, 1, 1)],
  ["of a silent bar to its beginning", (s, at) => moveToSongEdge(s, at, "end"), at(0, 0, 2), at(2, 0, 2)],
  ["so back from the next bar", (s, at) => moveHorizontal(s, at, -1), at(2, 0, 2), at(1, 0, 2)],
  ["but rest by rest within it", (s, at) => moveHorizontal(s, at, -1), at(1, 2, 2), at(1, 1, 2)],
  ["but not from there", (s, at) => moveToSongEdge(s, at, "end"), at(2, 1, 1), null],
  ["to the start of the song", (s, at) => moveToSongEdge(s, at, "start"), at(2), at(0)],
  ["a bar on", (s, at) => moveBar(s, at, 1), at(0, 3), at(1)],
  ["not past the last bar", (s, at) => moveBar(s, at, 1), at(2), null],
  ["down a string", (s, at) => moveString(s, at, 1), at(0), { ...at(0), string: 2 }],
  ["not above the first string", (s, at) => moveString(s, at, -1), at(0), null],
  ["nor below the last", (s, at) => moveString(s, at, 1), { ...at(0), string: 6 }, null],
  ["a piano has no strings", (s, at) => moveString(s, at, 1), at(0, 0, 1), null],
  ["to what sounds in the other voice", switchVoice, at(0, 2), inBass],
  ["and back", switchVoice, inBass, at(0, 2)],
  ["also where the bar has no second one", switchVoice, at(1, 1), withinRest],
  ["and back from there", switchVoice, withinRest, at(1, 1)],
  ["from within a rest to its start", (s, at) => moveHorizontal(s, at, -1), withinRest, at(1, 0, 0, 1)],
  ["to what sounds in another track", (s, at) => moveToTrack(s, at, 1), at(2), at(2, 0, 1)],
  ["from the second half of a bar", (s, at) => moveToTrack(s, at, 0), at(2, 1, 1), at(2)],
  ["not to the same", (s, at) => moveToTrack(s, at, 0), at(0), null],
  ["a second voice stays, on to the next beat", (s, at) => moveHorizontal(s, at, 1), inBass, at(1, 0, 0, 1)],
  ["back from a bar without it", (s, at) => moveHorizontal(s, at, -1), at(1, 0, 0, 1), inBass],
  ["a bar on", (s, at) => moveBar(s, at, 1), inBass, at(1, 0, 0, 1)],
  ["to the next bar's start", (s, at) => moveToBarBoundary(s, at, 1), inBass, at(1, 0, 0, 1)],
  ["to the end of the song", (s, at) => moveToSongEdge(s, at, "end"), inBass, at(2, 0, 0, 1)],
  ["and to that of the bar", (s, at) => moveToBarBoundary(s, at, -1), withinRest, at(1, 0, 0, 1)],
])("%s", (_, move, from, to) => {
  expect(move(places, collapseTo(from))).toEqual(to && collapseTo(to));
});

test.each<[string, Move, CursorPosition]>([
  ["another track", (s, at) => moveToTrack(s, at, 1), at(0, 0, 1)],
  ["the other voice", switchVoice, at(0, 0, 0, 1)],
])("from selected beats to where the first of them sounds in %s", (_, move, to) => {
  expect(move(places, { anchor: at(0), focus: at(1, 2) })).toEqual(collapseTo(to));
  expect(move(places, { anchor: at(1, 2), focus: at(0) })).toEqual(collapseTo(to));
});

test("pasted beats are left for another track from where they begin, unless one was written on since", () => {
  const riff = song("w | h h | q h. | w\nbass: rw | rw | rw | rw\nguitar: w | h h | q h. | w");
  const paste = pasteBeats(extractBeats(riff, { anchor: at(1), focus: at(2, 1) })!);
  const placeBehind = (...commands: readonly EditCommand[]) => {
    scoreStore.replaceDocument(riff);
    scoreStore.setSelection(collapseTo(at(1, 0, 1)));
    for (const command of commands) scoreStore.apply(command);
    selectTrack(2);
    return scoreStore.getState().selection.focus;
  };
  expect(placeBehind(paste)).toEqual(at(1, 0, 2));
  expect(placeBehind(paste, paste)).toEqual(at(1, 0, 2));
  expect(placeBehind(paste, setFret(7))).toEqual(at(2, 1, 2));
});

test("what is played over and over stays selected in another track", () => {
  scoreStore.replaceDocument(song("w | q q q q | w\nbass: w | h q q | w"));
  playbackStore.toggleLoop();
  onTestFinished(playbackStore.toggleLoop);
  scoreStore.setSelection({ anchor: at(1, 2), focus: at(1, 1) });
  selectTrack(1);
  expect(scoreStore.getState().selection).toEqual({ anchor: at(1, 0, 1), focus: at(1, 1, 1) });
});

test("extending keeps the anchor, also where the cursor cannot go on", () => {
  const selection = { anchor: at(0, 1), focus: at(2) };
  expect(moveToSongEdge(places, selection, "end", true)).toEqual(selection);
  expect(moveHorizontal(places, selection, -1, true)).toEqual({ anchor: at(0, 1), focus: at(1, 2) });
});

describe("going on behind the last beat", () => {
  test.each([
    ["a short bar gets another beat", "q q", at(0, 1), "q q re", at(0, 2), "command.insertBeat"],
    [
      "so does a bar in free time",
      "+isFreeTime w",
      at(0),
      "+isFreeTime w re",
      at(0, 1),
      "command.insertBeat",
    ],
    ["a full last bar gets a next one", "3/4 h.", at(0), "3/4 h. | rh rq", at(1), "command.appendBar"],
    ["in its voice", "w / h h", inBass, "w / h h | rw", at(1, 0, 0, 1), "command.appendBar"],
  ])("%s", (_, before, position, after, cursor, label) => {
    const model = deepFreeze(song(before));
    const selection = collapseTo(position);
    expect(advanceAtSongEnd("eighth")({ model, selection })).toMatchObject({
      model: song(after),
      selection: collapseTo(cursor),
      label,
    });
  });

  test("keys ask for it where the voice has no further place", () =>
    expect(advanceCursor(places, collapseTo(at(2))).kind).toBe("append"));

  test("a pickup ends with its last note", () => {
    const state = { model: song("+isAnacrusis 3/4 q"), selection: collapseTo(at(0)) };
    const result = advanceCursorAppend()(state)!;
    expect([result.model, result.selection.focus]).toEqual([song("+isAnacrusis 3/4 q | rh rq"), at(1)]);
  });

  test("where there is a next beat, it is selected", () =>
    expect(advanceCursor(places, collapseTo(at(0, 3)))).toEqual({
      kind: "select",
      selection: collapseTo(at(1)),
    }));
});

/** What keys do: "→" and "←", "⌫" for Delete, "✂" for Ctrl+X, "-", and frets; "✕" is a click that takes a note away. */
function typed(before: string, keys: string) {
  const store = createScoreStore(createPlaybackStore());
  store.replaceDocument(song(before));
  for (const key of keys.split(" ")) {
    const { model, selection } = store.getState();
    if (key === "→" || key === "←") {
      const moved = moveHorizontal(model, selection, key === "→" ? 1 : -1);
      if (moved) store.setSelection(moved);
      else store.apply(advanceCursorAppend());
    } else if (key === "⌫") store.apply(deleteNote());
    else if (key === "✂") store.apply(clearBeats());
    else if (key === "✕") store.apply(deleteNoteAt(selection.focus, 0));
    else if (key === "-") store.apply(keepTime(changeDuration("shorter")));
    else store.apply(enterFret(Number(key), typedLength), 0);
  }
  return store.getState();
}

const typedLength = { duration: "eighth", dots: 0 } as const;

test.each([
  ["completes the bar", "h q e | rw", "→ → → 3 → 4", "h q e e@1:3 | e@1:4 re rq rh"],
  ["and adds no rest if it only passes", "h q | w", "→ → → ← ← →", "h q | w"],
  ["also in the last bar", "h q", "→ → → 3", "h q | e@1:3 re rq rh"],
  ["ends a broken triplet", "h q 3(e e) | w", "→ → → → 3", "h q 3(e e e@1:3) | w"],
  ["fills the rest of a longer gap", "h | w", "→ 3", "h e@1:3 re rq | w"],
  [
    "goes on in a pickup, up to a quarter",
    "+isAnacrusis rw | rw",
    "1 → 2 → 3",
    "+isAnacrusis e@1:1 e@1:2 | e@1:3 re rq rh",
  ],
  ["which can be shorter", "+isAnacrusis rw | w", "1 → →", "+isAnacrusis e@1:1 | w"],
  [
    "up to an eighth in 6/8",
    "+isAnacrusis 6/8 rw | rh.",
    "1 → 2",
    "+isAnacrusis 6/8 e@1:1 | e@1:2 re re rq re",
  ],
  [
    "takes the place of a deleted one",
    "+isAnacrusis q@1:1 q@1:2 | w",
    "→ ⌫ 3",
    "+isAnacrusis q@1:1 e@1:3 | w",
  ],
])("a note behind the last one %s", (_, before, keys, after) => {
  expect(typed(before, keys).model).toEqual(song(after));
});

test.each([
  ["its last note deleted", "e@1:1 e@1:2", "→ ⌫", "e@1:1", 1],
  ["its last note cut", "e@1:1 e@1:2", "→ ✂", "e@1:1", 1],
  ["its last note taken away by a click", "e@1:1 e@1:2", "→ ✕", "e@1:1", 1],
  ["its last note shortened", "q@1:1 / q", "-", "e@1:1 / q", 0],
  ["but an old rest stays", "q@1:1 re", "-", "e@1:1 re re", 0],
])("a pickup gets shorter with %s", (_, before, keys, after, beatIndex) => {
  const { model, selection } = typed(`+isAnacrusis ${before} | w`, keys);
  expect(model).toEqual(song(`+isAnacrusis ${after} | w`));
  expect(selection.focus).toEqual(at(0, beatIndex));
});

test("looking into a second voice leaves none, and its first note begins it", () => {
  const store = createScoreStore(createPlaybackStore());
  const written = deepFreeze(song("w / h h | w | w"));
  store.replaceDocument(written);
  store.setSelection(collapseTo(inBass));
  const goOn = () => {
    const { model, selection } = store.getState();
    store.setSelection(moveHorizontal(model, selection, 1)!);
  };
  goOn();
  goOn();
  expect(store.getState().selection.focus).toEqual(at(2, 0, 0, 1));
  expect(store.apply(advanceCursorAppend())).toBe(false);
  expect(store.getState().model).toBe(written);
  store.apply(enterFret(3, { duration: "half", dots: 0 }));
  expect(store.getState().model).toEqual(song("w / h h | w | w / h@1:3 rh"));
});

test.each<[string, string, Move, CursorPosition, string]>([
  ["a voice that the bar lacks", "q q q q", switchVoice, at(0, 2), "q q q q / rh q@1:3 rq"],
  [
    "a pickup, which is as long as the other voice",
    "+isAnacrusis q q q",
    switchVoice,
    at(0),
    "+isAnacrusis q q q / q@1:3 rq rq",
  ],
  ["a longer rest", "q q q q / q rh.", switchVoice, at(0, 2), "q q q q / q rq q@1:3 rq"],
  [
    "another track",
    "drums: h q q\nbass: rw",
    (s, at) => moveToTrack(s, at, 1),
    at(0, 1),
    "drums: h q q\nbass: rh q@1:3 rq",
  ],
  [
    "a triplet's end, which no rest can tell",
    "3(q q q) h",
    switchVoice,
    at(0, 1),
    "3(q q q) h / q@1:3 rq rh",
  ],
  ["one further on", "q 3(e e e) h", switchVoice, at(0, 2), "q 3(e e e) h / rq q@1:3 rh"],
])(
  "what is entered begins at the moment from which the cursor came: in %s",
  (_, before, move, from, after) => {
    const store = createScoreStore(createPlaybackStore());
    const written = song(before);
    store.replaceDocument(written);
    store.setSelection(move(written, collapseTo(from))!);
    for (const fret of [1, 3]) store.apply(enterFret(fret, { duration: "quarter", dots: 0 }), 0);
    expect(store.getState().model).toEqual(song(after));
    store.undo();
    expect(store.getState().model).toBe(written);
  },
);

test("a selection in a second voice passes over bars without it", () => {
  const model = song("w / h h | w | w / h h | w /");
  const anchor = at(0, 1, 0, 1);
  const grown = moveToBarBoundary(model, collapseTo(anchor), 1, true)!;
  expect(grown).toEqual({ anchor, focus: at(2, 1, 0, 1) });
  expect(moveToSongEdge(model, collapseTo(anchor), "end", true)).toEqual(grown);
  expect(moveBar(model, grown, -1, true)?.focus).toEqual(at(0, 0, 0, 1));
  expect(moveToBarBoundary(model, grown, 1, true)).toBeNull();
});

test("a selection grows bar by bar, each time to the bar's last beat, and shrinks again", () => {
  const three = song("q q q q | q q h | w");
  const grow = (selection: Selection, direction: 1 | -1) =>
    moveToBarBoundary(three, selection, direction, true)!;
  const first = grow({ anchor: at(0, 1), focus: at(0, 1) }, 1);
  expect(first.focus).toEqual(at(0, 3));
  expect(grow(first, 1).focus).toEqual(at(1, 2));
  expect(grow({ anchor: at(2), focus: at(0) }, 1).focus).toEqual(at(1));
});
