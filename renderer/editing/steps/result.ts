import type { CommandResult, EditState, SongModel } from "@quavrelle/model";

export type EditLabel = CommandResult["label"];

/** What an edit that keeps the selection leads to; null when it left the song as it was. */
export function editResult(
  state: EditState,
  changed: SongModel,
  label: EditLabel,
  coalesceKey?: string,
): CommandResult | null {
  if (changed === state.model) return null;
  const result = { model: changed, selection: state.selection, label };
  return coalesceKey === undefined ? result : { ...result, coalesceKey };
}
