export { type BodyKind, generateBodyIr } from "./body-ir.ts";
export { hannMagnitudeSpectrum } from "./fft.ts";
export { smoothParam } from "./glide.ts";
export type { ParamSpec } from "./param-spec.ts";
export { PEDAL_CATEGORIES, type PedalCategory, type PedalModule, type PedalNodes } from "./pedal-module.ts";
export * from "./pedal-modules.ts";
