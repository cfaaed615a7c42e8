import type { EditCommand } from "@quavrelle/model";

/**
 * Hands an edit to the score store and tells whether the song changed. A drag gives the time at which it began with
 * each of its edits, which then make one step of undo.
 */
export type Apply = (command: EditCommand, since?: number) => boolean;
