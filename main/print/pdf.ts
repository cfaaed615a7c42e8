import type { PdfRequest, PrintOptions, PrintRenderResult } from "@quavrelle/bridge";
import type { PdfOptions, Shell } from "@quavrelle/shell/api";
import { renderModel, withPrintPage } from "./print-page.ts";

const inches = (millimetres: number) => millimetres / 25.4;

const pageNumberFooter =
  '<div style="width:100%;text-align:center;font-size:9px;color:#333">' +
  '<span class="pageNumber"></span> / <span class="totalPages"></span></div>';

/** The paper that the user chose; whatever is not Letter is A4. */
export const paperOf = ({ paper, landscape }: PrintOptions) => ({
  pageSize: paper === "letter" ? ("Letter" as const) : ("A4" as const),
  landscape: landscape === true,
});

/** Page numbers come from the PDF writer only where the song prints no footer of its own. */
export const printToPdfOptions = (
  options: PrintOptions,
  { printsEngraveFooter }: Pick<PrintRenderResult, "printsEngraveFooter">,
): PdfOptions => ({
  ...paperOf(options),
  margins: { top: inches(15), bottom: inches(15), left: inches(12), right: inches(12) },
  ...(options.includePageNumbers === true &&
    !printsEngraveFooter && { header: "<span></span>", footer: pageNumberFooter }),
});

/** Counts the page objects of a PDF; the page tree, "/Type /Pages", is none. */
export const countPdfPages = (bytes: Uint8Array): number =>
  Buffer.from(bytes.buffer, bytes.byteOffset, bytes.byteLength)
    .toString("latin1")
    .match(/\/Type\s*\/Page(?![A-Za-z])/g)?.length ?? 0;

/** Engraves the song as a PDF. Fails when the PDF doesn't have the pages that were engraved. */
export const renderPdf = (
  shell: Shell,
  { modelJson, options, defaultBaseName }: PdfRequest,
): Promise<{ bytes: Uint8Array; pageCount: number }> =>
  withPrintPage(shell, async (page) => {
    const result = await renderModel(page, { modelJson, options, untitledName: defaultBaseName });
    const bytes = await page.printToPdf(printToPdfOptions(options, result));
    const pageCount = countPdfPages(bytes);
    if (pageCount !== result.pages) {
      const message = `PDF page count does not match the layout: engraved ${result.pages} but the PDF has ${pageCount}`;
      shell.log.error(`[pdf] ${message}`);
      throw new Error(message);
    }
    return { bytes, pageCount };
  });
