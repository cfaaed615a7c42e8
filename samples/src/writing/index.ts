export {
  bar,
  masterBarList,
  rest,
  ritardando,
  sextuplet,
  triplet,
  twoVoiceBar,
  wholeRestBars,
  withClef,
  withCrescendo,
  withDynamics,
} from "./bars.ts";
export { type DrumItem, drumBeat, drumNote, flam, ghost } from "./drums.ts";
export { keysBeat, sustained } from "./keys.ts";
export { slot } from "./pedals.ts";
export { eighth, half, quarter, sixteenth } from "./single-notes.ts";
export {
  type BeatExtras,
  byString,
  chordBeat,
  chordName,
  fingered,
  graceNote,
  noteBeat,
  type Position,
  positions,
  type StringExtras,
  slurred,
  stringNote,
} from "./strings.ts";
