import { groupMemberIndexes } from "@quavrelle/model";
import { useStore } from "zustand";
import { scoreStore, trailingScore } from "../editing/index.ts";
import { liveMixStore, type Mix, mixCommands, previewTrackMix, setLiveMix } from "../sound/index.ts";
import { playbackStore } from "../state/index.ts";

/*
 * Volume, pan, mute and solo of the tracks, as all panels show and move them.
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

/** The buttons of a track that stay pressed, and where the playback store has those that are. */
const PRESSED = { mute: "mutedTracks", solo: "soloTracks" } as const;

/** The tracks that are muted or solo. The staves of one instrument are so together. */
export function usePressed(button: keyof typeof PRESSED): ReadonlySet<number> {
  const model = useStore(trailingScore, (state) => state.model);
  const pressed = useStore(playbackStore, (state) => state[PRESSED[button]]);
  return new Set(pressed.flatMap((trackIndex) => groupMemberIndexes(model, trackIndex)));
}

/** Presses the button of a track, or releases it on all staves of its instrument. */
export function togglePressed(button: keyof typeof PRESSED, trackIndex: number): void {
  const pressed = playbackStore.getState()[PRESSED[button]];
  const staves = groupMemberIndexes(scoreStore.getState().model, trackIndex);
  const released = staves.filter((staff) => pressed.includes(staff));
  const { toggleTrackMute, toggleTrackSolo } = playbackStore;
  for (const staff of released.length > 0 ? released : [trackIndex])
    (button === "mute" ? toggleTrackMute : toggleTrackSolo)(staff);
}
