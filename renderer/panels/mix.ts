import { useStore } from "zustand";
import { scoreStore } from "../editing/index.ts";
import { liveMixStore, type Mix, mixCommands, previewTrackMix, setLiveMix } from "../sound/index.ts";
import { playbackStore } from "../state/index.ts";

/*
 * Volume and pan of the tracks, as all panels show and move them.
 */

/** What waits for the end of playback, by track index. */
export const useWaitingMix = (): Readonly<Record<number, Mix>> =>
  useStore(liveMixStore, ({ tracks }) => tracks);

/** `since` is when the drag began that moves it: one drag is one step of undo. */
export function moveMix(trackIndex: number, mix: Mix, since?: number): void {
  if (playbackStore.getState().isPlaying) {
    setLiveMix(trackIndex, mix);
    previewTrackMix(trackIndex, mix);
  } else for (const command of mixCommands(trackIndex, mix)) scoreStore.apply(command, since);
}
