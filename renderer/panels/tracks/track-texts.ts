import type { Translator } from "@quavrelle/i18n";
import { isTrackColor, type TrackModel, trackKind, tuningNoteNames } from "@quavrelle/model";

const PALETTE_SIZE = 10;

/** The colour that the theme gives to the tracks at this place. */
export const trackColorVar = (trackIndex: number): string =>
  `var(--qv-track-${(trackIndex % PALETTE_SIZE) + 1})`;

/** The track's own colour, or that of its place. */
export const trackColor = (trackIndex: number, color: string | undefined): string =>
  isTrackColor(color) ? color : trackColorVar(trackIndex);

/** The track's name, or its number where it has none. */
export const trackLabel = ({ t }: Translator, track: TrackModel, trackIndex: number): string =>
  track.name || t("panel.left.trackFallback", { number: trackIndex + 1 });

/** The tuning of a string track, and what kind of track any other is. */
export function trackSubLabel({ t }: Translator, track: TrackModel): string {
  if (track.staffOfPrevious) return t("panel.track.sub.extraStaff");
  const kind = trackKind(track);
  return kind === "strings"
    ? tuningNoteNames(track.tuning ?? [], "lowToHigh").join("")
    : t(`panel.track.sub.${kind}`);
}
