export { boardTabLabelKey } from "./board-tab-label.ts";
export { Fretboard } from "./fretboard.tsx";
export { type FretboardGeometry, fretCenterX, fretWireX, rowGap, stringY } from "./neck/geometry.ts";
export { StillNeck } from "./neck/still-neck.tsx";
export { drumHitStore, fretboardSoundingStore, pianoKeyStore } from "./sounding-stores.ts";
