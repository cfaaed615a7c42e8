import type { MenuActionId, NativeEditCommand } from "@quavrelle/bridge";
import type { TrackPresetId } from "@quavrelle/model";

/*
 * What menu actions mean to the application, where that is more than their name says.
 */

/** The kind of track that an action adds. */
export const ADD_TRACK_PRESETS: Partial<Readonly<Record<MenuActionId, TrackPresetId>>> = {
  "track.addStandard": "standard",
  "track.addDropD": "dropD",
  "track.addSevenString": "sevenString",
  "track.addBass": "bass",
  "track.addDrums": "drums",
  "track.addPiano": "piano",
  "track.addGrandPiano": "grandPiano",
};

/** What an action does to the text instead while a text field has the focus. */
export const NATIVE_EDIT_COMMANDS: Partial<Readonly<Record<MenuActionId, NativeEditCommand>>> = {
  "edit.undo": "undo",
  "edit.redo": "redo",
  "edit.cut": "cut",
  "edit.copy": "copy",
  "edit.paste": "paste",
};
