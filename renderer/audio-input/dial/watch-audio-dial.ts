import { isStringsTrack } from "@quavrelle/model";
import { dialogStore, isDialogOpen } from "../../dialogs/frame/index.ts";
import { playbackStore, scoreStore } from "../../editing/index.ts";
import { captureStore } from "../entry/capture-store.ts";
import { audioInputStore } from "../store/audio-input-store.ts";
import { audioDialStore } from "./audio-dial-store.ts";

const TICK_MS = 100;

/** Closes the dial when its time is over, and when what was played to open it no longer holds. */
export function watchAudioDial(): () => void {
  let strings: string | null = null;
  const check = () => {
    const { dial } = audioDialStore.getState();
    const before = strings;
    strings = dial && stringsOfDial();
    if (dial && (strings === null || (before !== null && strings !== before))) audioDialStore.close();
  };
  const stores = [playbackStore, dialogStore, captureStore, audioInputStore, scoreStore, audioDialStore];
  const ends = stores.map((store) => store.subscribe(check));
  const timer = setInterval(() => audioDialStore.tick(performance.now()), TICK_MS);
  return () => {
    clearInterval(timer);
    for (const end of ends) end();
  };
}

/** The open strings that the dial listens for, as a text; null while it may not be open. */
function stringsOfDial(): string | null {
  const { isOn, isListening } = captureStore.getState();
  const { model, selection } = scoreStore.getState();
  const { trackIndex } = selection.focus;
  const track = model.tracks[trackIndex];
  const isAllowed =
    isOn &&
    isListening &&
    audioInputStore.getState().isCommandsEnabled &&
    !playbackStore.getState().isPlaying &&
    !isDialogOpen();
  if (!isAllowed || !track || !isStringsTrack(track)) return null;
  return String([trackIndex, track.tuning, track.capo, track.transposition]);
}
