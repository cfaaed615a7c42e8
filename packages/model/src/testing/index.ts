export * from "./notation.ts";
export * from "./places.ts";
