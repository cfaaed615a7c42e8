export * from "./any-song.ts";
export * from "./notation.ts";
export * from "./places.ts";
export * from "./rich-song.ts";
export * from "./with-fields.ts";
