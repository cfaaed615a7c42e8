export { setPedalboard } from "./boards/board-commands.ts";
export type { PedalboardEdit } from "./boards/board-edits.ts";
export { livePedalboardEntries } from "./boards/live-boards.ts";
export { trackInstrumentAssignments, trackRackRoutes } from "./boards/routes.ts";
export { pedalboardStore } from "./pedalboard-store.ts";
export { resolveSoundDefault } from "./presets/sound-defaults.ts";
export { VOICE_TYPES } from "./presets/stored-presets.ts";
export { AUDIO_BUFFER_MODES } from "./stored-settings.ts";
