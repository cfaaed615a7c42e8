export { flushAutosave, startAutosave, supersedeAutosave } from "./autosave.ts";
export { autosaveSettled } from "./autosave-requests.ts";
export { gpExportFilter, midiExportFilter, safeBaseName, wavExportFilter } from "./documents.ts";
export {
  cancelAudioExport,
  encodeGpExport,
  exportAudio,
  exportGp,
  exportMidi,
  gpVersionAt,
  previewGpExportWarnings,
  whileExporting,
} from "./export.ts";
export { newDocument, openFromDialog, openPath, openSample, songOnItsWay } from "./open.ts";
export {
  askToDiscardRecoveries,
  discardRecoveries,
  dismissRecoveries,
  keepEarlierWorkForLater,
  keepRecoveries,
  listRecoveries,
  restoreEarlierWork,
  restoreRecovery,
} from "./recoveries.ts";
export { saveOpenDocument, saveToFile, saveToNewFile } from "./save.ts";
export { addRecentFile, loadRecentFiles, showClientSong, showDocument } from "./show-document.ts";
export {
  askBeforeClosing,
  cancelUnsaved,
  closeAfterExports,
  closeDocument,
  closeWindow,
  discardUnsaved,
  saveUnsaved,
  stayOpen,
} from "./unsaved-changes.ts";
