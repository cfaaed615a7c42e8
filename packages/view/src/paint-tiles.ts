import { type PaintTarget, themeKey, visibleSystemRange } from "@quavrelle/paint";
import type { TileCache } from "./tile-cache.ts";
import { bitmapSize, type RasterContext, rasterizeTile } from "./tile-rasterizer.ts";
import { systemTiles, TILE_HEIGHT, TILE_WIDTH, tileKey } from "./tiles.ts";

export interface TiledPaint extends RasterContext {
  /** The visible rectangle of the document, and how the document lands on the target. */
  readonly view: PaintTarget;
  readonly cache: TileCache<ImageBitmap>;
  readonly target: CanvasRenderingContext2D;
  readonly tileHeight?: number;
  readonly tileWidth?: number;
}

/** What one paint did. */
export interface TilePaintReport {
  readonly systems: number;
  readonly tiles: number;
  /** Tiles painted anew; the others came from the cache. */
  readonly rasterized: number;
  readonly blitted: number;
}

/**
 * Paints the visible part of a document from tiles, of which only those missing in the cache are drawn.
 * Tiles begin and end on whole device pixels and are copied one to one: no seams, no blurred lines.
 */
export function paintDocumentTiled(paint: TiledPaint): TilePaintReport {
  const { document, theme, cache, target } = paint;
  const { clip, transform } = paint.view;
  const ratio = transform.scale;
  const wholePixels = (length: number) => Math.ceil(length * ratio) / ratio;
  const tileHeight = wholePixels(paint.tileHeight ?? TILE_HEIGHT);
  const tileWidth = wholePixels(paint.tileWidth ?? TILE_WIDTH);

  const range = visibleSystemRange(document.systems, clip.y, clip.y + clip.height);
  const visible = document.systems.slice(range.begin, range.end).flatMap((system) =>
    systemTiles(system, ratio, tileHeight, tileWidth, document.documentSize.width)
      .filter((tile) => {
        const top = system.y + tile.top;
        return (
          top < clip.y + clip.height &&
          top + tile.height > clip.y &&
          tile.left < clip.x + clip.width &&
          tile.left + tile.width > clip.x
        );
      })
      .map((tile) => ({ system, tile })),
  );
  cache.fitViewport(visible.reduce((sum, { tile }) => sum + bitmapSize(tile, ratio).bytes, 0));

  const key = themeKey(theme);
  let rasterized = 0;
  target.save();
  try {
    target.resetTransform();
    for (const { system, tile } of visible) {
      const name = tileKey(system, tile, ratio, key);
      let bitmap = cache.get(name);
      if (!bitmap) {
        const painted = rasterizeTile(paint, system, tile, ratio);
        bitmap = painted.bitmap;
        cache.set(name, bitmap, painted.bytes);
        rasterized += 1;
      }
      // The system's own corner is rounded once, so that its tiles keep their places to each other.
      const x = Math.round(transform.x * ratio) + Math.round(tile.left * ratio);
      const y = Math.round((system.y + transform.y) * ratio) + Math.round(tile.top * ratio);
      target.drawImage(bitmap, x, y);
    }
  } finally {
    target.restore();
  }
  return { systems: range.end - range.begin, tiles: visible.length, rasterized, blitted: visible.length };
}
