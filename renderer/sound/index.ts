export {
  applyPedalboardEdit,
  boardOfChain,
  chainForBoard,
  editPedalboard,
  type PedalboardEdit,
  pedalboardOf,
  setPedalboard,
} from "./boards/boards.ts";
export {
  type LivePedalboards,
  livePedalboardOf,
  type PedalboardFields,
  type PedalboardScope,
  pedalboardKeys,
  pedalboardStore,
} from "./boards/pedalboard-store.ts";
export { createFactoryPresets, factoryChainOf, matchPreset, resolveSoundDefault } from "./boards/presets.ts";
export { parsePresetFile, serializePresetFile, VOICE_TYPES } from "./boards/stored-pedals.ts";
export type { AudioInputChannel } from "./engine/engine-input.ts";
export { type AudioBufferMode, latencyBreakdown, recordingLatencySeconds } from "./engine/latency.ts";
export {
  clampInputGain,
  formatTrimDb,
  frameRms,
  gainToDb,
  LEVEL_METER_SCALE,
  MAX_INPUT_GAIN,
} from "./engine/levels.ts";
export { PedalboardEngine } from "./engine/pedalboard-engine.ts";
export {
  heardSong,
  keepLiveEdits,
  liveMixStore,
  type Mix,
  mixCommands,
  setLiveMix,
} from "./heard-song.ts";
export { type ParamSpec, PEDAL_CATEGORIES, type PedalKind, type PedalModule } from "./pedals/pedal-module.ts";
export {
  createPedalDefinition,
  defaultModelOf,
  defaultParamsOf,
  getPedalModule,
  modelsOf,
  type PedalChain,
} from "./pedals/pedal-modules.ts";
export { programAt } from "./song-sound.ts";
export { hannMagnitudeSpectrum } from "./spectrum.ts";
export type { VoiceType } from "./voices/voice-source.ts";
export {
  audioRenderRequest,
  closeEngine,
  followSong,
  getEngine,
  previewTrackMix,
} from "./window-engine.ts";
