export { exportGpViaDialog, previewGpExportWarnings } from "./export-gp.ts";
export { connectGuitarPro, type GuitarPro } from "./guitar-pro.ts";
export { safeBaseName } from "./names.ts";
export { type OpenedDocument, openDocumentFromPath, openDocumentViaDialog } from "./open.ts";
export { UnsavableDocumentError } from "./save.ts";
export { saveBeforeClosing, saveOpenDocument, savesSettled } from "./save-open-document.ts";
