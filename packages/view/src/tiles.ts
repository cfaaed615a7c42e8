import { drawingHash, Hash } from "@quavrelle/engrave";
import { remember } from "@quavrelle/model";
import type { EngravedSystem } from "@quavrelle/paint";
import { type Bounds, boundsOf, moveBounds } from "./primitive-bounds.ts";

/** A piece of a system that is painted into one bitmap. */
export interface Tile {
  /** From the system's `y`. */
  readonly top: number;
  readonly height: number;
  /** From the document's left edge. */
  readonly left: number;
  readonly width: number;
}

export const TILE_HEIGHT = 256;
export const TILE_WIDTH = 1024;

/** The tiles of a system, row by row. The last row and column are cut to the system and the document. */
export function systemTiles(
  system: Pick<EngravedSystem, "height">,
  tileHeight: number,
  tileWidth: number,
  documentWidth: number,
): readonly Tile[] {
  if (!(system.height > 0 && tileHeight > 0 && tileWidth > 0 && documentWidth > 0)) return [];
  const tiles: Tile[] = [];
  for (let row = 0; row < Math.ceil(system.height / tileHeight); row += 1) {
    const top = row * tileHeight;
    const height = Math.min(tileHeight, system.height - top);
    for (let column = 0; column < Math.ceil(documentWidth / tileWidth); column += 1) {
      const left = column * tileWidth;
      tiles.push({ top, height, left, width: Math.min(tileWidth, documentWidth - left) });
    }
  }
  return tiles;
}

/**
 * Names what a tile shows, at a pixel ratio and in a theme: the lists of primitives that reach into it, and where they
 * stand. So an edit leaves the tiles that it doesn't touch, and a system that moves keeps all of its own.
 */
export const tileKey = (
  system: EngravedSystem,
  tile: Tile,
  devicePixelRatio: number,
  themeKey: string,
): string => [contentKey(system, tile, 1 / devicePixelRatio), devicePixelRatio, themeKey].join("|");

function contentKey(system: EngravedSystem, tile: Tile, margin: number): string {
  const hash = new Hash();
  for (const place of [tileOrigin(system, tile), tile.left]) hash.number(place);
  for (const { primitives, x, y } of system.segments) {
    if (!intersectsTile(moveBounds(boundsOf(primitives).all, x, y), system, tile, margin)) continue;
    for (const place of [x, y]) hash.number(place);
    hash.hash(hashOf(primitives));
  }
  return hash.digest();
}

const hashOf = remember(drawingHash);

/** The tile's top edge in the coordinates of the system's primitives. */
export const tileOrigin = (system: Pick<EngravedSystem, "y" | "originY">, tile: Tile): number =>
  system.y + tile.top - system.originY;

/** Whether something with these bounds may show in the tile, wherever within the margin it is drawn. Touching counts. */
export function intersectsTile(
  { left, right, top, bottom }: Bounds,
  system: Pick<EngravedSystem, "y" | "originY">,
  tile: Tile,
  margin = 0,
): boolean {
  const origin = tileOrigin(system, tile);
  return (
    top - margin <= origin + tile.height &&
    bottom + margin >= origin &&
    left - margin <= tile.left + tile.width &&
    right + margin >= tile.left
  );
}
