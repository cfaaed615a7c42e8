import type { EngineMessage } from "./scheduler.ts";
import type { SequenceDocument, SequenceMarker } from "./sequence-document.ts";
import { leadingCount } from "./time.ts";

/** The clicks of a bar before the music starts. */
interface CountIn {
  /** How long the whole bar takes. */
  readonly seconds: number;
  readonly clicks: readonly { readonly offsetSeconds: number; readonly isDownbeat: boolean }[];
}

/** Counts the bar in which the time lies, from its head; null when the song has no beats. */
export function countInAt({ markers, beatGrid, duration }: SequenceDocument, time: number): CountIn | null {
  const index = Math.max(0, markerIndexAt(markers, time));
  const isHead = ({ barOffset }: { readonly barOffset: number }) => barOffset === 0;
  const head = markers.slice(0, index + 1).findLast(isHead);
  if (!head) return null;
  const end = markers.slice(index + 1).find(isHead)?.at ?? duration;
  return {
    seconds: Math.max(0, end - head.at),
    clicks: beatGrid
      .filter(({ at }) => at >= head.at && at < end)
      .map(({ at, isDownbeat }) => ({ offsetSeconds: at - head.at, isDownbeat })),
  };
}

/**
 * The sounds that the tracks have changed to before a time, for whoever starts to play there. Tracks that never
 * change theirs are left out.
 */
export function trackSoundsAt({ tracks, events }: SequenceDocument, time: number): readonly EngineMessage[] {
  const programs = new Map<number, number>();
  for (const event of events) {
    if (event.kind !== "soundChange") continue;
    const { trackIndex, midiProgram } = event;
    if (event.at < time) programs.set(trackIndex, midiProgram);
    else if (!programs.has(trackIndex)) programs.set(trackIndex, tracks[trackIndex]!.program);
  }
  return [...programs].map(([trackIndex, program]) => ({ kind: "trackSound", trackIndex, program }));
}

/** The last marker at or before a time; −1 when there is none. */
export const markerIndexAt = (markers: readonly SequenceMarker[], time: number): number =>
  leadingCount(markers, ({ at }) => at <= time) - 1;
