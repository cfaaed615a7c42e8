import { getIpcClient, type PdfRequest, type PrintOptions } from "@quavrelle/bridge";
import type { MessageKey } from "@quavrelle/i18n";
import type { SongModel } from "@quavrelle/model";
import { safeBaseName } from "../../editing/index.ts";

/** A way for the score to leave the program on pages. */
export interface PrintJob {
  /** False when the user cancelled. */
  readonly run: (song: SongModel, options: PrintOptions) => Promise<boolean>;
  readonly log: string;
  readonly errorKey: MessageKey;
}

const requestFor = (song: SongModel, options: PrintOptions): PdfRequest => ({
  modelJson: JSON.stringify(song),
  options,
  defaultBaseName: safeBaseName(song.title),
});

/** Writes the song as a PDF where the user chooses. */
export const exportToPdf: PrintJob = {
  run: async (song, options) => {
    const { path, pageCount } = await getIpcClient().pdf.export(requestFor(song, options));
    if (path !== null) console.info(`[pdf] exported to ${path} (${pageCount} pages)`);
    return path !== null;
  },
  log: "[pdf] export failed:",
  errorKey: "app.error.pdfExportFailed",
};

/** Prints the song through the system's own dialog. */
export const printOnPaper: PrintJob = {
  run: async (song, options) => !(await getIpcClient().pdf.print(requestFor(song, options))).canceled,
  log: "[pdf] print failed:",
  errorKey: "app.error.printFailed",
};
