export { resolvePaintTheme } from "./element-theme.ts";
export {
  fretBufferAnchor,
  isInsideScoreContent,
  type OverlayRect,
  systemDocumentRect,
  type TabsOverlayGeometry,
  tabsOverlayGeometry,
} from "./overlay-geometry.ts";
export { createTabsSequenceVisual, type PlaybackCursor, type SequenceVisual } from "./playback-cursor.ts";
export { TabView } from "./tab-view.ts";
export { whenIdle } from "./when-idle.ts";
