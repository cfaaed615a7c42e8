import type { MessageKey } from "@quavrelle/i18n";
import type { TrackPresetId } from "@quavrelle/model";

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
