import type { TrackModel } from "../records/track.ts";

/** Whether a text is a colour that a track may have: "#" and six hex digits. */
export const isTrackColor = (value: unknown): value is string =>
  typeof value === "string" && /^#[0-9a-f]{6}$/i.test(value);

/** The track's own colour, or undefined when it has none or a file gave it something that is no colour. */
export const trackColorOf = (track: Pick<TrackModel, "color">): string | undefined =>
  isTrackColor(track.color) ? track.color : undefined;
