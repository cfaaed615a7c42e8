import { drawingHash, Hash } from "@quavrelle/engrave";
import { remember } from "@quavrelle/model";
import type { EngravedSystem, Primitive } from "@quavrelle/paint";
import { type Bounds, boundsOf, moveBounds } from "./primitive-bounds.ts";
import { sharpStaves, staffAt } from "./whole-pixels.ts";

/** A piece of a system that is painted into one bitmap. */
export interface Tile {
  /** From the system's `y`. */
  readonly top: number;
  readonly height: number;
  /** From the document's left edge. */
  readonly left: number;
  readonly width: number;
}

/** The highest and the widest that a tile gets. */
export const TILE_HEIGHT = 256;
export const TILE_WIDTH = 1024;

/**
 * The tiles of a system, row by row. A row begins with a staff, so that it looks the same when a staff above it gets
 * higher. The last column is cut to the document.
 */
export function systemTiles(
  system: EngravedSystem,
  ratio: number,
  tileHeight: number,
  tileWidth: number,
  documentWidth: number,
): readonly Tile[] {
  if (!(system.height > 0 && tileHeight > 0 && tileWidth > 0 && documentWidth > 0)) return [];
  const tiles: Tile[] = [];
  for (const { top, height } of systemRows(system, ratio, tileHeight)) {
    for (let column = 0; column < Math.ceil(documentWidth / tileWidth); column += 1) {
      const left = column * tileWidth;
      tiles.push({ top, height, left, width: Math.min(tileWidth, documentWidth - left) });
    }
  }
  return tiles;
}

/** Rows of whole device pixels. Staves that stand close together share one. */
function systemRows(
  system: EngravedSystem,
  ratio: number,
  tileHeight: number,
): readonly Pick<Tile, "top" | "height">[] {
  const starts = [0];
  for (const [index, { row }] of sharpStaves(system, ratio).entries()) {
    const start = (row - Math.round(AIR * system.staves[index]!.lineGap * ratio)) / ratio;
    if (start - starts.at(-1)! >= tileHeight / 8 && start < system.height) starts.push(start);
  }
  return starts.flatMap((start, index) => {
    const end = starts[index + 1] ?? system.height;
    const count = Math.ceil((end - start) / tileHeight);
    return Array.from({ length: count }, (_, part) => {
      const top = start + part * tileHeight;
      return { top, height: Math.min(tileHeight, end - top) };
    });
  });
}

/** How far over its uppermost line a staff's row begins, in staff spaces. */
const AIR = 3;

/**
 * Names what a tile shows, at a pixel ratio and in a theme: the lists of primitives that reach into it, and where they
 * stand. So an edit leaves the tiles that it doesn't touch, and a system that moves keeps all of its own.
 */
export const tileKey = (
  system: EngravedSystem,
  tile: Tile,
  devicePixelRatio: number,
  themeKey: string,
): string => [contentKeysOf(system)(tile, devicePixelRatio), devicePixelRatio, themeKey].join("|");

/** Each is found once: scrolling asks for the same ones in every frame. */
const contentKeysOf = remember((system: EngravedSystem) => {
  const keys = new Map<string, string>();
  return (tile: Tile, ratio: number): string => {
    const place = [tile.left, tile.top, tile.width, tile.height, ratio].join(" ");
    const key = keys.get(place) ?? contentKey(system, tile, ratio);
    keys.set(place, key);
    return key;
  };
});

function contentKey(system: EngravedSystem, tile: Tile, ratio: number): string {
  const hash = new Hash();
  const origin = tileOrigin(system, tile);
  const staves = sharpStaves(system, ratio);
  for (const length of [tile.left, tile.width, tile.height]) hash.number(length);
  for (const { primitives, x, y } of system.segments) {
    const bounds = moveBounds(boundsOf(primitives).all, x, y);
    if (!intersectsTile(bounds, system, tile, 1 / ratio)) continue;
    if (isUpright(primitives) && bounds.top < origin - 1 && bounds.bottom > origin + tile.height + 1) {
      // It comes from above and goes on below: wherever it ends, it looks the same here.
      for (const edge of [bounds.left, bounds.right]) hash.number(edge);
      hash.text(primitives[0]!.role);
      continue;
    }
    for (const place of [x, y + (staffAt(staves, y)?.shift ?? 0) - origin]) hash.number(place);
    hash.hash(hashOf(primitives));
  }
  return hash.digest();
}

/** Whether this is the bracket or the line at the head of a system. */
const isUpright = ([first, ...others]: readonly Primitive[]): boolean =>
  others.length === 0 && (first?.kind === "rect" || (first?.kind === "line" && first.x === first.x2));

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
