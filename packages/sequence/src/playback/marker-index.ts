import type { SequenceMarker } from "../document/sequence-document.ts";
import { leadingCount } from "../leading-count.ts";

/** The last marker at or before a time; −1 when there is none. */
export const markerIndexAt = (markers: readonly SequenceMarker[], time: number): number =>
  leadingCount(markers, ({ at }) => at <= time) - 1;
