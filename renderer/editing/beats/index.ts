export * from "./beat-list.ts";
export * from "./rests.ts";
export * from "./rhythm.ts";
export * from "./techniques.ts";
export * from "./texts.ts";
export * from "./whammy.ts";
