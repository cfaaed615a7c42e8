export { BottomPanel } from "./bottom-panel.tsx";
export { InputPalette, type NoteCapture } from "./palette/input-palette.tsx";
export { PlayerControls } from "./player-controls.tsx";
export { type CaptureStatus, StatusBar } from "./status-bar.tsx";
export { ToolButton } from "./tool-button.tsx";
export { LeftPanel } from "./tracks/left-panel.tsx";
export { addPresetTrack, askToDeleteTrack, DeleteTrackDialog } from "./tracks/track-edits.tsx";
export { nextBarFillIssue, prevBarFillIssue } from "./warnings/bar-fill-navigation.ts";
