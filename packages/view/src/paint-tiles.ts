import { type EngravedSystem, type PaintTarget, themeKey, visibleSystemRange } from "@quavrelle/paint";
import type { TileCache } from "./tile-cache.ts";
import { bitmapSize, paintTile, type RasterContext, rasterizeTile } from "./tile-rasterizer.ts";
import { systemTiles, TILE_HEIGHT, TILE_WIDTH, type Tile, tileKey } from "./tiles.ts";

export interface TiledPaint extends RasterContext {
  /** The visible rectangle of the document, and how the document lands on the target. */
  readonly view: PaintTarget;
  readonly cache: TileCache<ImageBitmap>;
  readonly target: CanvasRenderingContext2D;
  readonly tileHeight?: number;
  readonly tileWidth?: number;
  /** What the target has shown since it was last emptied. */
  readonly shown?: ShownTiles;
  /**
   * Draws the missing tiles on the target itself: the quickest way to show an edit or another place. `keepNextTile` caches
   * them later.
   */
  readonly isAnew?: boolean;
  /** This is less than the viewport, all of whose tiles have their room in the cache. */
  readonly isPart?: boolean;
}

/** The name of each tile on a canvas, by its place. */
export type ShownTiles = Map<string, string>;

/** What one paint did. */
export interface TilePaintReport {
  readonly systems: number;
  readonly tiles: number;
  /** Tiles painted anew; the others came from the cache or were on show. */
  readonly rasterized: number;
  /** Tiles that are on the target now. */
  readonly blitted: number;
}

/** A tile in view, and where it lies on the target, in device pixels. */
interface PlacedTile {
  readonly system: EngravedSystem;
  readonly tile: Tile;
  readonly x: number;
  readonly y: number;
  readonly width: number;
  readonly height: number;
  readonly bytes: number;
}

/**
 * Paints the visible part of a document from tiles, of which only those missing in the cache are drawn.
 * Tiles begin and end on whole device pixels and are copied one to one: no seams, no blurred lines.
 */
export function paintDocumentTiled(paint: TiledPaint): TilePaintReport {
  const { theme, cache, target, shown = new Map(), isAnew = false, isPart = false } = paint;
  const ratio = paint.view.transform.scale;
  const visible = tilesInView(paint);
  if (!isPart) cache.fitViewport(visible.reduce((sum, { bytes }) => sum + bytes, 0));

  const key = themeKey(theme);
  const isInPlace =
    visible.length === shown.size && visible.every((tile) => shown.has(placeOf(tile))) && !overlap(visible);
  let rasterized = 0;
  target.save();
  try {
    target.resetTransform();
    if (!isInPlace) {
      target.clearRect(0, 0, target.canvas.width, target.canvas.height);
      shown.clear();
    }
    for (const placed of visible) {
      const { system, tile, x, y, width, height } = placed;
      const name = tileKey(system, tile, ratio, key);
      const place = placeOf(placed);
      if (shown.get(place) === name) continue;
      if (isInPlace) target.clearRect(x, y, width, height);
      shown.set(place, name);
      let bitmap = cache.get(name);
      if (!bitmap) rasterized += 1;
      if (!bitmap && isAnew) {
        paintTile(paint, target, system, tile, ratio, { x, y });
        continue;
      }
      bitmap ??= keepTile(paint, placed, name);
      target.drawImage(bitmap, x, y);
    }
  } catch (error) {
    shown.clear();
    throw error;
  } finally {
    target.restore();
  }
  const systems = new Set(visible.map(({ system }) => system)).size;
  return { systems, tiles: visible.length, rasterized, blitted: visible.length };
}

/**
 * Caches one of the tiles in view that aren't yet, so that scrolling finds it; false when there is none, or no room for
 * all of them.
 */
export function keepNextTile(paint: TiledPaint): boolean {
  const key = themeKey(paint.theme);
  let bytes = 0;
  for (const placed of tilesInView(paint)) {
    bytes += placed.bytes;
    if (bytes > paint.cache.budgetBytes) return false;
    const name = tileKey(placed.system, placed.tile, paint.view.transform.scale, key);
    if (paint.cache.get(name)) continue;
    keepTile(paint, placed, name);
    return true;
  }
  return false;
}

function keepTile(paint: TiledPaint, { system, tile }: PlacedTile, name: string): ImageBitmap {
  const { bitmap, bytes } = rasterizeTile(paint, system, tile, paint.view.transform.scale);
  paint.cache.set(name, bitmap, bytes);
  return bitmap;
}

function tilesInView(paint: TiledPaint): readonly PlacedTile[] {
  const { systems } = paint.document;
  const { clip } = paint.view;
  const { begin, end } = visibleSystemRange(systems, clip.y, clip.y + clip.height);
  return systems.slice(begin, end).flatMap((system) => tilesOf(paint, system));
}

function tilesOf(
  { document, view: { clip, transform }, ...sizes }: TiledPaint,
  system: EngravedSystem,
): PlacedTile[] {
  const ratio = transform.scale;
  const wholePixels = (length: number) => Math.ceil(length * ratio) / ratio;
  const tileHeight = wholePixels(sizes.tileHeight ?? TILE_HEIGHT);
  const tileWidth = wholePixels(sizes.tileWidth ?? TILE_WIDTH);
  return systemTiles(system, ratio, tileHeight, tileWidth, document.documentSize.width)
    .filter(({ top, left, width, height }) => {
      const y = system.y + top;
      return (
        y < clip.y + clip.height && y + height > clip.y && left < clip.x + clip.width && left + width > clip.x
      );
    })
    .map((tile) => ({
      system,
      tile,
      // The system's own corner is rounded once, so that its tiles keep their places to each other.
      x: Math.round(transform.x * ratio) + Math.round(tile.left * ratio),
      y: Math.round((system.y + transform.y) * ratio) + Math.round(tile.top * ratio),
      ...bitmapSize(tile, ratio),
    }));
}

const placeOf = ({ x, y, width, height }: PlacedTile): string => [x, y, width, height].join(" ");

/** Whether a system's last row of pixels is the next one's first. */
const overlap = (tiles: readonly PlacedTile[]): boolean =>
  tiles.some(({ y, height }, index) => {
    const next = tiles[index + 1]?.y ?? y;
    return next > y && next < y + height;
  });
