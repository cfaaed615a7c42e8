import type { ImageRenderResult, ScoreImageOptions } from "@quavrelle/bridge";
import type { Shell } from "@quavrelle/shell/api";
import { callRenderHook, withPrintPage, withTimeout } from "./print-page.ts";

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

const clampScale = (scale: number): number =>
  Number.isFinite(scale) ? Math.min(2, Math.max(0.5, scale)) : 1;

const clampHeight = (height: number): number => Math.min(heightLimit, Math.max(1, Math.ceil(height)));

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
