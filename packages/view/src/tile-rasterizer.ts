import {
  type CanvasContext,
  CanvasPainter,
  type EngravedSystem,
  type PaintableDocument,
  type PaintTheme,
  paintPrimitive,
  segmentOf,
} from "@quavrelle/paint";
import { boundsOf } from "./primitive-bounds.ts";
import { intersectsTile, type Tile, tileOrigin } from "./tiles.ts";

/** An empty drawing surface that becomes a bitmap. */
export interface TileSurface {
  readonly context: CanvasContext;
  transfer(): ImageBitmap;
}

export interface TileRasterizer {
  /** Sizes are device pixels. Throws when the browser gives no surface. */
  createSurface(width: number, height: number): TileSurface;
  close(bitmap: ImageBitmap): void;
}

export const createTileRasterizer = (): TileRasterizer => ({
  createSurface(width, height) {
    const canvas = new OffscreenCanvas(width, height);
    const context = canvas.getContext("2d");
    if (!context) throw new Error(`OffscreenCanvas の 2D コンテキストを取得できない(${width}×${height})`);
    return { context, transfer: () => canvas.transferToImageBitmap() };
  },
  close: (bitmap) => bitmap.close(),
});

export const createPath2D = (data: string): Path2D => new Path2D(data);

/** What tiles are painted from and with. */
export interface RasterContext {
  readonly document: PaintableDocument;
  readonly rasterizer: TileRasterizer;
  readonly createPath: (data: string) => Path2D;
  readonly theme: PaintTheme;
}

/** Device pixels that a length takes up. What exceeds a whole number by a rounding error takes no further one. */
const devicePixels = (length: number, ratio: number): number => Math.max(1, Math.ceil(length * ratio - 1e-6));

/** The size of a tile's bitmap in device pixels, and in memory. */
export function bitmapSize(tile: Tile, ratio: number): { width: number; height: number; bytes: number } {
  const width = devicePixels(tile.width, ratio);
  const height = devicePixels(tile.height, ratio);
  return { width, height, bytes: width * height * 4 };
}

/** Paints one tile at device resolution, its top left corner on the bitmap's. */
export function rasterizeTile(
  { document, rasterizer, createPath, theme }: RasterContext,
  system: EngravedSystem,
  tile: Tile,
  ratio: number,
): { bitmap: ImageBitmap; bytes: number } {
  const { width, height, bytes } = bitmapSize(tile, ratio);
  const surface = rasterizer.createSurface(width, height);
  const painter = new CanvasPainter({
    context: surface.context,
    createPath,
    theme,
    palette: document.palette,
  });
  const top = tileOrigin(system, tile);
  painter.begin(
    { x: tile.left, y: top, width: tile.width, height: tile.height },
    { x: -tile.left, y: -top, scale: ratio },
  );
  try {
    const { segments, offsets } = document.primitives;
    const first = Math.max(0, segmentOf(document.primitives, system.begin));
    for (let at = first; at < segments.length && offsets[at]! < system.end; at += 1) {
      const segment = segments[at]!;
      const bounds = boundsOf(segment);
      const begin = Math.max(0, system.begin - offsets[at]!);
      const end = Math.min(segment.length, system.end - offsets[at]!);
      for (let index = begin; index < end; index += 1) {
        if (intersectsTile(bounds[index]!, system, tile)) paintPrimitive(painter, segment[index]!, theme);
      }
    }
  } finally {
    painter.end();
  }
  return { bitmap: surface.transfer(), bytes };
}
