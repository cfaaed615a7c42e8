import type { EngravedSystem } from "@quavrelle/paint";
import type { Bounds } from "./primitive-bounds.ts";

/** A piece of a system that is painted into one bitmap. */
export interface Tile {
  /** Its row and column in the system. */
  readonly index: number;
  readonly column: number;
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
  for (let index = 0; index < Math.ceil(system.height / tileHeight); index += 1) {
    const top = index * tileHeight;
    const height = Math.min(tileHeight, system.height - top);
    for (let column = 0; column < Math.ceil(documentWidth / tileWidth); column += 1) {
      const left = column * tileWidth;
      tiles.push({ index, column, top, height, left, width: Math.min(tileWidth, documentWidth - left) });
    }
  }
  return tiles;
}

interface TileIdentity {
  /** The system's `contentKey`. */
  readonly contentKey: string;
  readonly tileIndex: number;
  readonly tileColumn: number;
  readonly devicePixelRatio: number;
  readonly themeKey: string;
}

/** A text with its length in front, so that nothing in it can pass for a separator. */
const tagged = (text: string): string => `${text.length}:${text}`;

/** Names what a tile shows. Where the system stands is no part of it: a system that moves keeps its tiles. */
export const tileKey = ({
  contentKey,
  tileIndex,
  tileColumn,
  devicePixelRatio,
  themeKey,
}: TileIdentity): string =>
  [tagged(contentKey), tileIndex, tileColumn, devicePixelRatio, tagged(themeKey)].join("|");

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
