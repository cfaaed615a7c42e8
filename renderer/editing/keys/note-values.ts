import type { MenuActionId } from "@quavrelle/bridge";
import { NOTE_VALUES, type NoteValue } from "@quavrelle/model";

/** The menu actions that choose a note value, longest first. */
export const NOTE_VALUE_ACTIONS: readonly { readonly menuId: MenuActionId; readonly value: NoteValue }[] = (
  [
    "note.durWhole",
    "note.durHalf",
    "note.durQuarter",
    "note.durEighth",
    "note.dur16",
    "note.dur32",
    "note.dur64",
  ] as const
).map((menuId, index) => ({ menuId, value: NOTE_VALUES[index]! }));
