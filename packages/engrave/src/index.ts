export { bendValueText } from "./bends/shapes.ts";
export { type TextAdvanceRatios, textWidth } from "./draw.ts";
export { engrave } from "./engrave.ts";
export { drawingHash, Hash } from "./hash.ts";
export { DEFAULT_ENGRAVE_METRICS, type EngraveMetrics } from "./metrics.ts";
export {
  defaultEngraveOptions,
  type EngraveOptions,
  sameTabsEngraveSettings,
  type TabsEngraveSettings,
  tabsEngraveSettings,
  tabsVisibleTracks,
} from "./options.ts";
export { printContentBox, printEngraveOptions, printedStaffHeight, USUAL_PRINT_SCALE } from "./paper.ts";
export type {
  AddressIndex,
  AddressStaff,
  AddressVoice,
  BeatGeometry,
  EngravedAddress,
  EngravedDocument,
  EngraveResult,
  EngraveStats,
  HitBar,
  HitIndex,
  HitStaff,
  HitStaffBar,
  HitSystem,
} from "./types/document.ts";
export type { UnsupportedCategory, UnsupportedItem } from "./types/measured.ts";
