export { boardTabLabelKey } from "./board-tab-label.ts";
export { Fretboard } from "./fretboard.tsx";
export type { SequencePort } from "./sequence-port.ts";
export { drumHitStore, fretboardSoundingStore, pianoKeyStore } from "./sounding-stores.ts";
