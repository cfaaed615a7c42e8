export { audioRenderRequest, cancelAudioExport, exportAudio, exportGp, exportMidi } from "./export.ts";
export { newDocument } from "./new-document.ts";
export { openFromDialog, openPath, openSample } from "./open.ts";
export { addRecentFile, loadRecentFiles } from "./recent-files.ts";
export {
  discardAllRecoveries,
  dismissRecoveries,
  keepNewerWorkForLater,
  restoreNewerWork,
  restoreRecovery,
} from "./recovery.ts";
export { saveToFile, saveToNewFile } from "./save.ts";
export { showDocument } from "./show-document.ts";
export {
  askBeforeClosing,
  cancelUnsaved,
  closeDocument,
  discardUnsaved,
  saveUnsaved,
} from "./unsaved-changes.ts";
