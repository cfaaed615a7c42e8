import { isActionAllowed, type MenuActionId } from "@quavrelle/bridge";
import { type EditCommand, getBeat } from "@quavrelle/model";
import { setDuration, whammyEditorTarget } from "../beats/index.ts";
import { extractBeats } from "../clipboard/index.ts";
import { bendEditorTarget } from "../notes/index.ts";
import { toggleSystemBreak } from "../structure/index.ts";
import type { ActionContext } from "./action-context.ts";
import { MENU_COMMANDS } from "./commands.ts";
import { NOTE_VALUE_ACTIONS } from "./note-values.ts";

type Rule = (context: ActionContext) => boolean;

const canCopy: Rule = ({ model, selection }) => extractBeats(model, selection) !== null;
const hasBeat: Rule = ({ model, selection }) => getBeat(model, selection.focus) !== undefined;

/** What the song must have for the actions that don't edit by a command of their own. */
const RULES: Partial<Readonly<Record<MenuActionId, Rule>>> = {
  "edit.cut": canCopy,
  "edit.copy": canCopy,
  "note.bend": ({ model, selection }) => bendEditorTarget(model, selection) !== null,
  "note.whammy": ({ model, selection }) => whammyEditorTarget(model, selection) !== null,
  "bar.systemBreak": (context) => toggleSystemBreak(context.systemBreakScope)(context) !== null,
  "beat.text": hasBeat,
  "beat.chord": hasBeat,
  "beat.lyrics": hasBeat,
  "view.scoreSingle": ({ scoreViewMode }) => scoreViewMode === "multi",
  "view.scoreMulti": ({ scoreViewMode }) => scoreViewMode === "single",
  "track.showAll": ({ scoreViewMode, isPlaying, model }) =>
    scoreViewMode === "single" ||
    (!isPlaying && model.tracks.some((track) => track.isVisibleOnMultiTrack === false)),
};

/** Whether the action would do something now. Edits are tried out for it; that changes nothing anywhere. */
export function isActionAvailable(id: MenuActionId, context: ActionContext): boolean {
  if (!isActionAllowed(id, context)) return false;
  const trial = trialCommand(id);
  if (!trial) return RULES[id]?.(context) ?? true;
  if (id === "track.hideFromMulti" && context.scoreViewMode !== "multi") return false;
  return trial({ model: context.model, selection: context.selection }) !== null;
}

/** The action's edit, without the length that choosing a note value sets for the next note. */
function trialCommand(id: MenuActionId): EditCommand | undefined {
  const noteValue = NOTE_VALUE_ACTIONS.find((action) => action.id === id);
  return noteValue ? setDuration(noteValue.value) : MENU_COMMANDS[id]?.();
}
