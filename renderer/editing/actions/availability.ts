import type { MenuActionId } from "@quavrelle/bridge";
import { type EditCommand, getBeat } from "@quavrelle/model";
import { setDuration, whammyEditorTarget } from "../beats/index.ts";
import { extractBeats } from "../clipboard/index.ts";
import { NOTE_VALUE_ACTIONS } from "../keys/index.ts";
import { bendEditorTarget } from "../notes/index.ts";
import { toggleSystemBreak } from "../structure/index.ts";
import type { ActionContext } from "./action-context.ts";
import { actionCatalog } from "./catalog.ts";

type Rule = (context: ActionContext) => boolean;

const isStopped: Rule = ({ isPlaying }) => !isPlaying;
const canCopy: Rule = ({ model, selection }) => extractBeats(model, selection) !== null;
const hasBeat: Rule = ({ model, selection }) => getBeat(model, selection.focus) !== undefined;
const whenStopped =
  (rule: Rule): Rule =>
  (context) =>
    isStopped(context) && rule(context);

/** When the actions are available that don't edit by a command of their own; without a rule, always. */
const RULES: Partial<Readonly<Record<MenuActionId, Rule>>> = {
  "edit.cut": whenStopped(canCopy),
  "edit.copy": canCopy,
  "edit.paste": isStopped,
  "note.bend": whenStopped(({ model, selection }) => bendEditorTarget(model, selection) !== null),
  "note.whammy": whenStopped(({ model, selection }) => whammyEditorTarget(model, selection) !== null),
  "note.tuplet": isStopped,
  "bar.section": isStopped,
  "bar.timeKey": isStopped,
  "bar.systemBreak": whenStopped((context) => toggleSystemBreak(context.systemBreakScope)(context) !== null),
  "beat.text": whenStopped(hasBeat),
  "beat.chord": whenStopped(hasBeat),
  "beat.lyrics": whenStopped(hasBeat),
  "view.scoreSingle": ({ scoreViewMode }) => scoreViewMode === "multi",
  "view.scoreMulti": ({ scoreViewMode }) => scoreViewMode === "single",
  "track.showAll": ({ scoreViewMode, isPlaying, model }) =>
    scoreViewMode === "single" ||
    (!isPlaying && model.tracks.some((track) => track.isVisibleOnMultiTrack === false)),
};

/** Whether the action would do something now. Edits are tried out for it; that changes nothing anywhere. */
export function isActionAvailable(id: MenuActionId, context: ActionContext): boolean {
  const trial = trialCommand(id);
  if (!trial) return RULES[id]?.(context) ?? true;
  if (context.isPlaying) return false;
  if (id === "track.hideFromMulti" && context.scoreViewMode !== "multi") return false;
  return trial({ model: context.model, selection: context.selection }) !== null;
}

/** The action's edit, without the length that choosing a note value sets for the next note. */
function trialCommand(id: MenuActionId): EditCommand | undefined {
  const noteValue = NOTE_VALUE_ACTIONS.find(({ menuId }) => menuId === id);
  return noteValue ? setDuration(noteValue.value) : actionCatalog[id].command?.();
}
