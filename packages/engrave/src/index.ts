export { bendValueText } from "./bends/shapes.ts";
export { type TextAdvanceRatios, textWidth } from "./draw.ts";
export { engrave, resolveBarRange } from "./engrave.ts";
export { DEFAULT_ENGRAVE_METRICS, type EngraveMetrics } from "./metrics.ts";
export {
  defaultEngraveOptions,
  type EngraveOptions,
  type LayoutMode,
  pixelsPerSpace,
  sameTabsEngraveSettings,
  type TabsEngraveSettings,
  type TiedNoteDisplay,
  tabsEngraveSettings,
  tabsVisibleTracks,
} from "./options.ts";
export { drawsNoteheads, staffLineGap, stringY } from "./staves.ts";
export type { StaffKind } from "./types/context.ts";
export type {
  AddressBar,
  AddressIndex,
  AddressStaff,
  AddressVoice,
  BeatGeometry,
  EmittedSystem,
  EngravedAddress,
  EngravedDocument,
  EngraveResult,
  EngraveSession,
  EngraveStats,
  HitBar,
  HitBeat,
  HitIndex,
  HitStaff,
  HitStaffBar,
  HitSystem,
} from "./types/document.ts";
export type { UnsupportedItem } from "./types/measured.ts";
export {
  UNSUPPORTED_CODES,
  type UnsupportedCategory,
  type UnsupportedCode,
} from "./unsupported.ts";
