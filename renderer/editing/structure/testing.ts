import {
  type CursorPosition,
  collapseTo,
  type EditCommand,
  type EditState,
  type SongModel,
} from "@quavrelle/model";
import { deepFreeze } from "@quavrelle/model/testing";

/** The song and selection after the commands, one after the other; null when the last does not apply. */
export function edited(
  model: SongModel,
  focus: CursorPosition,
  ...commands: readonly EditCommand[]
): EditState | null {
  let state: EditState = { model: deepFreeze(model), selection: collapseTo(focus) };
  let result: EditState | null = null;
  for (const command of commands) {
    result = command(state);
    state = result ?? state;
  }
  return result;
}
