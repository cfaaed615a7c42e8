import type { PageResponse } from "../api.ts";
import type { Session } from "./cdp.ts";

/** Where pages believe they come from. The name can never exist, and no request for it leaves the browser. */
export const ORIGIN = "https://app.quavrelle.invalid";
/** One empty page, for what the program's pages may not do. */
export const CLIPBOARD_ORIGIN = "https://clipboard.quavrelle.invalid";

/** The address as the host knows it; foreign ones stay as they are. */
export const publicUrl = (url: string): string =>
  url.startsWith(`${ORIGIN}/`) ? `app://bundle${url.slice(ORIGIN.length)}` : url;

/** The address as the browser knows it. Throws for anything but `app://`. */
export const privateUrl = (url: string): string => {
  const { protocol, pathname, search, hash } = new URL(url);
  if (protocol !== "app:") throw new Error(`Not one of the program's own pages: ${url}`);
  return ORIGIN + (pathname || "/") + search + hash;
};

/** Answers a request of a page on the program's origin, by path and asking frame; null leaves it to the next. */
export type Answerer = (path: string, frameId: string) => Promise<PageResponse> | null;

/** A message to the browser may hold about 100 MB, and grows by a third on its way. */
const LARGEST_BODY = 50_000_000;

/**
 * Answers every request that any page or worker of this browser makes. Nothing but the program's own
 * origins is answered, so no page reaches the network.
 */
export const serveOrigin = async (browser: Session, answerers: readonly Answerer[]): Promise<void> => {
  const answer = async (url: string, frameId: string): Promise<PageResponse | null> => {
    if (url === `${CLIPBOARD_ORIGIN}/`) return { status: 200, type: "text/html", body: "" };
    if (!url.startsWith(`${ORIGIN}/`)) return null;
    const path = url.slice(ORIGIN.length);
    // The browser asks for it by itself; windows have their icon already.
    if (path === "/favicon.ico") return { status: 204, type: "image/png", body: "" };
    for (const answerer of answerers) {
      const response = answerer(path, frameId);
      if (response) return await response;
    }
    return { status: 404, type: "text/plain", body: "Not Found" };
  };

  browser.on("Fetch.requestPaused", async ({ requestId, request, resourceType, frameId }) => {
    const response = await answer(request.url, frameId).catch((error) => {
      console.error(`[shell] no answer for ${request.url}:`, error);
      return null;
    });
    const body = Buffer.from((response?.body ?? "") as Uint8Array);
    const reply =
      response && body.length <= LARGEST_BODY
        ? browser.send("Fetch.fulfillRequest", {
            requestId,
            responseCode: response.status,
            responseHeaders: [{ name: "Content-Type", value: response.type }],
            body: body.toString("base64"),
          })
        : browser.send("Fetch.failRequest", {
            requestId,
            // An aborted document leaves the page where it is.
            errorReason: resourceType === "Document" ? "Aborted" : "BlockedByClient",
          });
    // Fails when the page has gone meanwhile.
    await reply.catch(() => {});
  });
  await browser.send("Fetch.enable", { patterns: [{ urlPattern: "*" }] });
};
