export { bendEditorTarget, isValidBend, setBend } from "./bends.ts";
export * from "./deletion.ts";
export * from "./entry.ts";
export * from "./flags.ts";
export * from "./grace.ts";
export * from "./grace-conversion.ts";
export { isValidArticulation, isValidPitch } from "./places.ts";
export * from "./replacement.ts";
export * from "./techniques.ts";
