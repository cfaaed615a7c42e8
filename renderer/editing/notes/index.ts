export { bendEditorTarget } from "./bends.ts";
export { deleteNote, deleteNoteAt } from "./deletion.ts";
export { addPercussionNote, addPitchedNote, setFret } from "./entry.ts";
export {
  toggleDead,
  toggleGhost,
  toggleHammerPull,
  toggleLetRing,
  togglePalmMute,
  toggleStaccato,
  toggleTapping,
  toggleTie,
} from "./flags.ts";
export { addGrace } from "./grace.ts";
export { toggleGrace } from "./grace-conversion.ts";
export {
  cycleHarmonic,
  cycleOrnament,
  cycleSlide,
  setAccent,
  setHarmonic,
  setOrnament,
  setSlideOut,
  setTrill,
  setVibrato,
  toggleAccent,
  toggleVibrato,
} from "./techniques.ts";
