import type { AudioInputFields, PedalboardFields } from "../contracts/index.ts";

/** The fields of a store that are kept between sessions, each with its key in the settings file. */
export type SettingsKeys<Fields> = { readonly [Field in keyof Fields]?: string };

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
