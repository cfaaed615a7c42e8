import {
  getIpcClient,
  type PdfExportResult,
  type PdfRequest,
  type PrintOptions,
  type PrintResult,
} from "@quavrelle/bridge";
import type { SongModel } from "@quavrelle/model";
import { safeBaseName } from "../../editing/index.ts";

const requestFor = (song: SongModel, options: PrintOptions): PdfRequest => ({
  modelJson: JSON.stringify(song),
  options,
  defaultBaseName: safeBaseName(song.title),
});

/** Writes the song as a PDF where the user chooses; without a path when they cancel. */
export const exportPdf = (song: SongModel, options: PrintOptions): Promise<PdfExportResult> =>
  getIpcClient().pdf.export(requestFor(song, options));

/** Prints the song through the system's own dialog. */
export const printPdf = (song: SongModel, options: PrintOptions): Promise<PrintResult> =>
  getIpcClient().pdf.print(requestFor(song, options));
