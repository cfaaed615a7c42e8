import type { SequenceDocument } from "../document/sequence-document.ts";
import { markerIndexAt } from "./marker-index.ts";

/** The clicks of a bar before the music starts. */
export interface CountIn {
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
