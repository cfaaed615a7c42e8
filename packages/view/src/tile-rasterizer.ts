import {
  type CanvasContext,
  CanvasPainter,
  type EngravedSystem,
  movePrimitive,
  type PaintableDocument,
  type PaintTheme,
  type Primitive,
  paintPrimitive,
} from "@quavrelle/paint";
import { visitPrimitives } from "./primitive-bounds.ts";
import { intersectsTile, type Tile, tileOrigin } from "./tiles.ts";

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

export const createTileRasterizer = (): TileRasterizer => ({
  createSurface(width, height) {
    const canvas = new OffscreenCanvas(width, height);
    const context = canvas.getContext("2d");
    if (!context) throw new Error(`no 2D context for an OffscreenCanvas of ${width}×${height}`);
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

/**
 * Upright and level lines moved onto whole device pixels. Elsewhere some would be drawn sharp and others spread
 * over two rows, and staff lines and stems would look uneven. Everything else stays as it is.
 */
function onWholePixels(primitive: Primitive, system: EngravedSystem, ratio: number): Primitive {
  if (primitive.kind !== "line") return primitive;
  const { x, y, x2, y2 } = primitive;
  const pixels = Math.max(1, Math.round(primitive.thickness * ratio));
  const thickness = pixels / ratio;
  if (x === x2) {
    const snapped = Math.round(x * ratio - pixels / 2) / ratio + thickness / 2;
    return { ...primitive, x: snapped, x2: snapped, thickness };
  }
  if (y !== y2) return primitive;
  const top = system.y - system.originY;
  const rows = devicePixels(system.height, ratio);
  let row = Math.round((y - top) * ratio - pixels / 2);
  // A line on the system's very edge would lose the half that stands outside.
  if (row < 0 && row + pixels >= 0) row = 0;
  if (row <= rows && row + pixels > rows) row = rows - pixels;
  const snapped = top + row / ratio + thickness / 2;
  return { ...primitive, y: snapped, y2: snapped, thickness };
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
    { x: tile.left, y: top, width: width / ratio, height: height / ratio },
    { x: -tile.left, y: -top, scale: ratio },
  );
  try {
    visitPrimitives(
      document,
      system,
      (bounds) => intersectsTile(bounds, system, tile),
      (_, primitive, { x, y }) =>
        paintPrimitive(painter, onWholePixels(movePrimitive(primitive, x, y), system, ratio), theme),
    );
  } finally {
    painter.end();
  }
  return { bitmap: surface.transfer(), bytes };
}
