export * from "./rhythm.ts";
