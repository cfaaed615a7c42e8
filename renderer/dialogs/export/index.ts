export { ExportGpDialog, type ExportGpDialogProps } from "./export-gp-dialog.tsx";
export { ExportProgressDialog, type ExportProgressDialogProps } from "./export-progress-dialog.tsx";
export { PdfExportDialog, type PdfExportDialogProps } from "./pdf-export-dialog.tsx";
export { exportPdf, printPdf } from "./print-jobs.ts";
