export { InputPalette, type NoteCapture } from "./palette/input-palette.tsx";
export { PlayerControls } from "./player-controls.tsx";
export { type CaptureStatus, StatusBar } from "./status-bar.tsx";
export { ToolButton } from "./tool-button.tsx";
export { LeftPanel, type LeftPanelProps } from "./tracks/left-panel.tsx";
export { trackLabel } from "./tracks/track-texts.ts";
export { nextBarFillIssue, prevBarFillIssue } from "./warnings/bar-fill-navigation.ts";
export { BottomPanel } from "./warnings/bottom-panel.tsx";
export { describeIssue } from "./warnings/issue-texts.ts";
