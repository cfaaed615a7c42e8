export { BottomPanel } from "./bottom-panel.tsx";
export { Inspector } from "./inspector/inspector.tsx";
export { InputPalette } from "./palette.tsx";
export { StatusBar } from "./status-bar.tsx";
export { Toolbar } from "./toolbar.tsx";
export { LeftPanel } from "./tracks.tsx";
