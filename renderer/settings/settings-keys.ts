import type { AudioInputFields, PedalboardFields, UiSettingsFields } from "../contracts/index.ts";

/** The fields of a store that are kept between sessions, each with its key in the settings file. */
export type SettingsKeys<Fields> = { readonly [Field in keyof Fields]?: string };

export const uiSettingsKeys: SettingsKeys<UiSettingsFields> = {
  displayScale: "scoreZoom",
  layoutMode: "layoutMode",
  autosaveIntervalSeconds: "autosaveIntervalSeconds",
  isInspectorOpen: "isInspectorOpen",
  isTrackPanelOpen: "isTrackPanelOpen",
  isBottomPanelOpen: "isBottomPanelOpen",
  isAudioOutputOpen: "isAudioOutputOpen",
  isAudioInputOpen: "isAudioInputOpen",
  theme: "theme",
  localePreference: "locale",
  fretSpacingMode: "fretSpacingMode",
  visibleFrets: "visibleFrets",
  pdfPreferences: "pdfOptions",
  stringVibration: "stringVibration",
  primaryDrumMidis: "primaryDrumMidis",
  showBarFillMarks: "showBarFillMarks",
  isAutoReflowEnabled: "isAutoReflowEnabled",
  isRestFillEnabled: "isRestFillEnabled",
  showSystemBreakMarks: "showSystemBreakMarks",
};

export const pedalboardKeys: SettingsKeys<PedalboardFields> = {
  soundDefaults: "pedalboard.soundDefaults",
  voiceType: "pedalboard.voiceType",
  userPresets: "pedalboard.userPresets",
  masterGain: "pedalboard.masterGain",
  audioBufferMode: "pedalboard.audioBufferMode",
};

export const audioInputKeys: SettingsKeys<AudioInputFields> = {
  isEnabled: "audioInput.enabled",
  deviceId: "audioInput.deviceId",
  channel: "audioInput.channel",
  a4Hz: "audioInput.a4Hz",
  gain: "audioInput.gain",
  frameMode: "audioInput.frameMode",
  guitars: "audioInput.guitars",
  activeGuitarId: "audioInput.activeGuitarId",
  isCommandsEnabled: "audioInput.commandsEnabled",
  commandTrigger: "audioInput.commandTrigger",
  commandLayout: "audioInput.commandLayout",
  recordingGrid: "audioInput.recordingGrid",
  recordingSpeed: "audioInput.recordingSpeed",
  recordingOffsetMs: "audioInput.recordingOffsetMs",
};
