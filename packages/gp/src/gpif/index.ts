export * from "./children.ts";
export * from "./document.ts";
export { parseGpif, serializeGpif } from "./parse.ts";
export * from "./structure.ts";
export * from "./values.ts";
