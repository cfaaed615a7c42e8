import type { CommandResult, EditCommand, EditState, SongChange } from "@quavrelle/model";
import { endWrittenSimiles } from "./bars.ts";
import { type ReflowOptions, reflowAfterEdit } from "./reflow.ts";
import { endTiesAtRests, keepTies } from "./ties.ts";

/** An edit with all that follows from it, before anybody applies it. */
export interface FinishedEdit extends EditState, Pick<CommandResult, "label" | "coalesceKey"> {
  /** What it moves, one after the other. */
  readonly changes: readonly SongChange[];
}

/**
 * What a command makes of the song in the end: its own work, and whatever a song needs afterwards to say the same as
 * before in all that the command didn't mean. Null when the command does not apply.
 *
 * The score store applies this and nothing else, so whoever asks first sees all that will change.
 */
export function finishEdit(
  state: EditState,
  command: EditCommand,
  reflow: ReflowOptions,
): FinishedEdit | null {
  const result = command({ model: state.model, selection: state.selection });
  if (!result) return null;
  const edited = { ...result, model: keepTies(state.model, result) };
  const reflowed = reflowAfterEdit(state.model, edited, reflow);
  const tied = endTiesAtRests(edited.model, reflowed);
  return {
    model: endWrittenSimiles(state.model, { ...result, model: tied }),
    selection: reflowed.selection,
    label: result.label,
    ...(result.coalesceKey !== undefined && { coalesceKey: result.coalesceKey }),
    changes: [result.change, reflowed.change].filter((moved) => moved !== undefined),
  };
}
