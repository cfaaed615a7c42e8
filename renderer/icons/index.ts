export * from "./brand.tsx";
export { brandTint, Dot, type IconProps, StrokeIcon } from "./frames.tsx";
export * from "./instruments.tsx";
export * from "./marks.tsx";
export * from "./notation.tsx";
export * from "./transport.tsx";
