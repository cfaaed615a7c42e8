import { actionLabel, actionShortcut, type MenuActionId } from "@quavrelle/bridge";
import type { MessageKey, Translator } from "@quavrelle/i18n";
import { type CursorPosition, collapseTo, type Selection } from "@quavrelle/model";
import { useEffect, useRef } from "react";
import { flushSync } from "react-dom";
import { useStore } from "zustand";
import { ContextMenu, type MenuItem } from "../controls/index.ts";
import { documentViewStore, holdSelection, scoreStore } from "../editing/index.ts";
import { playbackStore, useT, type WindowFields, windowStore } from "../state/index.ts";
import {
  type ActionContext,
  isActionAvailable,
  isActionOn,
  runAction,
  shownSystemBreakScope,
} from "./actions.ts";

/** The menu of a right click on the score. */
export function ScoreMenu() {
  const place = useStore(windowStore, (state) => state.scoreMenuAt);
  return place && <OpenScoreMenu {...place} />;
}

function OpenScoreMenu({ x, y, pasteAt }: NonNullable<WindowFields["scoreMenuAt"]>) {
  const { t } = useT();
  const { model, selection, inputLength } = useStore(scoreStore);
  const { isPlaying, isLoopEnabled } = useStore(playbackStore);
  const scoreViewMode = useStore(documentViewStore, (state) => state.scoreViewMode);
  const systemBreakScope = shownSystemBreakScope();
  const pasteSelection = useHeldPlace(pasteAt);
  const choose = (id: MenuActionId) => {
    const place = pasteSelection();
    if (id === "edit.paste" && place) scoreStore.setSelection(place);
    runAction(id);
  };
  const context = {
    model,
    selection,
    inputLength,
    isPlaying,
    isLoopEnabled,
    scoreViewMode,
    systemBreakScope,
  };
  return (
    <ContextMenu
      x={x}
      y={y}
      ariaLabel={t("app.scoreMenu.a11y")}
      items={contextMenuItems(CONTEXT_MENU_TREE, context, t, choose)}
      onClose={closeScoreMenu}
    />
  );
}

/** The place as a selection, wherever an AI client's edits have moved it by then; null when it is gone. */
function useHeldPlace(place: CursorPosition | null): () => Selection | null {
  const letGo = useRef<ReturnType<typeof holdSelection> | null>(null);
  useEffect(() => {
    letGo.current = place && holdSelection(collapseTo(place));
    return () => void letGo.current?.();
  }, [place]);
  return () => {
    const held = letGo.current?.();
    return held && held.focus.beatIndex >= 0 ? held : null;
  };
}

/** The menu is gone when this returns: actions are refused while a menu is open, and the choice comes next. */
const closeScoreMenu = (): void => flushSync(() => windowStore.setState({ scoreMenuAt: null }));

type ContextMenuEntry =
  | {
      readonly kind: "action";
      readonly id: MenuActionId;
      /** Replaces the action's own name. */
      readonly labelKey?: MessageKey;
    }
  | {
      readonly kind: "submenu";
      readonly labelKey: MessageKey;
      readonly items: readonly ContextMenuEntry[];
    }
  | { readonly kind: "divider" };

const DIVIDER: ContextMenuEntry = { kind: "divider" };

/** What a right click on the score offers. */
export const CONTEXT_MENU_TREE: readonly ContextMenuEntry[] = [
  ...actions("edit.cut", "edit.copy", "edit.paste", "note.deleteBeat", "note.deleteNote"),
  DIVIDER,
  submenu(
    "menu.note",
    actions(
      "note.durWhole",
      "note.durHalf",
      "note.durQuarter",
      "note.durEighth",
      "note.dur16",
      "note.dur32",
      "note.dur64",
    ),
    actions("note.dot", "note.doubleDot", "note.tuplet"),
    actions("note.rest", "note.grace"),
  ),
  submenu(
    "menu.note.techniques",
    actions("note.tie", "note.hammerPull", "note.slide", "note.vibrato", "note.bend", "note.whammy"),
    actions("note.palmMute", "note.letRing", "note.dead", "note.ghost", "note.accent", "note.staccato"),
    actions("note.tapping", "note.harmonic", "note.ornament"),
  ),
  DIVIDER,
  submenu(
    "inspector.beat.title",
    actions("note.insertRest", "note.insertBeat"),
    actions("beat.text", "beat.chord", "beat.lyrics"),
  ),
  submenu(
    "menu.bar",
    actions("bar.insert", "bar.delete", "bar.systemBreak", "bar.fillRests"),
    actions("bar.section", "bar.timeKey"),
    actions("bar.repeatStart", "bar.repeatEnd"),
  ),
  submenu("inspector.tab.track", [
    { kind: "action", id: "view.scoreSingle", labelKey: "menu.track.showOnly" },
    ...actions("track.showAll", "track.hideFromMulti"),
  ]),
  DIVIDER,
  submenu("menu.play", actions("play.fromCursor", "play.loop")),
];

/** The entries as a menu shows them in this state. Submenus without anything to choose are disabled. */
export function contextMenuItems(
  entries: readonly ContextMenuEntry[],
  context: ActionContext,
  translate: Translator["t"],
  onSelect: (id: MenuActionId) => void,
): MenuItem[] {
  return entries.map((entry, position) => {
    if (entry.kind === "divider") {
      return { key: `divider-${position}`, label: "", divider: true, onSelect: nothing };
    }
    if (entry.kind === "submenu") {
      const children = contextMenuItems(entry.items, context, translate, onSelect);
      return {
        key: entry.labelKey,
        label: translate(entry.labelKey),
        children,
        disabled: children.every((child) => child.divider || child.disabled),
        onSelect: nothing,
      };
    }
    const { id, labelKey } = entry;
    const shortcut = actionShortcut(id);
    return {
      key: id,
      label: labelKey ? translate(labelKey) : actionLabel(id, translate),
      ...(shortcut !== undefined && { shortcut }),
      disabled: !isActionAvailable(id, context),
      active: isActionOn(id, context),
      onSelect: () => onSelect(id),
    };
  });
}

const nothing = () => {};

/** Groups of actions with a divider between them. */
function submenu(
  labelKey: MessageKey,
  ...groups: readonly (readonly ContextMenuEntry[])[]
): ContextMenuEntry {
  const items = groups.flatMap((group, index) => (index > 0 ? [DIVIDER, ...group] : group));
  return { kind: "submenu", labelKey, items };
}

function actions(...ids: readonly MenuActionId[]): readonly ContextMenuEntry[] {
  return ids.map((id) => ({ kind: "action", id }));
}
