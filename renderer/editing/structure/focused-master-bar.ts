import type { CommandResult, EditCommand, EditState, MasterBarModel } from "@quavrelle/model";
import { type EditLabel, masterBarAtFocus, masterBarResult, withField } from "../steps/index.ts";

/** Changes the bar under the cursor as all tracks share it. Null when that changes nothing. */
export function changeFocusedMasterBar(
  state: EditState,
  label: EditLabel,
  change: (masterBar: MasterBarModel) => MasterBarModel,
): CommandResult | null {
  const focused = masterBarAtFocus(state);
  return focused && masterBarResult(state, focused.barIndex, change(focused.masterBar), label);
}

/** The command that sets one field of the bar under the cursor, or removes it when the value is null. */
export const setMasterBarField =
  <Field extends keyof MasterBarModel>(
    field: Field,
    value: MasterBarModel[Field] | null,
    label: EditLabel,
  ): EditCommand =>
  (state) =>
    changeFocusedMasterBar(state, label, (masterBar) => withField(masterBar, field, value));
