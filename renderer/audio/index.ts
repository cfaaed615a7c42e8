export * from "./effects/index.ts";
export { PedalboardEngine, type PedalboardEngineOptions } from "./engine/pedalboard-engine.ts";
export { type OfflineRenderOptions, renderOffline } from "./engine/render-offline.ts";
export { frameRms } from "./frame-rms.ts";
export * from "./gains.ts";
export * from "./latency.ts";
export type { InstrumentProfile, TrackRoute } from "./routes.ts";
export { recipeOfProgram } from "./voices/recipes.ts";
