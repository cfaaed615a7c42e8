import { actionKeys, actionLabelKey, isMenuKey, MENU_ACTION_IDS, runtimePlatform } from "@quavrelle/bridge";
import type { MessageKey } from "@quavrelle/i18n";
import type { EditCommand } from "@quavrelle/model";
import { MENU_COMMANDS } from "../actions/commands.ts";
import {
  advanceCursorAppend,
  advanceCursorMove,
  createVoice,
  moveBar,
  moveHorizontal,
  moveString,
  moveToBarBoundary,
  moveToSongEdge,
  switchVoice,
} from "../cursor/index.ts";
import type { CursorMove, KeyBinding, Keymap } from "./bindings.ts";

const move = (
  labelKey: MessageKey,
  combo: string,
  to: CursorMove,
  supportsExtend = true,
  appendOnBlocked?: () => EditCommand,
): KeyBinding => ({
  combo,
  context: "grid",
  labelKey,
  action: { kind: "nav", move: to, supportsExtend, ...(appendOnBlocked && { appendOnBlocked }) },
});

const MOVES: Keymap = [
  move("key.nav.prevBeat", "ArrowLeft", (song, at, extend) => moveHorizontal(song, at, -1, extend)),
  move("key.nav.nextBeat", "ArrowRight", advanceCursorMove, true, advanceCursorAppend),
  move("key.nav.barStart", "Mod+ArrowLeft", (song, at, extend) => moveToBarBoundary(song, at, -1, extend)),
  move("key.nav.nextBarStart", "Mod+ArrowRight", (song, at, extend) =>
    moveToBarBoundary(song, at, 1, extend),
  ),
  move("key.nav.songStart", "Home", (song, at, extend) => moveToSongEdge(song, at, "start", extend)),
  move("key.nav.songEnd", "End", (song, at, extend) => moveToSongEdge(song, at, "end", extend)),
  move("key.nav.stringUp", "ArrowUp", (song, at) => moveString(song, at, -1), false),
  move("key.nav.stringDown", "ArrowDown", (song, at) => moveString(song, at, 1), false),
  move("key.nav.switchVoice", "Alt+ArrowUp", switchVoice, false, createVoice),
  move("key.nav.switchVoice", "Alt+ArrowDown", switchVoice, false, createVoice),
  move("key.nav.nextBar", "Tab", (song, at, extend) => moveBar(song, at, 1, extend)),
  move("key.nav.prevBar", "Shift+Tab", (song, at) => moveBar(song, at, -1), false),
];

/**
 * Every shortcut of the score, in the order in which lists show them: the cursor's moves, then the keys of all
 * actions but those that the menu bar answers. Digits are missing: they type frets.
 */
export const createKeymap = (platform: string): Keymap => [
  ...MOVES,
  ...MENU_ACTION_IDS.flatMap((id): Keymap => {
    const labelKey = actionLabelKey(id);
    if (isMenuKey(id) || labelKey === null) return [];
    const kind = MENU_COMMANDS[id] ? "command" : "app";
    return actionKeys(id, platform).map((combo) => ({
      combo,
      context: "grid",
      labelKey,
      action: { kind, id },
    }));
  }),
];

/** The shortcuts on this platform. */
export const KEYMAP: Keymap = createKeymap(runtimePlatform());
