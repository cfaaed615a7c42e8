import {
  type ImageRenderResult,
  ipcChannels,
  type PdfRequest,
  type PrintOptions,
  type PrintRenderRequest,
  type PrintRenderResult,
  type PrintResult,
  type ScoreImageOptions,
} from "@quavrelle/bridge";
import type { HiddenPage, PdfOptions, Shell, ShellWindow } from "@quavrelle/shell/api";
import type { DocumentChannels } from "../channels/channels.ts";
import type { SaveDialog } from "../channels/file-channels.ts";
import { writeInTurn } from "../files/atomic-write.ts";
import { forUser } from "../files/refusals.ts";
import { mainTexts, mainTranslator } from "../locale.ts";
import { forwardRendererConsole } from "../log.ts";
import { type Pdf, PdfDrafts } from "./pdf-drafts.ts";

export const registerPdfHandlers = (
  { answer, listen }: DocumentChannels,
  shell: Shell,
  saveDialog: SaveDialog,
): void => {
  let drafts: PdfDrafts | null = null;
  const openDrafts = () => {
    drafts ??= new PdfDrafts(
      () => openPrintPage(shell),
      (page, request, givenUp) => renderPdf(shell, page, request, givenUp),
    );
    return drafts;
  };
  listen(ipcChannels.pdfPrepare, (request) => {
    if (request) {
      openDrafts().begin(request);
    } else {
      drafts?.end();
      drafts = null;
    }
  });
  answer(ipcChannels.pdfExport, async (request, window) => {
    const { bytes, pageCount } = await openDrafts().take(request);
    const chosen = await saveDialog(window, {
      defaultPath: `${request.defaultBaseName}.pdf`,
      filters: [{ name: "PDF", extensions: ["pdf"] }],
    });
    if (chosen) await forUser(chosen.path, () => writeInTurn(chosen.path, bytes));
    return { path: chosen?.path ?? null, pageCount };
  });
  answer(ipcChannels.pdfPrint, async (request, window) =>
    printToOs(shell, window, request, await openDrafts().take(request)),
  );
};

/** Engraves the song as a PDF. Fails when the PDF doesn't have the pages that were engraved. */
const renderPdf = async (
  shell: Shell,
  page: HiddenPage,
  { modelJson, options, defaultBaseName }: PdfRequest,
  givenUp: AbortSignal,
): Promise<Pdf> => {
  const result = await renderModel(page, { modelJson, options, untitledName: defaultBaseName });
  givenUp.throwIfAborted();
  const bytes = await page.printToPdf(printToPdfOptions(options, result));
  const pageCount = countPdfPages(bytes);
  if (pageCount !== result.pages) {
    const message = `PDF page count does not match the layout: engraved ${result.pages} but the PDF has ${pageCount}`;
    shell.log.error(`[pdf] ${message}`);
    throw new Error(message);
  }
  return { bytes, pageCount };
};

/** Prints the very pages that the PDF would have. Dismissing the dialog is no failure. */
const printToOs = async (
  shell: Shell,
  window: ShellWindow,
  { defaultBaseName, options }: PdfRequest,
  { bytes }: Pdf,
): Promise<PrintResult> => {
  const job = { title: defaultBaseName, pdf: bytes, ...paperOf(options) };
  const { ok, reason } = await window.print(job);
  if (ok) return { canceled: false };
  if (reason === "Print job canceled") {
    shell.log.info("[pdf] print canceled by the user");
    return { canceled: true };
  }
  shell.log.error(`[pdf] print failed: ${reason}`);
  throw new Error(reason === "No printer" ? mainTexts().noPrinter : reason || mainTexts().notPrinted);
};

const inches = (millimetres: number) => millimetres / 25.4;

const pageNumberFooter =
  '<div style="width:100%;text-align:center;font-size:9px;color:#333">' +
  '<span class="pageNumber"></span> / <span class="totalPages"></span></div>';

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

const pageSizes: Readonly<Record<PrintOptions["paper"], PdfOptions["pageSize"]>> = {
  a4: "A4",
  letter: "Letter",
};

/** The paper that the user chose; what is none of the sizes is A4. */
const paperOf = ({ paper, landscape }: PrintOptions) => ({
  pageSize: Object.hasOwn(pageSizes, paper) ? pageSizes[paper] : "A4",
  landscape: landscape === true,
});

