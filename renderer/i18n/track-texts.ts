import type { MessageKey, Translator } from "@quavrelle/i18n";
import { isTrackColor, type TrackModel, type TrackPresetId, tuningNoteNames } from "@quavrelle/model";

/** The colours to choose from; the style variables `--qv-track-1` to `--qv-track-10` hold the same ones. */
export const TRACK_COLOR_PALETTE: readonly string[] = [
  "#3a5a8c",
  "#b5492f",
  "#3f7f57",
  "#8a6d1f",
  "#6d4f8c",
  "#2f7a80",
  "#a04468",
  "#7a5b3a",
  "#4f6272",
  "#6b7a2f",
];

/** The colour that the theme gives to the tracks at this place. */
export const trackColorVar = (trackIndex: number): string =>
  `var(--qv-track-${(trackIndex % TRACK_COLOR_PALETTE.length) + 1})`;

/** The track's own colour, or that of its place. */
export const trackColor = (trackIndex: number, color: string | undefined): string =>
  isTrackColor(color) ? color : trackColorVar(trackIndex);

/** The track's name, or its number where it has none. */
export const trackLabel = ({ t }: Translator, track: TrackModel, trackIndex: number): string =>
  track.name || t("panel.left.trackFallback", { number: trackIndex + 1 });

/** The open strings from the highest to the lowest: "E4 B3 G3 D3 A2 E2"; a dash without any. */
export const tuningToLabel = (tuning: readonly number[]): string =>
  tuningNoteNames(tuning, "highToLow").join(" ") || "—";

/** What a new track of each preset is called. */
export const TRACK_PRESET_LABEL_KEYS: Readonly<Record<TrackPresetId, MessageKey>> = {
  standard: "music.trackPreset.standard",
  dropD: "music.trackPreset.dropD",
  sevenString: "music.trackPreset.sevenString",
  bass: "music.trackPreset.bass",
  drums: "music.trackPreset.drums",
  piano: "music.trackPreset.piano",
  grandPiano: "music.trackPreset.grandPiano",
};
