export { boardTabLabelKey, Fretboard } from "./boards/fretboard.tsx";
export { type FretboardGeometry, fretCenterX, fretWireX, rowGap, stringY } from "./boards/neck-geometry.ts";
export { useHasFlats } from "./boards/note-entry.ts";
export { StillNeck } from "./boards/string-board.tsx";
export { Score } from "./tabs-renderer.tsx";
