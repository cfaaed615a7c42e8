import type { AppActionId, MenuActionId } from "@quavrelle/bridge";
import type { MessageKey } from "@quavrelle/i18n";
import type { EditCommand, Selection, SongModel } from "@quavrelle/model";

/** Where bindings apply: so far only in the score. */
export type KeyContext = "grid";

/** Where a key takes the cursor; null when it cannot go there. */
export type CursorMove = (song: SongModel, selection: Selection, extend: boolean) => Selection | null;

/**
 * What a key does. Factories of commands are called when the key is pressed, as some read, or set, the
 * length of the next note.
 */
export type KeyAction =
  | {
      readonly kind: "nav";
      readonly move: CursorMove;
      /** Whether Shift with the combo extends the selection. */
      readonly supportsExtend: boolean;
      /** The edit to make instead when the cursor cannot go there. */
      readonly appendOnBlocked?: () => EditCommand;
    }
  | { readonly kind: "command"; readonly create: () => EditCommand }
  | { readonly kind: "app"; readonly id: AppActionId };

export interface KeyBinding {
  readonly combo: string;
  readonly context: KeyContext;
  /** The action's name in menus and lists of shortcuts. */
  readonly labelKey: MessageKey;
  readonly action: KeyAction;
  /** The menu action that does the same. */
  readonly menuId?: MenuActionId;
}

export type Keymap = readonly KeyBinding[];

export const move = (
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

export const command = (
  labelKey: MessageKey,
  combo: string,
  create: () => EditCommand,
  menuId: MenuActionId,
): KeyBinding => ({ combo, context: "grid", labelKey, action: { kind: "command", create }, menuId });

export const app = (
  labelKey: MessageKey,
  combo: string,
  id: AppActionId,
  menuId: MenuActionId,
): KeyBinding => ({ combo, context: "grid", labelKey, action: { kind: "app", id }, menuId });
