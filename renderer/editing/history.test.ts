import { collapseTo, type EditCommand, type SongModel } from "@quavrelle/model";
import { at, deepFreeze, richSong, song } from "@quavrelle/model/testing";
import * as fc from "fast-check";
import { expect, test } from "vitest";
import { createPlaybackStore } from "../state/index.ts";
import { deleteBar, insertBar } from "./bar-list.ts";
import { changeDuration, deleteBeat, insertBeat, toggleDot } from "./beats.ts";
import { clearBeats } from "./clipboard.ts";
import { extractBeats } from "./clipboard-payload.ts";
import { keepTime } from "./keep-time.ts";
import { setFret } from "./notes.ts";
import { pasteBeats } from "./paste.ts";
import { createScoreStore } from "./score-store.ts";
import { toggleHammerPull } from "./techniques.ts";
import { cursor, retitle } from "./testing/edited.ts";
import { everyCommand, named } from "./testing/every-command.ts";

type Store = ReturnType<typeof createScoreStore>;

const reflow = { pushOverflow: true, fillShortage: true };
const second = collapseTo(at(0, 1, 1, 1));

/** Applies the command with reflow, a second after the one before. */
const edit =
  (...commands: readonly EditCommand[]) =>
  (store: Store) => {
    for (const command of commands) {
      const last = store.getState().undoStack.at(-1)?.at ?? 0;
      expect(store.apply(command, last + 1000, { reflow })).toBe(true);
    }
  };
const [undo, redo] = [(store: Store) => store.undo(), (store: Store) => store.redo()];
const longer = edit(keepTime(changeDuration("longer")));
const shorter = edit(keepTime(changeDuration("shorter")));
const moveTo = (beatIndex: number) => (store: Store) =>
  store.setSelection(collapseTo(at(0, beatIndex, 1, 1)));

test.each<[string, boolean, readonly ((store: Store) => void)[]]>([
  ["right away", true, [longer, shorter]],
  ["one of several", true, [longer, longer, shorter, longer, shorter, shorter]],
  ["behind others that were taken back", true, [longer, edit(insertBar(), deleteBar()), shorter]],
  ["behind an undo", true, [longer, edit(retitle("x")), undo, shorter]],
  ["that was made again", true, [longer, undo, redo, shorter]],
  ["after a look elsewhere", true, [longer, moveTo(0), moveTo(1), shorter]],
  ["made as a group", true, [(store) => store.group(() => longer(store)), shorter]],
  ["typed digit by digit", true, [typed(1, 12), edit(setFret(0))]],
  ["after another one", false, [longer, edit(retitle("x")), shorter]],
  ["at another beat", false, [longer, moveTo(0), shorter]],
  ["that belongs to a larger step", false, [(store) => store.group(() => both(store)), shorter]],
])("an edit is taken back %s: %s", (_, isTakenBack, steps) => {
  const store = opened(song("w | w\nbass: w / q q q q | w / w"));
  store.setSelection(second);
  const { model } = store.getState();
  for (const step of steps) step(store);
  expect(store.getState().model === model).toBe(isTakenBack);
  for (const _step of store.getState().undoStack) store.undo();
  expect(store.getState().model).toBe(model);
});

function both(store: Store) {
  edit(retitle("x"))(store);
  longer(store);
}

function typed(...frets: readonly number[]) {
  return (store: Store) => {
    for (const fret of frets) store.apply(setFret(fret), 0, { reflow });
    expect(store.getState().undoStack).toHaveLength(1);
  };
}

test("a rest for which the whole bar made way goes again", () => {
  const store = opened(song("w@1:5 | w@1:7 | rw"));
  const { model } = store.getState();
  for (const command of [insertBeat(), deleteBeat()]) edit(command)(store);
  expect(store.getState().model).toBe(model);
});

test("cut beats that are pasted back while the cursor moves on leave it there", () => {
  const store = opened(song("q@1:5 q h"));
  const { model } = store.getState();
  const paste = pasteBeats(extractBeats(model, cursor(0))!);
  edit(clearBeats(), (state) => ({ ...paste(state)!, selection: cursor(2) }))(store);
  expect(store.getState()).toMatchObject({ model, selection: cursor(2) });
});

test.each([
  [0, 1],
  [1, 0],
])("a hammer-on from beat %i of a held note goes at beat %i, where the cursor stays", (from, to) => {
  const store = opened(song("q@1:7~ ~q@1:7 h@1:9"));
  const { model } = store.getState();
  store.setSelection(cursor(from));
  edit(toggleHammerPull())(store);
  store.setSelection(cursor(to));
  edit(toggleHammerPull())(store);
  expect(store.getState()).toMatchObject({ model, selection: cursor(to) });
});

test("what is typed and taken back in quick succession leaves no step", () => {
  const store = opened(song("q@1:5 h."));
  const { model } = store.getState();
  for (const fret of [7, 5]) store.apply(setFret(fret), 0);
  expect(store.getState()).toMatchObject({ model, undoStack: [] });
  store.group(() => {
    for (const command of [toggleDot(), toggleDot(), retitle("x")]) store.apply(command, 0);
  });
  store.undo();
  expect(store.getState()).toMatchObject({ model, undoStack: [] });
});

/*
 * What an edit leads to is said by what the store holds, the song and its history, and by nothing beside it.
 */

const place = fc.record({ barIndex: fc.nat(3), beatIndex: fc.nat(3), length: fc.nat(2) });
/** Two commands of one kind at one place: often the second is the opposite of the first. */
const pair = fc.oneof(
  ...Object.entries(everyCommand).map(([name, commands]) => named(name, fc.tuple(commands, commands))),
);
const edits = fc.array(fc.record({ place: fc.option(place), pair }), { minLength: 1, maxLength: 6 });

test.each<[string, SongModel]>([
  ["melody", song("q@1:5 q@1:7 q@1:7 rq | h@1:5+hammerPullToNext h@1:7~ | ~w@1:7 | +simileMark=simple rw")],
  ["rich song", richSong],
])(
  "edits of a copy lead to the same song: a %s",
  (_, before) => {
    fc.assert(
      fc.property(edits, (rounds) => {
        const store = opened(before);
        const copy = opened(before);
        for (const [round, { place, pair }] of rounds.entries()) {
          for (const [step, command] of pair.entries()) {
            // In one go, so that one record at several places stays one.
            copy.setState(structuredClone(copy.getState()), true);
            for (const each of [store, copy]) {
              if (place && step === 0) {
                const { barIndex, beatIndex, length } = place;
                each.setSelection({
                  anchor: at(barIndex, beatIndex),
                  focus: at(barIndex, beatIndex + length),
                });
              }
              each.apply(command, 1000 * (2 * round + step));
            }
            expect(copy.getState().model).toEqual(store.getState().model);
          }
        }
      }),
      { numRuns: 100 },
    );
  },
  60_000,
);

function opened(before: SongModel): Store {
  const store = createScoreStore(createPlaybackStore());
  store.replaceDocument(deepFreeze(before));
  store.setSelection(cursor(0));
  return store;
}
