import { useCallback, useEffect, useState } from "react";
import type { LeftPanelProps } from "./left-panel.tsx";

interface PendingVolumes {
  readonly documentInstance: number;
  /** By track index. */
  readonly volumes: Readonly<Record<number, number>>;
}

type Source = Pick<
  LeftPanelProps,
  "documentInstance" | "isPlaying" | "onSetTrackVolume" | "onPreviewTrackVolume"
>;

/**
 * The song can't be edited while it plays. Volumes moved meanwhile are heard at once, wait here, and go into
 * the song when playback stops, one edit for each track. They belong to the document that played: once another
 * one is open, they are gone.
 */
export function usePendingVolumes(source: Source) {
  const { documentInstance, isPlaying, onSetTrackVolume, onPreviewTrackVolume } = source;
  const [pending, setPending] = useState<PendingVolumes | null>(null);
  const volumes = pending?.documentInstance === documentInstance ? pending.volumes : {};

  useEffect(() => {
    if (isPlaying || !pending) return;
    setPending(null);
    if (pending.documentInstance !== documentInstance) return;
    for (const [trackIndex, volume] of Object.entries(pending.volumes)) {
      onSetTrackVolume(Number(trackIndex), volume);
    }
  }, [isPlaying, pending, documentInstance, onSetTrackVolume]);

  const setVolume = useCallback(
    (trackIndex: number, value: number, since: number) => {
      const volume = Math.round(value);
      if (!isPlaying) return onSetTrackVolume(trackIndex, volume, since);
      setPending((earlier) => ({
        documentInstance,
        volumes: {
          ...(earlier?.documentInstance === documentInstance && earlier.volumes),
          [trackIndex]: volume,
        },
      }));
      onPreviewTrackVolume(trackIndex, volume);
    },
    [documentInstance, isPlaying, onSetTrackVolume, onPreviewTrackVolume],
  );

  return { pendingVolumes: volumes, setVolume };
}
