export { boardTabLabelKey } from "./board-tab-label.ts";
export { Fretboard } from "./fretboard.tsx";
export { drumHitStore, fretboardSoundingStore, pianoKeyStore } from "./sounding-stores.ts";
