export { PdfExportDialog, type PdfExportDialogProps } from "./pdf-export-dialog.tsx";
export { exportPdf, printPdf } from "./print-jobs.ts";
