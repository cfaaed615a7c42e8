import { type CommandResult, collapseTo, type EditCommand, type Selection } from "@quavrelle/model";
import { at, deepFreeze, song } from "@quavrelle/model/testing";

/** The cursor at a beat of the first bar. */
export const cursor = (beatIndex: number, string = 1): Selection =>
  collapseTo({ ...at(0, beatIndex), string });

/** The beats of the first bar from one to another. */
export const range = (from: number, to: number): Selection => ({ anchor: at(0, from), focus: at(0, to) });

/** What the command makes of the written song; null when it does not apply. */
export const edited = (written: string, selection: Selection, command: EditCommand): CommandResult | null =>
  command({ model: deepFreeze(song(written)), selection });
