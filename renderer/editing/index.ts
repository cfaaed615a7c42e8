export * from "./actions/index.ts";
export * from "./beats/index.ts";
export * from "./clipboard/index.ts";
export * from "./cursor/index.ts";
export * from "./keys/index.ts";
export * from "./notes/index.ts";
export * from "./steps/index.ts";
export * from "./structure/index.ts";
