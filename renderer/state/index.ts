export {
  beforeDialog,
  closeDialog,
  type DialogProps,
  dialogStore,
  isDialogOpen,
  openDialog,
  type SettingsTab,
  standOver,
} from "./dialog-store.ts";
export { detailOf } from "./failures.ts";
export { nextPicture } from "./next-picture.ts";
export {
  createPageStore,
  type End,
  type KeptInSettings,
  observe,
  type PageStore,
  type SettingsKeys,
} from "./page-store.ts";
export { noteName, toneName, tonicName } from "./pitch-names.ts";
export { createPlaybackStore, type PlaybackStore, playbackStore, type TrackMix } from "./playback-store.ts";
export {
  initializeSettingsSync,
  keptStore,
  prepareUiSettings,
  whenSettingsHydrated,
} from "./settings-sync.ts";
export {
  durationName,
  gmFamilyGroups,
  gmProgramKey,
  TRACK_COLOR_PALETTE,
  TRACK_PRESET_LABEL_KEYS,
  trackColor,
  trackLabel,
  translateWarning,
  tuningToLabel,
} from "./song-texts.ts";
export {
  type BeatWindow,
  type DrumHit,
  drumHitStore,
  type FretboardSoundingFields,
  fretboardSoundingStore,
  type PianoKey,
  pianoKeyStore,
  type SoundingBarre,
  type SoundingNote,
  type SoundingWhammyPoint,
} from "./sounding-stores.ts";
export { applyTheme, initTheme, readResolvedTheme } from "./theme.ts";
export { getTranslator, publishLocale, useT } from "./translator.ts";
export {
  type BottomPanelTab,
  DISPLAY_SCALE_STEP,
  type FretSpacingMode,
  type InspectorFocusRequest,
  type LayoutMode,
  MAX_AUTOSAVE_SECONDS,
  MAX_PDF_SCALE,
  MAX_VISIBLE_FRETS,
  MIN_AUTOSAVE_SECONDS,
  MIN_PDF_SCALE,
  MIN_VISIBLE_FRETS,
  PAPERS,
  pdfPreferencesOf,
  type UiSettingsFields,
  uiSettingsStore,
} from "./ui-settings-store.ts";
export {
  clearError,
  type LatencyInfo,
  type NamedRecovery,
  type Recovery,
  reportFailure,
  type SequencePort,
  showError,
  type UnsavedPrompt,
  type WindowFields,
  windowStore,
  withdrawError,
} from "./window-store.ts";
