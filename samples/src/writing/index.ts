export * from "./bars.ts";
export * from "./drums.ts";
export * from "./keys.ts";
export * from "./pedals.ts";
export * from "./single-notes.ts";
export * from "./strings.ts";
