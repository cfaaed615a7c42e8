import {
  actionKeys,
  actionLabelKey,
  isMenuKey,
  MENU_ACTION_IDS,
  type MenuActionId,
  runtimePlatform,
} from "@quavrelle/bridge";
import type { MessageKey } from "@quavrelle/i18n";
import { type EditCommand, remember, type Selection, type SongModel } from "@quavrelle/model";
import {
  advanceCursorAppend,
  advanceCursorMove,
  moveBar,
  moveHorizontal,
  moveString,
  moveToBarBoundary,
  moveToSongEdge,
  switchVoice,
} from "../editing/index.ts";
import { MENU_COMMANDS } from "./actions.ts";

/** Where a key takes the cursor; null when it cannot go there. */
type CursorMove = (song: SongModel, selection: Selection, extend: boolean) => Selection | null;

/** What a key does: moves the cursor, edits the song, or asks the application for something. */
export type KeyAction =
  | {
      readonly kind: "nav";
      readonly move: CursorMove;
      /** Whether Shift with the combo extends the selection. */
      readonly supportsExtend: boolean;
      /** The edit to make instead when the cursor cannot go there. */
      readonly appendOnBlocked?: () => EditCommand;
    }
  | { readonly kind: "command" | "app"; readonly id: MenuActionId };

interface KeyBinding {
  readonly combo: string;
  /** The action's name in lists of shortcuts. */
  readonly labelKey: MessageKey;
  readonly action: KeyAction;
}

type Keymap = readonly KeyBinding[];

/** Where the keys take the cursor. */
const MOVES: Keymap = [
  move("key.nav.prevBeat", "ArrowLeft", (song, at, extend) => moveHorizontal(song, at, -1, extend)),
  move("key.nav.nextBeat", "ArrowRight", advanceCursorMove, true, advanceCursorAppend),
  move("key.nav.barStart", "Mod+ArrowLeft", (song, at, extend) => moveToBarBoundary(song, at, -1, extend)),
  move("key.nav.nextBarStart", "Mod+ArrowRight", (song, at, extend) =>
    moveToBarBoundary(song, at, 1, extend),
  ),
  ...["Home", "Mod+Home"].map((combo) =>
    move("key.nav.songStart", combo, (song, at, extend) => moveToSongEdge(song, at, "start", extend)),
  ),
  ...["End", "Mod+End"].map((combo) =>
    move("key.nav.songEnd", combo, (song, at, extend) => moveToSongEdge(song, at, "end", extend)),
  ),
  move("key.nav.stringUp", "ArrowUp", (song, at) => moveString(song, at, -1), false),
  move("key.nav.stringDown", "ArrowDown", (song, at) => moveString(song, at, 1), false),
  move("key.nav.switchVoice", "Alt+ArrowUp", switchVoice, false),
  move("key.nav.switchVoice", "Alt+ArrowDown", switchVoice, false),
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
    return actionKeys(id, platform).map((combo) => ({ combo, labelKey, action: { kind, id } }));
  }),
];

/** The shortcuts on this platform. */
export const KEYMAP: Keymap = createKeymap(runtimePlatform());

/** The first binding of every combo. Made once for each key map. */
const bindingIndexOf = remember(
  (keymap: Keymap): ReadonlyMap<string, KeyBinding> =>
    new Map(keymap.toReversed().map((binding) => [binding.combo, binding])),
);

interface ResolvedBinding {
  readonly binding: KeyBinding;
  /** The cursor move extends the selection. */
  readonly extend: boolean;
}

/** The combo's binding; with Shift also that of a cursor move without it, which then extends the selection. */
export function resolveBinding(combo: string, keymap: Keymap = KEYMAP): ResolvedBinding | null {
  const index = bindingIndexOf(keymap);
  const own = index.get(combo);
  if (own) return { binding: own, extend: false };
  if (!combo.includes("Shift+")) return null;
  const plain = index.get(combo.replace("Shift+", ""));
  return plain?.action.kind === "nav" && plain.action.supportsExtend
    ? { binding: plain, extend: true }
    : null;
}

function move(
  labelKey: MessageKey,
  combo: string,
  to: CursorMove,
  supportsExtend = true,
  appendOnBlocked?: () => EditCommand,
): KeyBinding {
  const action = {
    kind: "nav",
    move: to,
    supportsExtend,
    ...(appendOnBlocked && { appendOnBlocked }),
  } as const;
  return { combo, labelKey, action };
}
