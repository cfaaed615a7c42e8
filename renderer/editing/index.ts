// The open document

// Keys and menus
export {
  ADD_TRACK_PRESETS,
  CONTEXT_MENU_TREE,
  contextMenuItems,
  isActionOn,
  MENU_COMMANDS,
  NATIVE_EDIT_COMMANDS,
} from "./actions/index.ts";
// Files, and unsaved work
export {
  discardAutosave,
  discardRecoveries,
  flushAutosave,
  listRecoveries,
  recoveriesNewestFirst,
  restoreNewestRecovery,
  startAutosave,
} from "./autosave/index.ts";
// Commands for `scoreStore.apply`, and what they would act on
export { toggleDot, toggleDoubleDot, whammyEditorTarget } from "./beats/index.ts";
// Copied beats
export { clearBeats, extractBeats, parsePayload, pasteBeats } from "./clipboard/index.ts";
export { moveToTrack } from "./cursor/index.ts";
export { documentViewStore } from "./document-view-store.ts";
export {
  connectGuitarPro,
  exportGpViaDialog,
  type GuitarPro,
  type OpenedDocument,
  openDocumentFromPath,
  openDocumentViaDialog,
  previewGpExportWarnings,
  safeBaseName,
  saveBeforeClosing,
  saveOpenDocument,
  savesSettled,
  UnsavableDocumentError,
} from "./documents/index.ts";
// The length of the next entered note
export {
  applyInputDuration,
  currentInputDuration,
  inputDotsForSelection,
  inputDurationForSelection,
} from "./input-value.ts";
export { formatCombo, isTextContext, KeyboardController } from "./keys/index.ts";
export {
  addGrace,
  addPercussionNote,
  addPitchedNote,
  bendEditorTarget,
  deleteNote,
  deleteNoteAt,
  setAccent,
  setFret,
  setHarmonic,
  setOrnament,
  setSlideOut,
  setTrill,
  setVibrato,
  toggleDead,
  toggleGhost,
  toggleGrace,
  toggleHammerPull,
  toggleLetRing,
  togglePalmMute,
  toggleStaccato,
  toggleTapping,
  toggleTie,
} from "./notes/index.ts";
export { playbackStore } from "./playback-store.ts";
export { scoreStore } from "./score-store.ts";
export { selectionNoteTargets } from "./steps/index.ts";
export {
  addTrack,
  moveTrack,
  moveTrackTo,
  removeTrack,
  setTrackVisibleOnMultiTrack,
  setTrackVolume,
  showAllTracksOnMultiTrack,
  toggleSystemBreak,
} from "./structure/index.ts";
