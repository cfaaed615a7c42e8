export { deleteBar, insertBar } from "./bars.ts";
export { cycleFermata } from "./fermata.ts";
export { toggleRepeatEnd, toggleRepeatStart } from "./playback-order.ts";
export { setSongInfo } from "./song-info.ts";
export { toggleSystemBreak } from "./system-breaks.ts";
export {
  hideFocusedTrackOnMultiTrack,
  setTrackVisibleOnMultiTrack,
  showAllTracksOnMultiTrack,
} from "./track-display.ts";
export { addTrack, moveTrack, moveTrackTo, removeTrack } from "./track-list.ts";
export { setTrackVolume } from "./track-settings.ts";
