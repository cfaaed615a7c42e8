export { nextBarFillIssue, prevBarFillIssue } from "./bar-fill-navigation.ts";
export { BottomPanel, type BottomPanelProps } from "./bottom-panel.tsx";
export { InputPalette, type InputPaletteProps, type NoteCapture } from "./input-palette.tsx";
export { describeIssue, formatIssueLocation } from "./issue-texts.ts";
export { LeftPanel, type LeftPanelProps } from "./left-panel.tsx";
export { PlayerControls, type PlayerControlsProps } from "./player-controls.tsx";
export { type CaptureStatus, StatusBar, type StatusBarProps } from "./status-bar.tsx";
