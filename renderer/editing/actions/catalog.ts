import { MENU_ACTION_IDS, type MenuActionId } from "@quavrelle/bridge";
import type { Translator } from "@quavrelle/i18n";
import { type EditCommand, fillBarWithRests } from "@quavrelle/model";
import { formatCombo, KEYMAP } from "../keys/index.ts";
import { hideFocusedTrackOnMultiTrack, toggleRepeatEnd, toggleRepeatStart } from "../structure/index.ts";
import { type ActionLabel, MENU_ACTION_LABELS } from "./labels.ts";

/** Everything that menus show of an action, and the edit that it makes if it is one. */
export interface ActionEntry {
  readonly id: MenuActionId;
  readonly label: ActionLabel;
  /** All shortcuts; menus show the first. */
  readonly combos: readonly string[];
  /** Call it only to run the action: for note values it also sets the length of the next note. */
  readonly command?: () => EditCommand;
}

/** The edits of menu actions: those that keys make too, and a few more. */
export const MENU_COMMANDS: Partial<Readonly<Record<MenuActionId, () => EditCommand>>> = {
  ...Object.fromEntries(
    KEYMAP.flatMap(({ action, menuId }) =>
      action.kind === "command" && menuId ? [[menuId, action.create]] : [],
    ),
  ),
  "bar.repeatStart": toggleRepeatStart,
  "bar.repeatEnd": toggleRepeatEnd,
  "bar.fillRests": fillBarWithRests,
  "track.hideFromMulti": hideFocusedTrackOnMultiTrack,
};

/** Throws when nothing names the action. */
export function entryFor(id: MenuActionId): ActionEntry {
  const bindings = KEYMAP.filter((binding) => binding.menuId === id);
  const label = bindings[0] ? { key: bindings[0].labelKey } : MENU_ACTION_LABELS[id];
  if (!label) throw new Error(`[actionCatalog] no label for menu action "${id}"`);
  const command = MENU_COMMANDS[id];
  return { id, label, combos: bindings.map(({ combo }) => combo), ...(command && { command }) };
}

export const actionCatalog = Object.fromEntries(MENU_ACTION_IDS.map((id) => [id, entryFor(id)])) as Readonly<
  Record<MenuActionId, ActionEntry>
>;

export const actionLabel = ({ label }: ActionEntry, translate: Translator["t"]): string =>
  "key" in label ? translate(label.key) : label.literal;

/** The shortcut to show; undefined when there is none. */
export const actionShortcut = ({ combos: [combo] }: ActionEntry): string | undefined =>
  combo === undefined ? undefined : formatCombo(combo);
