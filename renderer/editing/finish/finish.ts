import {
  type CommandResult,
  clampSelection,
  type EditCommand,
  type EditState,
  isSameValue,
  onPlayedString,
  type Selection,
  type SongChange,
  type SongModel,
  selectionAfter,
} from "@quavrelle/model";
import { lastStep, type SongWithHistory, stateBeforeLengths, stateTakenBackTo } from "../history.ts";
import { alignPickups } from "../pickup-parts.ts";
import { fitPickups } from "../pickups.ts";
import { endWrittenSimiles, writeOutReached } from "../similes.ts";
import type { EditLabel } from "../steps.ts";
import { endTiesAtRests, keepTies } from "../ties.ts";
import { keepFermatas } from "./fermatas.ts";
import { dropFileFacts } from "./file-facts.ts";
import { keepLinks } from "./links.ts";
import { keepHairpins, keepLevels } from "./loudness.ts";
import { type EditedSong, type ReflowOptions, reflowAfterEdit } from "./reflow.ts";
import { keepBarsBehind } from "./signatures.ts";
import { keepTimers } from "./timers.ts";

/** An edit with all that follows from it, before anybody applies it. */
export interface FinishedEdit extends EditState, Pick<CommandResult, "coalesceKey" | "opposite"> {
  readonly label: EditLabel;
  /** What it moves, one after the other. */
  readonly changes: readonly SongChange[];
  /** Where it ends, even if the cursor has business elsewhere. */
  readonly end: Selection;
  /** For a cursor that stays with its beats: where they are now, or null when they are gone. */
  readonly kept: Selection | null;
}

/**
 * What a command makes of the song in the end: its own work, and whatever a song needs afterwards to say the same as
 * before in all that the command didn't mean. One that takes back the last edit leads to the very song from before that.
 * Null when the command does not apply.
 *
 * The score store applies this and nothing else, so whoever asks first sees all that will change.
 */
export function finishEdit(
  state: SongWithHistory,
  command: EditCommand,
  reflow: ReflowOptions,
): FinishedEdit | null {
  const before = state.model;
  const last = lastStep(state);
  const tried = stateBeforeLengths(state);
  const result = command({
    model: before,
    selection: state.selection,
    inputLength: state.inputLength,
    ...(last?.opposite && { opposite: last.opposite }),
    ...(tried && { tried }),
  });
  if (!result) return null;
  const takenBack = stateTakenBackTo(state, result);
  if (takenBack) return { ...toldBy(result), ...takenBack, kept: keptSelection(state, takenBack.changes) };
  if (tried && result.lengths) {
    const edit = finishEdit(tried, () => result, reflow)!;
    const changes = [...tried.changes, ...edit.changes];
    return { ...edit, changes, kept: keptSelection(state, changes) };
  }
  const written = keepWritten(state, result);
  const { deed, opposite } = written;
  const stays = keptSelection(state, written.change ? [written.change] : []);
  const { model, selection, change, kept } = reflowed(before, { ...written, kept: stays }, reflow);
  const moved = { ...written.change, beats: [...(written.change?.beats ?? []), ...(change?.beats ?? [])] };
  const keepers = [keepFermatas, keepLinks, keepHairpins, keepLevels, dropFileFacts];
  const song = [...keepers, keepBarsBehind(state, result), keepTimers].reduce(
    (written, keep) => keep(before, { change: moved, model: written }),
    model,
  );
  const cursor = onPlayedString(song, selection, kept);
  const placeAfter = (at: Selection) =>
    clampSelection(song, isSameValue(at, written.selection) ? cursor : at);
  return {
    ...toldBy(written),
    ...(opposite && { opposite: { ...opposite, at: placeAfter(opposite.at) } }),
    model: song,
    selection: cursor,
    kept,
    end: placeAfter(deed?.leaves ?? written.selection),
    changes: [written.change, change].filter((moved) => moved !== undefined),
  };
}

/** Where the selected beats are after the changes; null when they are gone. */
export function keptSelection(
  { selection }: Pick<EditState, "selection">,
  changes: readonly SongChange[],
): Selection | null {
  const kept = selectionAfter(changes, selection);
  return kept.focus.beatIndex < 0 ? null : kept;
}

/** What a command says of its edit. */
const toldBy = ({ label, coalesceKey, inputLength, lengths }: CommandResult) => ({
  // Every command has one: a test tries them all.
  label: label as EditLabel,
  ...(coalesceKey !== undefined && { coalesceKey }),
  ...(inputLength && { inputLength }),
  ...(lengths && { lengths }),
});

/** What was written into bars that repeat others, and into pickups. Where bars or tracks come and go, nothing is. */
function keepWritten(state: SongWithHistory, result: CommandResult): CommandResult {
  if (result.change?.bars || result.change?.tracks) return result;
  const model = fitPickups(state.model, endWrittenSimiles(state.model, result));
  return alignPickups(state, { ...result, model });
}

/** The edited song with true ties and full bars. Where beats are carried into repeated music, that is written out first. */
function reflowed(before: SongModel, result: CommandResult & EditedSong, options: ReflowOptions): EditedSong {
  const edited = { ...result, model: keepTies(before, result) };
  const moved = reflowAfterEdit(before, edited, options);
  const written = writeOutReached(before, edited.model, moved.model);
  return written === edited.model
    ? { ...moved, model: endTiesAtRests(edited.model, moved) }
    : reflowed(before, { ...result, model: written }, options);
}
