import type { HiddenPage, PdfOptions, WindowEvents } from "../api.ts";
import type { Browser } from "./browser.ts";
import { forwardConsole } from "./console.ts";
import { Emitter } from "./emitter.ts";
import { privateUrl } from "./origin.ts";

/** In inches. */
const paperSizes = { A4: [210 / 25.4, 297 / 25.4], Letter: [8.5, 11] } as const;

/** Opens a page in a browser without windows, where frames run although nobody looks. */
export const openHiddenPage = async (
  browser: Browser,
  url: string,
  closed: () => void,
): Promise<HiddenPage> => {
  const events = new Emitter<Pick<WindowEvents, "console">>();
  const { targetId } = await browser.session.send("Target.createTarget", { url: "about:blank" });
  const session = await browser.attach(targetId);

  const destroy = () => {
    browser.session.send("Target.closeTarget", { targetId }).catch(() => {});
    closed();
  };

  const evaluate = async (expression: string) => {
    const { result, exceptionDetails } = await session.send("Runtime.evaluate", {
      expression,
      awaitPromise: true,
      returnByValue: true,
    });
    if (!exceptionDetails) return result.value;
    const { value, description = exceptionDetails.text } = exceptionDetails.exception ?? {};
    throw new Error(
      typeof value === "string" ? value : description.split("\n    at ")[0]!.replace(/^\w*Error: /, ""),
    );
  };

  try {
    await forwardConsole(session, (level, text) => events.emit("console", level, text));
    await session.send("Page.enable");
    const loaded = new Promise<void>((resolve) => session.on("Page.loadEventFired", () => resolve()));
    const { errorText } = await session.send("Page.navigate", { url: privateUrl(url) });
    if (errorText) throw new Error(`${url} could not be loaded: ${errorText}`);
    await loaded;
  } catch (error) {
    destroy();
    throw error;
  }

  return {
    callHook: (name, argument) =>
      evaluate(`${name}(${argument === undefined ? "" : JSON.stringify(argument)})`),
    settled: () =>
      evaluate("new Promise((done) => requestAnimationFrame(() => requestAnimationFrame(() => done())))"),
    printToPdf: async ({ pageSize, landscape, margins, header, footer }: PdfOptions) => {
      const [paperWidth, paperHeight] = paperSizes[pageSize];
      const { stream } = await session.send("Page.printToPDF", {
        ...{ paperWidth, paperHeight, landscape, printBackground: true },
        ...{ marginTop: margins.top, marginBottom: margins.bottom },
        ...{ marginLeft: margins.left, marginRight: margins.right },
        displayHeaderFooter: header !== undefined || footer !== undefined,
        headerTemplate: header || "<span></span>",
        footerTemplate: footer || "<span></span>",
        transferMode: "ReturnAsStream",
      });
      const pieces: Buffer[] = [];
      for (let atEnd = false; !atEnd; ) {
        const piece = await session.send("IO.read", { handle: stream!, size: 4 << 20 });
        pieces.push(Buffer.from(piece.data, piece.base64Encoded ? "base64" : "utf8"));
        atEnd = piece.eof;
      }
      await session.send("IO.close", { handle: stream! });
      return new Uint8Array(Buffer.concat(pieces));
    },
    capturePng: async (width, height) => {
      await session.send("Emulation.setDeviceMetricsOverride", {
        ...{ width, height, deviceScaleFactor: 1, mobile: false },
      });
      await evaluate(
        "new Promise((done) => requestAnimationFrame(() => requestAnimationFrame(() => done())))",
      );
      const { data } = await session.send("Page.captureScreenshot", { format: "png" });
      return new Uint8Array(Buffer.from(data, "base64"));
    },
    on: (event, listener) => events.on(event, listener),
    destroy,
  };
};
