import type { Selection } from "../places/selection.ts";
import type { SongModel } from "../records/song.ts";

/** What an edit starts from. */
export interface EditState {
  readonly model: SongModel;
  readonly selection: Selection;
}

/** What an edit leads to. */
export interface CommandResult extends EditState {
  /** The message that names the edit in the history. */
  readonly label: `command.${string}`;
  /** Edits of the same key that follow each other closely make one step of the history. */
  readonly coalesceKey?: string;
}

/**
 * An edit of the song. Gives null when it does not apply, never a result that changes nothing, and
 * shares every record it leaves alone with the song it was given.
 */
export type EditCommand = (state: EditState) => CommandResult | null;
