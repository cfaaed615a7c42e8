/*
 * Loads an address in a page of its own and gives the caller a handle to call its functions, print
 * it or take its picture. The page is taken or created first and then attached to; loading,
 * scripts, printing and pictures all go through that one session. Console reports reach those who
 * subscribe on the handle, which comes once the page has loaded.
 */
import type { HiddenPage, PdfOptions, WindowEvents } from "../api.ts";
import type { Browser } from "./browser.ts";
import { forwardConsole } from "./console.ts";
import { evaluate, navigate } from "./drive.ts";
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
  const targetId = await openBlankPage(browser);
  const session = await browser.attach(targetId);

  // Doesn't wait for the browser: if closing fails, as when the browser has ended, the caller
  // still hears that the page is done with.
  const destroy = () => {
    browser.session.send("Target.closeTarget", { targetId }).catch(() => {});
    closed();
  };

  try {
    await Promise.all([
      forwardConsole(session, (level, text) => events.emit("console", level, text)),
      navigate(session, privateUrl(url)),
    ]);
  } catch (error) {
    destroy();
    throw error;
  }

  // Two frames, because the first callback runs before its frame is painted, and the second only
  // after that.
  const settled = () =>
    evaluate(
      session,
      "new Promise((done) => requestAnimationFrame(() => requestAnimationFrame(() => done())))",
    );

  return {
    // The name goes into the expression as it is, the argument as JSON, so only what JSON can hold
    // arrives.
    callHook: (name, argument) =>
      evaluate(session, `${name}(${argument === undefined ? "" : JSON.stringify(argument)})`),
    settled,
    printToPdf: async ({ pageSize, landscape, margins, header, footer }: PdfOptions) => {
      const [paperWidth, paperHeight] = paperSizes[pageSize];
      const { stream } = await session.send("Page.printToPDF", {
        paperWidth,
        paperHeight,
        landscape,
        printBackground: true,
        marginTop: margins.top,
        marginBottom: margins.bottom,
        marginLeft: margins.left,
        marginRight: margins.right,
        displayHeaderFooter: header !== undefined || footer !== undefined,
        headerTemplate: header || "<span></span>",
        footerTemplate: footer || "<span></span>",
        transferMode: "ReturnAsStream",
        // With a tag for every single text it takes twice as long, and the file is three times as large.
        generateTaggedPDF: false,
      });
      const pieces: Buffer[] = [];
      // Reads up to 4 << 20 = 4,194,304 bytes at a time, and decodes each piece by itself before
      // joining them.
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
        width,
        height,
        deviceScaleFactor: 1,
        mobile: false,
      });
      // The page must be laid out and painted in its new size before the picture is taken.
      await settled();
      const { data } = await session.send("Page.captureScreenshot", { format: "png" });
      return new Uint8Array(Buffer.from(data, "base64"));
    },
    on: (event, listener) => events.on(event, listener),
    destroy,
  };
};

/** Browsers whose first page has had its job. */
const begun = new WeakSet<Browser>();

/** A browser without windows starts with a blank page, which is ready sooner than a new one. */
const openBlankPage = async (browser: Browser): Promise<string> => {
  if (!begun.has(browser)) {
    // Marked before the first await, so that two pages opened at the same moment can't both take
    // the blank one.
    begun.add(browser);
    const { targetInfos } = await browser.session.send("Target.getTargets");
    const first = targetInfos.find(({ type }) => type === "page");
    if (first) return first.targetId;
  }
  return (await browser.session.send("Target.createTarget", { url: "about:blank" })).targetId;
};
