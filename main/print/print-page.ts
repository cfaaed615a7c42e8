import type { PrintOptions, PrintRenderRequest, PrintRenderResult } from "@quavrelle/bridge";
import type { HiddenPage, Shell } from "@quavrelle/shell/api";
import { mainTranslator } from "../locale.ts";
import { forwardRendererConsole } from "../log/log.ts";

const renderLimit = 30_000;

/** Runs a job on a print page of its own, and ends the page whatever comes of it. */
export const withPrintPage = async <T>(shell: Shell, job: (page: HiddenPage) => Promise<T>): Promise<T> => {
  const page = await shell.createHiddenPage("app://bundle/print.html");
  forwardRendererConsole(page, shell.log);
  try {
    return await job(page);
  } finally {
    page.destroy();
  }
};

/** Settles as the promise does, or fails with the message after so many milliseconds. */
export const withTimeout = async <T>(promise: Promise<T>, limit: number, message: string): Promise<T> => {
  let timer: NodeJS.Timeout | undefined;
  const late = new Promise<never>((_, reject) => {
    timer = setTimeout(() => reject(new Error(message)), limit);
  });
  return Promise.race([promise, late]).finally(() => clearTimeout(timer));
};

/** Lays the song out on the page and gives what the page reports. */
export const callRenderHook = <Result, Options>(
  page: HiddenPage,
  hook: "__printRender" | "__imageRender",
  request: PrintRenderRequest<Options>,
  lateMessage: string,
): Promise<Result> => {
  const spoken = JSON.stringify({ ...request, language: mainTranslator().locale });
  return withTimeout(page.callHook<Result>(hook, spoken), renderLimit, lateMessage);
};

export const renderModel = (
  page: HiddenPage,
  request: PrintRenderRequest<PrintOptions>,
): Promise<PrintRenderResult> => callRenderHook(page, "__printRender", request, "PDF generation timed out");
