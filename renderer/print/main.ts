import "./print.css";
import type { PrintOptions, PrintPageHooks, PrintRenderRequest, ScoreImageOptions } from "@quavrelle/bridge";
import type { SongModel } from "@quavrelle/model";
import { measureContent, renderTabsImage, renderTabsPrint } from "./pages.ts";

/** What the main process calls in this page. */
const hooks: PrintPageHooks = {
  __printRender: asErrors(async (request) => {
    const { root, song, options, untitledName } = await prepare<PrintOptions>(request);
    // A PDF is called what its page is.
    document.title = song.title.trim() || untitledName;
    return renderTabsPrint(root, song, options);
  }),

  __imageRender: asErrors(async (request) => {
    const { root, song, options } = await prepare<ScoreImageOptions>(request);
    root.style.width = `${options.widthPx}px`;
    if (options.caption) {
      const caption = document.createElement("div");
      caption.className = "image-caption";
      caption.textContent = options.caption;
      root.append(caption);
    }
    return renderTabsImage(root, song, options);
  }),

  __imageMeasure: () => measureContent(findRoot()),
};

Object.assign(globalThis, hooks);

const findRoot = () => document.getElementById("print-root");

/**
 * Reads a request and empties the page for it. Waits for the page's fonts, whose widths decide where the
 * music is broken.
 */
async function prepare<Options>(
  request: string,
): Promise<{ root: HTMLElement; song: SongModel; options: Options; untitledName: string }> {
  const {
    modelJson,
    options,
    untitledName = "",
    language = "en",
  } = JSON.parse(request) as PrintRenderRequest<Options>;
  const song = JSON.parse(modelJson) as SongModel;
  const root = findRoot();
  if (!root) throw new Error("#print-root is missing");
  root.replaceChildren();
  root.removeAttribute("style");
  document.documentElement.lang = language;
  await document.fonts.ready;
  return { root, song, options, untitledName };
}

/** Whatever goes wrong reaches the caller as an error. */
function asErrors<Result>(render: (request: string) => Promise<Result>) {
  return async (request: string): Promise<Result> => {
    try {
      return await render(request);
    } catch (error) {
      throw error instanceof Error ? error : new Error(String(error));
    }
  };
}
