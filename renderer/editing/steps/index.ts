export * from "./bars.ts";
export * from "./beats.ts";
export * from "./fields.ts";
export * from "./notes.ts";
export * from "./positions.ts";
export * from "./result.ts";
export * from "./song-length.ts";
export * from "./voices.ts";
