/*
 * Ties each channel name to the types of what travels on it, so that both ends can share one
 * table. At run time an entry is just its string; payload and result live in the type alone.
 * `createIpcClient` wraps each entry by its kind, as a request, a notice or a subscription, and
 * the types of the bridge's methods are inferred from here. A new entry therefore also needs its
 * method in the client, or the test that compares the two fails.
 */
import type { Locale } from "@quavrelle/i18n";
import type { MenuActionId, NativeEditCommand } from "./actions.ts";
import type {
  McpControlRequest,
  McpServiceState,
  ToolCancel,
  ToolRequest,
  ToolResponse,
} from "./ai-clients.ts";
import type {
  AutosaveEntry,
  AutosaveWriteRequest,
  ChosenFile,
  FileExportRequest,
  FileExportResult,
  FileReadRequest,
  FileWriteRequest,
  OpenFileRequest,
  RecentFile,
  RecentFileRequest,
  SaveFileRequest,
  SettingValues,
} from "./files.ts";
import type { ManualHelpTopic } from "./manual.ts";
import type { PdfExportResult, PdfRequest, PrintResult } from "./print.ts";
import type { PageUsageEvent, TelemetryControlRequest, TelemetryControlResult } from "./usage.ts";

/**
 * These two symbols exist for the compiler only and have no value at run time, so nothing may read
 * them. They key the phantom properties that tell the kinds apart: a request has a result, a
 * notice has an optional one that can never be set, a push has null. That is why a request or push
 * channel doesn't compile where a notice is expected.
 */
declare const payload: unique symbol;
declare const result: unique symbol;

/** The page asks, the main process answers once; a failure rejects with its message. */
export type RequestChannel<Payload, Result> = string & { [payload]: Payload; [result]: Result };
/** The page tells, nothing comes back. */
export type NoticeChannel<Payload> = string & { [payload]: Payload; [result]?: never };
/** The main process tells one window. */
export type PushChannel<Payload> = string & { [payload]: Payload; [result]: null };

/**
 * Returns the name unchanged. The type arguments must be written out, since the name gives nothing
 * to infer them from, and the cast is a promise that isn't checked: a wrong payload type here goes
 * unnoticed when messages are sent.
 */
const request = <Payload, Result>(name: string) => name as RequestChannel<Payload, Result>;
/**
 * With `void` as payload the client's method can be called without an argument, as in
 * `notifyReady()`; the transport then gets undefined.
 */
const notice = <Payload>(name: string) => name as NoticeChannel<Payload>;
const push = <Payload>(name: string) => name as PushChannel<Payload>;

/** Everything that pages and the main process say to each other: a name, and what travels on it. */
export const ipcChannels = {
  dialogOpenFile: request<OpenFileRequest, ChosenFile | null>("dialog:openFile"),
  dialogSaveFile: request<SaveFileRequest, { path: string } | null>("dialog:saveFile"),
  fileRead: request<FileReadRequest, { bytes: Uint8Array }>("file:read"),
  fileWrite: request<FileWriteRequest, { path: string } | null>("file:write"),
  fileCancelWrite: notice<string>("file:cancelWrite"),
  fileExport: request<FileExportRequest, FileExportResult | null>("file:export"),
  autosaveWrite: request<AutosaveWriteRequest, void>("autosave:write"),
  autosaveList: request<void, AutosaveEntry[]>("autosave:list"),
  autosaveRead: request<string, string | null>("autosave:read"),
  autosaveClear: request<string, void>("autosave:clear"),
  recentList: request<void, RecentFile[]>("recent:list"),
  recentAdd: request<RecentFileRequest, RecentFile[]>("recent:add"),
  settingsGetAll: request<void, SettingValues>("settings:getAll"),
  settingsSet: request<{ key: string; value: unknown }, void>("settings:set"),
  /** A busy window is asked before it closes, as one with unsaved changes is. */
  appSetDirty: request<{ dirty: boolean; isBusy?: boolean; title: string }, void>("app:setDirty"),
  appSetLocale: notice<Locale>("app:setLocale"),
  audioInputSetEnabled: request<boolean, void>("audioInput:setEnabled"),
  /** What will most likely be asked for next; null when nothing will. */
  pdfPrepare: notice<PdfRequest | null>("pdf:prepare"),
  pdfExport: request<PdfRequest, PdfExportResult>("pdf:export"),
  pdfPrint: request<PdfRequest, PrintResult>("pdf:print"),
  menuAction: push<MenuActionId>("menu:action"),
  appReady: notice<void>("app:ready"),
  fileOpenPath: push<string>("file:openPath"),
  windowCloseRequest: push<void>("window:closeRequest"),
  windowCloseConfirm: notice<void>("window:closeConfirm"),
  windowCloseCancel: notice<void>("window:closeCancel"),
  editNative: notice<NativeEditCommand>("edit:native"),
  clipboardWriteText: request<string, void>("clipboard:writeText"),
  clipboardReadText: request<void, string>("clipboard:readText"),
  mcpRequest: push<ToolRequest>("mcp:request"),
  mcpResponse: notice<ToolResponse>("mcp:response"),
  mcpCancel: push<ToolCancel>("mcp:cancel"),
  mcpControl: request<McpControlRequest, McpServiceState>("mcp:control"),
  mcpExportExtension: request<void, { path: string } | null>("mcp:exportExtension"),
  telemetryRecord: notice<PageUsageEvent>("telemetry:record"),
  telemetryCountEdit: notice<void>("telemetry:countEdit"),
  telemetryControl: request<TelemetryControlRequest, TelemetryControlResult>("telemetry:control"),
  appOpenManual: notice<ManualHelpTopic>("app:openManual"),
};

/**
 * Taken from the table itself, so renaming or removing an entry breaks the client's lookups at
 * compile time.
 */
export type IpcChannels = typeof ipcChannels;
