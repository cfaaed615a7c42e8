import type { PrintOptions } from "@quavrelle/bridge";
import type { MessageKey } from "@quavrelle/i18n";
import { exportPdf, printPdf } from "../../dialogs/export/index.ts";
import { scoreStore } from "../../editing/index.ts";
import { getTranslator } from "../../i18n/index.ts";
import { pdfPreferencesOf, uiSettingsStore } from "../../settings/index.ts";
import { closeDialog, openDialog } from "../dialogs.ts";
import { detailOf } from "../errors.ts";
import { windowStore } from "../window-store.ts";

export function openPrintDialog(): void {
  windowStore.setState({ printError: null });
  openDialog("pdf");
}

/** While a job runs, the dialog stays: there is nothing else to tell how it goes. */
export function closePrintDialog(): void {
  if (!windowStore.getState().isPrinting) closeDialog();
}

export const exportToPdf = (options: PrintOptions): Promise<void> =>
  runJob(options, "[pdf] export failed:", "app.error.pdfExportFailed", async () => {
    const { path, pageCount } = await exportPdf(scoreStore.getState().model, options);
    if (path !== null) console.info(`[pdf] exported to ${path} (${pageCount} pages)`);
    return path !== null;
  });

export const printOnPaper = (options: PrintOptions): Promise<void> =>
  runJob(options, "[pdf] print failed:", "app.error.printFailed", async () => {
    const { canceled } = await printPdf(scoreStore.getState().model, options);
    return !canceled;
  });

/** Runs a job of the dialog, which closes when the job gives true and shows what went wrong. */
async function runJob(
  options: PrintOptions,
  log: string,
  errorKey: MessageKey,
  job: () => Promise<boolean>,
): Promise<void> {
  uiSettingsStore.setPdfPreferences(pdfPreferencesOf(options));
  windowStore.setState({ isPrinting: true, printError: null });
  try {
    const isDone = await job();
    // A file that the system opened meanwhile has closed the dialog, and another one may stand there now.
    if (isDone && windowStore.getState().dialog === "pdf") closeDialog();
  } catch (error) {
    console.error(log, error);
    windowStore.setState({ printError: getTranslator().t(errorKey, { detail: detailOf(error) }) });
  } finally {
    windowStore.setState({ isPrinting: false });
  }
}
