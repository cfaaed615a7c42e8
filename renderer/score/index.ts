export { boardTabLabelKey, Fretboard } from "./boards/fretboard.tsx";
export { type FretboardGeometry, fretCenterX, fretWireX, rowGap, stringY } from "./boards/neck-geometry.ts";
export { StillNeck } from "./boards/string-board.tsx";
export type { GeometryProbe } from "./props.ts";
export { Score } from "./tabs-renderer.tsx";
