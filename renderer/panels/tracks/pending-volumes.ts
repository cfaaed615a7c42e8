import { useEffect, useState } from "react";
import { useStore } from "zustand";
import { playbackStore, scoreStore, setTrackVolume } from "../../editing/index.ts";

interface PendingVolumes {
  readonly documentInstance: number;
  /** By track index. */
  readonly volumes: Readonly<Record<number, number>>;
}

/**
 * The song can't be edited while it plays. Volumes moved meanwhile are heard at once, wait here, and go into
 * the song when playback stops, one edit for each track. They belong to the document that played: once another
 * one is open, they are gone.
 */
export function usePendingVolumes(onPreview: (trackIndex: number, volume: number) => void) {
  const documentInstance = useStore(scoreStore, (state) => state.documentInstance);
  const isPlaying = useStore(playbackStore, (state) => state.isPlaying);
  const [pending, setPending] = useState<PendingVolumes | null>(null);
  const volumes = pending?.documentInstance === documentInstance ? pending.volumes : {};

  useEffect(() => {
    if (isPlaying || !pending) return;
    setPending(null);
    if (pending.documentInstance !== documentInstance) return;
    for (const [trackIndex, volume] of Object.entries(pending.volumes)) {
      scoreStore.apply(setTrackVolume(Number(trackIndex), volume));
    }
  }, [isPlaying, pending, documentInstance]);

  /** `since` is when the drag began that moves the volume: one drag is one step of undo. */
  const setVolume = (trackIndex: number, value: number, since: number) => {
    const volume = Math.round(value);
    if (!isPlaying) {
      scoreStore.apply(setTrackVolume(trackIndex, volume), since);
      return;
    }
    setPending((earlier) => ({
      documentInstance,
      volumes: {
        ...(earlier?.documentInstance === documentInstance && earlier.volumes),
        [trackIndex]: volume,
      },
    }));
    onPreview(trackIndex, volume);
  };

  return { pendingVolumes: volumes, setVolume };
}
