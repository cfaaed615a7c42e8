import type { MenuActionId } from "@quavrelle/bridge";
import type { MessageKey } from "@quavrelle/i18n";
import type { EditCommand, Selection, SongModel } from "@quavrelle/model";

/** Where bindings apply: so far only in the score. */
export type KeyContext = "grid";

/** Where a key takes the cursor; null when it cannot go there. */
export type CursorMove = (song: SongModel, selection: Selection, extend: boolean) => Selection | null;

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

export interface KeyBinding {
  readonly combo: string;
  readonly context: KeyContext;
  /** The action's name in lists of shortcuts. */
  readonly labelKey: MessageKey;
  readonly action: KeyAction;
}

export type Keymap = readonly KeyBinding[];
