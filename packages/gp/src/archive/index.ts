export * from "./archive.ts";
export * from "./binary-stylesheet.ts";
export { readGpArchive, writeGpArchive } from "./file.ts";
export * from "./layout-configuration.ts";
export * from "./part-configuration.ts";
