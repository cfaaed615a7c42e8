import { ipcChannels, type PdfRequest, type PrintResult } from "@quavrelle/bridge";
import type { Shell, ShellWindow } from "@quavrelle/shell/api";
import type { SaveDialog } from "../channels/file-channels.ts";
import type { DocumentChannels } from "../channels/page-channels.ts";
import { writeInTurn } from "../files/atomic-write.ts";
import { paperOf, renderPdf } from "./pdf.ts";

/** Prints the very pages that the PDF would have. Dismissing the dialog is no failure. */
const printToOs = async (shell: Shell, window: ShellWindow, request: PdfRequest): Promise<PrintResult> => {
  const { bytes } = await renderPdf(shell, request);
  const job = { title: request.defaultBaseName, pdf: bytes, ...paperOf(request.options) };
  const { ok, reason } = await window.print(job);
  if (ok) return { canceled: false };
  if (reason === "Print job canceled") {
    shell.log.info("[pdf] print canceled by the user");
    return { canceled: true };
  }
  shell.log.error(`[pdf] print failed: ${reason}`);
  throw new Error(reason || "Print job failed");
};

export const registerPdfHandlers = (
  { answer }: DocumentChannels,
  shell: Shell,
  saveDialog: SaveDialog,
): void => {
  answer(ipcChannels.pdfExport, async (request, window) => {
    const { bytes, pageCount } = await renderPdf(shell, request);
    const chosen = await saveDialog(window, {
      defaultPath: `${request.defaultBaseName}.pdf`,
      filters: [{ name: "PDF", extensions: ["pdf"] }],
    });
    if (chosen) await writeInTurn(chosen.path, bytes);
    return { path: chosen?.path ?? null, pageCount };
  });
  answer(ipcChannels.pdfPrint, (request, window) => printToOs(shell, window, request));
};