/** Counts the page objects of a PDF; the page tree, "/Type /Pages", is none. */
export const countPdfPages = (bytes: Uint8Array): number =>
  Buffer.from(bytes.buffer, bytes.byteOffset, bytes.byteLength)
    .toString("latin1")
    .match(/\/Type\s*\/Page(?![A-Za-z])/g)?.length ?? 0;

/** A picture of some bars, as AI clients get it. */
export interface ScoreImage {
  /** The PNG's bytes in base64. */
  base64: string;
  width: number;
  height: number;
  byteLength: number;
  partials: number;
}

const imageWidth = 1400;
const heightLimit = 6000;
const settleLimit = 5000;
/** Makes a staff at scale 1 readable in a picture of this width. */
const scaleFactor = 1.69;

/** Draws bars of the song as one picture, 1400 pixels wide on every display. Fails when it would be too tall. */
export const renderScoreImage = (
  shell: Shell,
  modelJson: string,
  options: Omit<ScoreImageOptions, "widthPx">,
): Promise<ScoreImage> =>
  withPrintPage(shell, async (page) => {
    const request = {
      modelJson,
      options: { ...options, scale: clampScale(options.scale) * scaleFactor, widthPx: imageWidth },
    };
    const rendered = await callRenderHook<ImageRenderResult, ScoreImageOptions>(
      page,
      "__imageRender",
      request,
      "Rendering the score image timed out",
    );
    const settled = await withTimeout(
      page.settled().then(() => page.callHook<{ height: number }>("__imageMeasure")),
      settleLimit,
      "Timed out waiting for the score image layout to settle (no render frames advanced)",
    );
    const measured = Math.max(settled.height, rendered.height);
    if (measured > heightLimit)
      throw new Error(
        `The score image is too tall (${measured}px, limit ${heightLimit}px). ` +
          "Narrow the bar range, or use trackIndex to render a single track.",
      );
    const height = clampHeight(measured);
    const png = await page.capturePng(imageWidth, height);
    return {
      base64: Buffer.from(png).toString("base64"),
      width: imageWidth,
      height,
      byteLength: png.byteLength,
      partials: rendered.partials,
    };
  });

const clampScale = (scale: number): number =>
  Number.isFinite(scale) ? Math.min(2, Math.max(0.5, scale)) : 1;

const clampHeight = (height: number): number => Math.min(heightLimit, Math.max(1, Math.ceil(height)));

const openPrintPage = async (shell: Shell): Promise<HiddenPage> => {
  const page = await shell.createHiddenPage("app://bundle/print.html");
  forwardRendererConsole(page, shell.log);
  return page;
};

/** Runs a job on a print page of its own, and ends the page whatever comes of it. */
const withPrintPage = async <T>(shell: Shell, job: (page: HiddenPage) => Promise<T>): Promise<T> => {
  const page = await openPrintPage(shell);
  try {
    return await job(page);
  } finally {
    page.destroy();
  }
};

/** For a page that hangs. Long songs take their time, and more of it on a slow computer. */
const renderLimit = ({ modelJson }: { modelJson: string }): number => 30_000 + modelJson.length / 20;

/** Lays the song out on the page and gives what the page reports. */
const callRenderHook = <Result, Options>(
  page: HiddenPage,
  hook: "__printRender" | "__imageRender",
  request: PrintRenderRequest<Options>,
  lateMessage: string,
): Promise<Result> => {
  const spoken = JSON.stringify({ ...request, language: mainTranslator().locale });
  return withTimeout(page.callHook<Result>(hook, spoken), renderLimit(request), lateMessage);
};

const renderModel = (
  page: HiddenPage,
  request: PrintRenderRequest<PrintOptions>,
): Promise<PrintRenderResult> => callRenderHook(page, "__printRender", request, mainTexts().tookTooLong);

/** Settles as the promise does, or fails with the message after so many milliseconds. */
export const withTimeout = async <T>(promise: Promise<T>, limit: number, message: string): Promise<T> => {
  let timer: NodeJS.Timeout | undefined;
  const late = new Promise<never>((_, reject) => {
    timer = setTimeout(() => reject(new Error(message)), limit);
  });
  return Promise.race([promise, late]).finally(() => clearTimeout(timer));
};
