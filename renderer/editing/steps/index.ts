export { changeFocusedBar, masterBarAtFocus, masterBarResult } from "./bars.ts";
export { changeFocusedBeat, forEachBeatInRange, setOnBeats, toggleOnBeats } from "./beats.ts";
export { isSameValue, normalizeFlag, withField } from "./fields.ts";
export { noteIdentityKey } from "./note-places.ts";
export {
  applyToNotes,
  collectPitchTargets,
  collectStringNoteTargets,
  collectTargetNotes,
  selectionNoteTargets,
  setOnNotes,
  toggleOnNotes,
} from "./notes.ts";
export { graceAt } from "./positions.ts";
export { type EditLabel, editResult } from "./result.ts";
export { createCapacityResolver, lengthenSong } from "./song-length.ts";
export { updateVoicesInRange, withVoiceBeats } from "./voices.ts";
