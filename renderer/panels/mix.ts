import type { TrackModel } from "@quavrelle/model";
import { createStore, useStore } from "zustand";
import { scoreStore, setTrackBalance, setTrackVolume } from "../editing/index.ts";
import { previewTrackMix } from "../sound/index.ts";
import { playbackStore } from "../state/index.ts";

/*
 * Volume and pan of the tracks, as all panels show and move them. The song can't be edited while it plays: what is
 * moved meanwhile is heard at once, waits here, and goes into the song when playback stops. It belongs to the document
 * that played: once another one is open, it is gone.
 */

type Mix = Pick<TrackModel, "volume" | "balance">;

interface WaitingMix {
  readonly documentInstance: number;
  /** By track index. */
  readonly tracks: Readonly<Record<number, Mix>>;
}

const waitingMix = createStore<WaitingMix>(() => ({ documentInstance: 0, tracks: {} }));

/** What waits for the end of playback, by track index. */
export function useWaitingMix(): WaitingMix["tracks"] {
  const { documentInstance, tracks } = useStore(waitingMix);
  return useStore(scoreStore, (state) => state.documentInstance) === documentInstance ? tracks : {};
}

/** `since` is when the drag began that moves it: one drag is one step of undo. */
export function moveMix(trackIndex: number, mix: Mix, since?: number): void {
  if (!playbackStore.getState().isPlaying) {
    edit(trackIndex, mix, since);
    return;
  }
  const { documentInstance } = scoreStore.getState();
  const waiting = waitingMix.getState();
  const tracks = waiting.documentInstance === documentInstance ? waiting.tracks : {};
  if (Object.keys(tracks).length === 0) waitForEnd();
  waitingMix.setState({
    documentInstance,
    tracks: { ...tracks, [trackIndex]: { ...tracks[trackIndex], ...mix } },
  });
  previewTrackMix(trackIndex, mix);
}

function edit(trackIndex: number, { volume, balance }: Mix, since?: number): void {
  if (volume !== undefined) scoreStore.apply(setTrackVolume(trackIndex, volume), since);
  if (balance !== undefined) scoreStore.apply(setTrackBalance(trackIndex, balance), since);
}

function waitForEnd(): void {
  const leave = playbackStore.subscribe(({ isPlaying }) => {
    if (isPlaying) return;
    leave();
    // Playback also ends because another document is about to open.
    queueMicrotask(() => {
      const { documentInstance, tracks } = waitingMix.getState();
      waitingMix.setState({ tracks: {} });
      if (documentInstance !== scoreStore.getState().documentInstance) return;
      for (const [trackIndex, mix] of Object.entries(tracks)) edit(Number(trackIndex), mix);
    });
  });
}
