/*
 * Prepares one long song in a score store and exports the rows to be measured, each with a
 * function to run and a goal. Two rows edit a single beat through the store, and two build the
 * context menu from the model that the store holds at that moment. The rows share the store and
 * the edit counter, so a later row works on the song as earlier edits left it.
 */
import { createTranslator, loadLanguage } from "@quavrelle/i18n";
import type { BeatModel, EditCommand, Selection, SongModel } from "@quavrelle/model";
import { createScoreStore } from "../editing/score-store.ts";
import { changeFocusedBeat } from "../editing/steps.ts";
import { createPlaybackStore } from "../state/index.ts";
import type { ActionContext } from "./actions.ts";
import { CONTEXT_MENU_TREE, contextMenuItems } from "./score-menu.tsx";

const many = <Item>(count: number, make: (index: number) => Item) =>
  Array.from({ length: count }, (_, index) => make(index));

/**
 * As the callback of `many`, it takes the beat's index for a fret, so each bar holds frets 0 to 7.
 */
const eighth = (fret: number): BeatModel => ({ duration: "eighth", notes: [{ string: 1, fret }] });
const longSong: SongModel = {
  title: "Long",
  tempoBpm: 120,
  masterBars: many(400, () => ({})),
  tracks: many(8, (track) => ({
    name: `Track ${track}`,
    midiProgram: 25,
    tuning: [40, 45, 50, 55, 59, 64],
    bars: many(400, () => ({ voices: [{ beats: many(8, eighth) }] })),
  })),
};

const store = createScoreStore(createPlaybackStore());
store.replaceDocument(longSong);
const focus = { trackIndex: 3, barIndex: 200, voiceIndex: 0, beatIndex: 4, string: 1 };
store.setSelection({ anchor: focus, focus });

let edits = 0;
/**
 * The fret moves on with each edit, from 19 back to 0, so that no edit writes the fret the one
 * before it wrote.
 */
const setNextFret: EditCommand = (state) =>
  changeFocusedBeat(state, "command.setFret", () => eighth(edits++ % 20));

const applyWith = (pushOverflow: boolean) => () =>
  store.apply(setNextFret, edits * 1000, { reflow: { pushOverflow, fillShortage: pushOverflow } });

/**
 * Runs from the first beat of the first bar to the last beat of the last, within the one track of
 * `focus`.
 */
const wholeTrack: Selection = {
  anchor: { ...focus, barIndex: 0, beatIndex: 0 },
  focus: { ...focus, barIndex: 399, beatIndex: 7 },
};

await loadLanguage("en");
const { t } = createTranslator("en");
const openContextMenuOn = (selection: Selection) => () => {
  const { model } = store.getState();
  const context: ActionContext = {
    model,
    selection,
    isPlaying: false,
    isLoopEnabled: false,
    scoreViewMode: "multi",
    systemBreakScope: { kind: "song" },
  };
  contextMenuItems(CONTEXT_MENU_TREE, context, t, () => {});
};

export const rows = [
  { name: "one-note edit, 8 tracks × 400 bars × 8 beats", run: applyWith(false), times: 200, goal: 5 },
  { name: "the same with reflow", run: applyWith(true), times: 200, goal: 5 },
  {
    name: "context menu: 50 actions tried out",
    run: openContextMenuOn({ anchor: focus, focus }),
    times: 50,
    goal: 50,
  },
  { name: "the same with a whole track selected", run: openContextMenuOn(wholeTrack), goal: 50 },
];
