import {
  type BarModel,
  type CommandResult,
  type EditState,
  type MasterBarModel,
  updateBar,
  updateMasterBar,
} from "@quavrelle/model";
import { type EditLabel, editResult } from "./result.ts";

/** The bar under the cursor with its index, as all tracks share it; null when the song has none there. */
export function masterBarAtFocus(
  state: EditState,
): { readonly barIndex: number; readonly masterBar: MasterBarModel } | null {
  const { barIndex } = state.selection.focus;
  const masterBar = state.model.masterBars[barIndex];
  return masterBar ? { barIndex, masterBar } : null;
}

/** The song with that one master bar replaced; null when it is the same record as before. */
export const masterBarResult = (
  state: EditState,
  barIndex: number,
  masterBar: MasterBarModel,
  label: EditLabel,
): CommandResult | null =>
  editResult(
    state,
    updateMasterBar(state.model, barIndex, () => masterBar),
    label,
  );

/** Changes the focused track's own bar under the cursor. Null when that changes nothing. */
export const changeFocusedBar = (
  state: EditState,
  label: EditLabel,
  change: (bar: BarModel) => BarModel,
): CommandResult | null => editResult(state, updateBar(state.model, state.selection.focus, change), label);
