import type { ImageRenderResult, ScoreImageOptions } from "@quavrelle/bridge";
import { defaultEngraveOptions, type EngraveOptions, engrave, tabsVisibleTracks } from "@quavrelle/engrave";
import type { SongModel } from "@quavrelle/model";
import { renderContinuousSvg } from "@quavrelle/paint";
import { appendDrawing, printMetrics, printPaintTheme } from "./drawings.ts";

/** The wanted bars as indexes, cut to those that the song has; undefined for a song without bars. */
export function imageBarRange(
  { masterBars }: Pick<SongModel, "masterBars">,
  startBar: number,
  barCount: number,
): EngraveOptions["barRange"] {
  const lastBar = masterBars.length - 1;
  if (lastBar < 0) return undefined;
  const firstBar = Math.min(Math.max(0, Number.isFinite(startBar) ? Math.floor(startBar) - 1 : 0), lastBar);
  const count = Number.isFinite(barCount) ? Math.max(1, Math.floor(barCount)) : 1;
  return { firstBar, lastBar: Math.min(firstBar + count - 1, lastBar) };
}

export function imageEngraveOptions(song: SongModel, options: ScoreImageOptions): EngraveOptions {
  const barRange = imageBarRange(song, options.startBar, options.barCount);
  return defaultEngraveOptions({
    width: options.widthPx,
    scale: options.scale,
    visibleTracks: tabsVisibleTracks(song, options.tracks),
    ...(barRange && { barRange }),
    metrics: printMetrics(),
  });
}

/** The size of everything placed in the root; nothing without it. */
export const measureContent = (root: Element | null): { width: number; height: number } => ({
  width: Math.ceil(root?.scrollWidth ?? 0),
  height: Math.ceil(root?.scrollHeight ?? 0),
});

/** Places some bars of the song as one drawing of fixed width. */
export function renderTabsImage(
  root: Element,
  song: SongModel,
  options: ScoreImageOptions,
): ImageRenderResult {
  const { document } = engrave(song, imageEngraveOptions(song, options));
  const svg = renderContinuousSvg(document, { theme: printPaintTheme });
  appendDrawing(root, "image-surface", svg, 0).style.width = `${options.widthPx}px`;
  return { partials: document.systems.length, ...measureContent(root) };
}
