export {
  applyPedalboardEdit,
  boardOfChain,
  chainForBoard,
  editPedalboard,
  keepLiveBoards,
  type PedalboardEdit,
  pedalboardOf,
  setPedalboard,
} from "./boards/boards.ts";
export {
  type LivePedalboards,
  livePedalboardOf,
  type PedalboardFields,
  type PedalboardScope,
  type PedalboardStore,
  type PedalChain,
  parsePresetFile,
  pedalboardKeys,
  pedalboardStore,
  serializePresetFile,
  VOICE_TYPES,
  type VoiceType,
} from "./boards/pedalboard-store.ts";
export { createFactoryPresets, factoryChainOf, matchPreset, resolveSoundDefault } from "./boards/presets.ts";
export type { AudioInputChannel } from "./engine/engine-input.ts";
export {
  clampInputGain,
  formatTrimDb,
  frameRms,
  gainToDb,
  LEVEL_METER_SCALE,
  latencyBreakdown,
  MAX_INPUT_GAIN,
  recordingLatencySeconds,
} from "./engine/levels.ts";
export { PedalboardEngine } from "./engine/pedalboard-engine.ts";
export { hannMagnitudeSpectrum } from "./pedals/impulse-responses.ts";
export { type ParamSpec, PEDAL_CATEGORIES, type PedalModule } from "./pedals/pedal-module.ts";
export {
  createPedalDefinition,
  defaultModelOf,
  defaultParamsOf,
  getPedalModule,
  modelsOf,
} from "./pedals/pedal-modules.ts";
export { isRenderingAudio, renderAudioWav } from "./render-song.ts";
export {
  audioRenderRequest,
  closeEngine,
  followSong,
  getEngine,
  previewTrackVolume,
} from "./window-engine.ts";
