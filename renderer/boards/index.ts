export { boardTabLabelKey } from "./board-tab-label.ts";
export { Fretboard } from "./fretboard.tsx";
export { FretboardSvg, type FretboardSvgProps } from "./neck/fretboard-svg.tsx";
export * from "./neck/geometry.ts";
export { openStringLabel, type PitchSource, positionLabel } from "./neck/names.ts";
export type { SequencePort } from "./sequence-port.ts";
export { drumHitStore, fretboardSoundingStore, pianoKeyStore } from "./sounding-stores.ts";
