export {
  autosaveSettled,
  discardAllRecoveries,
  dismissRecoveries,
  flushAutosave,
  keepNewerWorkForLater,
  keepUnsavedWork,
  listRecoveries,
  restoreNewerWork,
  restoreRecovery,
} from "./autosave.ts";
export { gpExportFilter, safeBaseName } from "./documents.ts";
export {
  audioRenderRequest,
  cancelAudioExport,
  encodeGpExport,
  exportAudio,
  exportGp,
  exportMidi,
  previewGpExportWarnings,
} from "./export.ts";
export { newDocument, openFromDialog, openPath, openSample } from "./open.ts";
export {
  askBeforeClosing,
  cancelUnsaved,
  closeDocument,
  discardUnsaved,
  saveOpenDocument,
  saveToFile,
  saveToNewFile,
  saveUnsaved,
} from "./save.ts";
export { addRecentFile, loadRecentFiles, showDocument } from "./show-document.ts";
