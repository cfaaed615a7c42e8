export * from "./notation.ts";
export * from "./places.ts";
export * from "./rich-song.ts";
