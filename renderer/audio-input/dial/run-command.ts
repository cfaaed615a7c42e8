/*
 * Carries out the choice of an open string on the dial. The string is resolved against the focused
 * track, the dial's layer and the user's layout, and the item found is then run on the score
 * store. After an item has run, the dial and the capture store are told of it; a choice that can't
 * be carried out leaves both as they were.
 */
import type { EditState } from "@quavrelle/model";
import {
  advanceCursor,
  deleteNote,
  enterRestInLength,
  moveBar,
  moveHorizontal,
  playInputDot,
  playInputDuration,
  type ScoreFields,
  scoreStore,
} from "../../editing/index.ts";
import { audioInputStore } from "../audio-input-store.ts";
import { captureStore } from "../input-stores.ts";
import { audioDialStore, isAudioDialAccepting } from "./dial.ts";
import { type AudioCommandAction, dialEntries } from "./layout.ts";

/** Does what the open string stands for, as if it had been played. Nothing happens where that can't be done. */
export function selectDialString(string: number, now = performance.now()): void {
  const { dial } = audioDialStore.getState();
  const score = scoreStore.getState();
  const track = score.model.tracks[score.selection.focus.trackIndex];
  // A dial that has already fired accepts nothing more, so a second string can't run another
  // command before it closes.
  if (!track || !isAudioDialAccepting(dial)) return;
  const { commandLayout } = audioInputStore.getState();
  // Strings count from 1 and entries from 0; a string that the track lacks gives undefined and
  // ends at the next check.
  const entry = dialEntries(track, dial.layer, commandLayout)[string - 1];
  if (!entry?.item || entry.shadowedBy) return;
  const { item } = entry;
  if (item.kind === "duration") scoreStore.apply(playInputDuration(item.duration));
  else if (item.action === "durationMenu") {
    // Returns without firing: the dial has to stay open, now with the note values and a new
    // deadline.
    audioDialStore.openDurations(now);
    return;
  } else if (isAudioCommandAvailable(item.action, score)) COMMANDS[item.action].run();
  else return;
  audioDialStore.fire(string, item, now);
  // The dial's clock runs in milliseconds, while this time is given in seconds: 2500 becomes 2.5.
  captureStore.commandExecuted({ item, at: now / 1000 });
}

/**
 * "durationMenu" is answered first because COMMANDS has no entry for it.
 */
export const isAudioCommandAvailable = (action: AudioCommandAction, score: Score): boolean =>
  action === "durationMenu" || (COMMANDS[action].isAvailable?.(score) ?? true);

type Score = Pick<ScoreFields, "model" | "selection" | "undoStack" | "redoStack">;

interface Command {
  /** Whether there is anything to do; always, if it isn't given. */
  readonly isAvailable?: (score: Score) => boolean;
  readonly run: () => void;
}

const previousBeat = ({ model, selection }: EditState) => moveHorizontal(model, selection, -1);
const barBeside =
  (delta: -1 | 1) =>
  ({ model, selection }: EditState) =>
    moveBar(model, selection, delta);

/**
 * Looks for the target again when it runs, so that the move starts from the selection of that
 * moment.
 */
const go = (find: typeof previousBeat): Command => ({
  isAvailable: (score) => find(score) !== null,
  run: () => {
    const selection = find(scoreStore.getState());
    if (selection) scoreStore.setSelection(selection);
  },
});

const COMMANDS: Readonly<Record<Exclude<AudioCommandAction, "durationMenu">, Command>> = {
  undo: { isAvailable: ({ undoStack }) => undoStack.length > 0, run: () => scoreStore.undo() },
  redo: { isAvailable: ({ redoStack }) => redoStack.length > 0, run: () => scoreStore.redo() },
  rest: {
    isAvailable: ({ selection: { focus } }) => !focus.isGrace,
    run: () =>
      scoreStore.group(() => {
        // The rest comes first, since the step onwards reads the store anew and has to start from
        // the changed score.
        scoreStore.apply(enterRestInLength());
        advanceFromCursor();
      }),
  },
  dot: { run: () => scoreStore.apply(playInputDot()) },
  prevBeat: go(previousBeat),
  nextBeat: { run: advanceFromCursor },
  prevBar: go(barBeside(-1)),
  nextBar: go(barBeside(1)),
  deleteNote: {
    // Builds the command and tries it on the score without applying it; null means that there is
    // nothing to delete.
    isAvailable: (score) => deleteNote()(score) !== null,
    run: () => scoreStore.apply(deleteNote()),
  },
};

/** Goes on as after a typed note: to the next beat, or to a new one at the end of the voice. */
export function advanceFromCursor(): void {
  const { model, selection } = scoreStore.getState();
  const next = advanceCursor(model, selection);
  if (next.kind === "select") scoreStore.setSelection(next.selection);
  else scoreStore.apply(next.command);
}
