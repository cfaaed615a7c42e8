export { engrave } from "./engrave.ts";
export { DEFAULT_ENGRAVE_METRICS, type EngraveMetrics } from "./metrics.ts";
export { defaultEngraveOptions, type EngraveOptions } from "./options.ts";
export {
  sameTabsEngraveSettings,
  type TabsEngraveSettings,
  tabsEngraveSettings,
  tabsVisibleTracks,
} from "./settings.ts";
export type { TextAdvanceRatios } from "./text.ts";
export type {
  AddressBar,
  AddressIndex,
  AddressStaff,
  BeatGeometry,
  EngravedAddress,
  EngravedDocument,
  HitBar,
  HitIndex,
  HitStaff,
  HitStaffBar,
  HitSystem,
} from "./types/document.ts";
export type { EngraveResult, EngraveStats } from "./types/session.ts";
export type { UnsupportedCategory, UnsupportedCode, UnsupportedItem } from "./types/unsupported.ts";
