export { ExportGpDialog } from "./export-gp-dialog.tsx";
export { ExportProgressDialog } from "./export-progress-dialog.tsx";
export { PdfExportDialog } from "./pdf-export-dialog.tsx";
