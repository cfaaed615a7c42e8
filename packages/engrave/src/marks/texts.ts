import type { Primitive } from "@quavrelle/paint";
import type { AlignedBar } from "../types/aligned.ts";

/** The least room between two texts, and between two phrases, in staff spaces. */
export const TEXT_GAP = 0.5;
export const PHRASE_GAP = 2;

/** A text, a sign or a diagram over a staff, with the place that it would like best. Pixels. */
export interface TextBlock {
  readonly x: number;
  /** How far it may move to the left for the sake of the next one. */
  readonly leastX: number;
  readonly width: number;
  readonly top: number;
  readonly bottom: number;
  /** Words that say something by themselves, and must not be read as one with those beside them. */
  readonly isPhrase?: true;
  readonly draw: (x: number) => readonly Primitive[];
}

/** Where the marks at the head of a bar begin: behind its left line, unless that has moved behind signatures. */
export const headX = ({ x, ornaments, repeatWidth }: AlignedBar, px: number): number =>
  x + (ornaments.left?.width ?? 0) * px - repeatWidth;

const isLevel = (a: TextBlock, b: TextBlock): boolean => a.top < b.bottom && b.top < a.bottom;

/** Goes through blocks in their order; `visit` gets the nearest earlier ones at the height of each. */
function sweep(
  blocks: readonly TextBlock[],
  visit: (block: TextBlock, neighbours: readonly TextBlock[]) => void,
): void {
  const nearest = new Map<number, TextBlock>();
  for (const block of blocks) {
    visit(
      block,
      [...nearest.values()].filter((other) => isLevel(block, other)),
    );
    nearest.set(block.bottom, block);
  }
}

/** Where each block begins when those at the same height make way for each other and all stay in the system. */
export function makeWay(
  blocks: readonly TextBlock[],
  left: number,
  right: number,
  px: number,
): ReadonlyMap<TextBlock, number> {
  const places = new Map<TextBlock, number>();
  const forwards = blocks.toSorted((a, b) => a.x - b.x);
  const backwards = forwards.toReversed();
  const gapOf = (a: TextBlock, b: TextBlock) => (a.isPhrase && b.isPhrase ? PHRASE_GAP : TEXT_GAP) * px;
  const lastX = (block: TextBlock, neighbours: readonly TextBlock[]) =>
    Math.min(right, ...neighbours.map((next) => places.get(next)! - gapOf(block, next))) - block.width;

  sweep(backwards, (block, neighbours) => {
    places.set(block, Math.max(Math.min(block.x, lastX(block, neighbours)), block.leastX));
  });
  sweep(forwards, (block, neighbours) => {
    const ends = neighbours.map(
      (previous) => places.get(previous)! + previous.width + gapOf(previous, block),
    );
    places.set(block, Math.max(left, places.get(block)!, ...ends));
  });
  sweep(backwards, (block, neighbours) => {
    places.set(block, Math.max(Math.min(places.get(block)!, lastX(block, neighbours)), left));
  });
  return places;
}
