export * from "./document.ts";
export * from "./glyphs.ts";
export * from "./paint-document.ts";
export * from "./painter.ts";
export * from "./primitive-list.ts";
export * from "./primitives.ts";
export * from "./search.ts";
export * from "./theme.ts";
