/** The help topics, each with its page in the online manual and the anchor there. */
export const MANUAL_PAGES = {
  bend: "techniques/bend-and-whammy#bend",
  whammy: "techniques/bend-and-whammy#whammy",
  "time-key": "bars-structure/time-key-tempo#time-and-key",
  tuning: "tracks/tuning-and-capo#change-tuning",
  "track-properties": "tracks/adding-tracks#track-properties",
  pdf: "export/pdf-and-print",
  calibration: "guitar-input/string-calibration#calibrating",
  tuner: "guitar-input/tuner#reading-the-tuner",
  record: "guitar-input/realtime-recording#reading-the-dialog",
  "settings-general": "settings/general",
  "settings-display": "settings/display",
  "settings-audio": "settings/audio",
  "settings-integration": "settings/integration",
  "settings-shortcuts": "settings/shortcuts",
  "mcp-clients": "ai/connecting#other-clients",
} as const;

/**
 * Made from the table's keys, so a topic without a page does not compile, and a new entry above is
 * a new topic with no change here. A value is the key, such as "tuner", not its path:
 * `openManualTopic` hands that key to the bridge.
 */
export type ManualHelpTopic = keyof typeof MANUAL_PAGES;
