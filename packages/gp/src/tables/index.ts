export * from "./drums.ts";
export * from "./mixer.ts";
export * from "./order.ts";
export * from "./properties.ts";
export * from "./style.ts";
export * from "./words.ts";
