export { advanceCursorAppend, advanceCursorMove } from "./advance.ts";
export {
  moveBar,
  moveHorizontal,
  moveString,
  moveToBarBoundary,
  moveToSongEdge,
  moveToTrack,
  switchVoice,
} from "./moves.ts";
export { createVoice } from "./second-voice.ts";
