import {
  type CanvasContext,
  CanvasPainter,
  type EngravedSystem,
  type PaintableDocument,
  type PaintTheme,
  paintPrimitive,
} from "@quavrelle/paint";
import { visitPrimitives } from "./primitive-bounds.ts";
import { intersectsTile, type Tile, tileOrigin } from "./tiles.ts";
import { devicePixels, onWholePixels } from "./whole-pixels.ts";

/** An empty drawing surface that becomes a bitmap. */
interface TileSurface {
  readonly context: CanvasContext;
  transfer(): ImageBitmap;
}

interface TileRasterizer {
  /** Sizes are device pixels. Throws when the browser gives no surface. */
  createSurface(width: number, height: number): TileSurface;
  close(bitmap: ImageBitmap): void;
}

/** One surface at a time is painted on: a canvas that gave its bitmap away is empty, and cheaper than a new one. */
export function createTileRasterizer(): TileRasterizer {
  let spare: OffscreenCanvas | undefined;
  return {
    createSurface(width, height) {
      const canvas = spare ?? new OffscreenCanvas(width, height);
      // What is left on it when painting fails would show in the next tile.
      spare = undefined;
      if (canvas.width !== width) canvas.width = width;
      if (canvas.height !== height) canvas.height = height;
      const context = canvas.getContext("2d");
      if (!context) throw new Error(`no 2D context for an OffscreenCanvas of ${width}×${height}`);
      const transfer = () => {
        spare = canvas;
        return canvas.transferToImageBitmap();
      };
      return { context, transfer };
    },
    close: (bitmap) => bitmap.close(),
  };
}

/** Reads each outline once. */
export const createPath2D = (data: string): Path2D => {
  const path = paths.get(data) ?? new Path2D(data);
  paths.set(data, path);
  return path;
};
const paths = new Map<string, Path2D>();

/** What tiles are painted from and with. */
export interface RasterContext {
  readonly document: PaintableDocument;
  readonly rasterizer: TileRasterizer;
  readonly createPath: (data: string) => Path2D;
  readonly theme: PaintTheme;
}

/** The size of a tile's bitmap in device pixels, and in memory. */
export function bitmapSize(tile: Tile, ratio: number): { width: number; height: number; bytes: number } {
  const width = devicePixels(tile.width, ratio);
  const height = devicePixels(tile.height, ratio);
  return { width, height, bytes: width * height * 4 };
}

/** Paints one tile at device resolution on a bitmap of its size. */
export function rasterizeTile(
  paint: RasterContext,
  system: EngravedSystem,
  tile: Tile,
  ratio: number,
): { bitmap: ImageBitmap; bytes: number } {
  const { width, height, bytes } = bitmapSize(tile, ratio);
  const surface = paint.rasterizer.createSurface(width, height);
  paintTile(paint, surface.context, system, tile, ratio, { x: 0, y: 0 });
  return { bitmap: surface.transfer(), bytes };
}

/** Paints one tile with its top left corner on a device pixel, and nothing beside it. */
export function paintTile(
  { document, createPath, theme }: RasterContext,
  context: CanvasContext,
  system: EngravedSystem,
  tile: Tile,
  ratio: number,
  corner: { readonly x: number; readonly y: number },
): void {
  const { width, height } = bitmapSize(tile, ratio);
  const painter = new CanvasPainter({ context, createPath, theme, palette: document.palette });
  const top = tileOrigin(system, tile);
  const place = onWholePixels(system, ratio);
  painter.begin(
    { x: tile.left, y: top, width: width / ratio, height: height / ratio },
    { x: corner.x / ratio - tile.left, y: corner.y / ratio - top, scale: ratio },
  );
  try {
    visitPrimitives(
      system,
      (bounds) => intersectsTile(bounds, system, tile, 1 / ratio),
      (_, primitive, segment) => paintPrimitive(painter, place(primitive, segment), theme),
    );
  } finally {
    painter.end();
  }
}
