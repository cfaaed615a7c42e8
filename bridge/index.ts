export {
  actionKeys,
  actionLabel,
  actionLabelKey,
  actionShortcut,
  isActionAllowed,
  isMenuKey,
  isRepeated,
  MENU_ACTION_IDS,
  type MenuActionId,
  type NativeEditCommand,
} from "./actions.ts";
export {
  type McpControlError,
  type McpControlRequest,
  type McpServiceState,
  type ScoreImageRender,
  type ScoreImageRequest,
  type ScoreImageScope,
  type ToolCancel,
  type ToolErrorDetail,
  type ToolPayload,
  type ToolRequest,
  type ToolResponse,
  toolChoices,
  type WindowTool,
} from "./ai-clients.ts";
export { ipcChannels, type NoticeChannel, type PushChannel, type RequestChannel } from "./channels.ts";
export type { IpcClient } from "./client.ts";
export { comboParts, formatCombo, isApplePlatform, runtimePlatform } from "./combos.ts";
export type {
  AutosaveEntry,
  FileFilter,
  FileWriteRequest,
  RecentFile,
  RecentFileRequest,
  SettingsFile,
  SettingValues,
  StartPageFacts,
} from "./files.ts";
export { MANUAL_PAGES, type ManualHelpTopic } from "./manual.ts";
export { getIpcClient, hasManual, makerSite, openManualTopic, shortPath } from "./page.ts";
export { recordUsage, recordUsageOnce, startEditCounting } from "./page-usage.ts";
export type {
  ImageRenderResult,
  PdfExportResult,
  PdfPreferences,
  PdfRequest,
  PrintOptions,
  PrintPageHooks,
  PrintRenderRequest,
  PrintRenderResult,
  PrintResult,
  ScoreImageOptions,
} from "./print.ts";
export type { TelemetryControlRequest, TelemetryControlResult, UsageEvent } from "./usage.ts";
export { APP_VERSION, PRODUCT_NAME } from "./version.ts";
