import type { Primitive } from "@quavrelle/paint";
import type {
  AlignedBar,
  AlignedStaff,
  AlignedSystem,
  StaffBarScene,
  SystemFrame,
} from "../types/aligned.ts";
import type { TextBlock } from "../types/marks.ts";
import type { MeasuredBar } from "../types/measured.ts";
import { isShared } from "./bands.ts";
import { emitHyphens } from "./lyrics.ts";

/** The least room between two texts, and between two phrases, in staff spaces. */
export const TEXT_GAP = 0.5;
export const PHRASE_GAP = 2;

/**
 * Everything that is written over one staff of a system, which stands where `staff` says. A text may be wider than its
 * bar, so they are placed together and make way for each other.
 */
export function emitTexts(
  { bars, textsRight }: AlignedSystem,
  staffIndex: number,
  staff: AlignedStaff,
  { systemLeft, metrics, pxPerSpace }: SystemFrame,
): readonly Primitive[] {
  const isFirstStaff = staffIndex === 0;
  const frame = { staff, isFirstStaff, metrics, pxPerSpace };
  const textsOf = (ofScore: boolean) =>
    bars.flatMap((bar) =>
      bar.origin.staffAt(staffIndex).marks.flatMap((mark) => {
        if ((!mark.texts && !mark.lines) || isShared(mark) !== ofScore) return [];
        const scene = { ...frame, bar, staffBar: bar.staffAt(staffIndex) };
        return { mark, scene, blocks: mark.texts?.(scene) ?? [] };
      }),
    );
  const texts = [...textsOf(false), ...(isFirstStaff ? textsOf(true) : [])];
  const blocks = texts.flatMap((text) => text.blocks);
  const places = makeWay(blocks, systemLeft, textsRight, pxPerSpace);
  let linesFrom = systemLeft;
  const lines = texts.flatMap(({ mark, scene, blocks: own }) => {
    if (!mark.lines) return [];
    const xs = own.map((block) => places.get(block)!);
    const drawn = mark.lines(scene, xs, linesFrom);
    if (own.length > 0) linesFrom = xs.at(-1)! + own.at(-1)!.width;
    return drawn;
  });
  return [
    ...blocks.flatMap((block) => block.draw(places.get(block)!)),
    ...emitHyphens(blocks, places),
    ...lines,
  ];
}

/** Where the marks at the head of a bar begin: behind its left line, unless that has moved behind signatures. */
export const headX = ({ x, ornaments, repeatWidth }: AlignedBar, px: number): number =>
  x + (ornaments.left?.width ?? 0) * px - repeatWidth;

/** Where the signatures at the head of a bar end. */
export const signaturesRight = ({ bar, staffBar }: Pick<StaffBarScene, "bar" | "staffBar">): number =>
  bar.contentX - staffBar.barNumber.width - bar.repeatWidth;

/** What its lines take of a bar, in staff spaces. */
export const barLinesWidth = ({ barLines }: MeasuredBar): number =>
  (barLines.left?.width ?? 0) + barLines.right.width;

/** Whether something is written in a band above a bar. */
export const hasTextsIn = ({ marks }: MeasuredBar, band: number): boolean =>
  marks.some((mark) => mark.texts && mark.bands.some((place) => place.band === band));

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
function makeWay(
  blocks: readonly TextBlock[],
  left: number,
  right: number,
  px: number,
): ReadonlyMap<TextBlock, number> {
  const places = new Map<TextBlock, number>();
  const forwards = blocks.toSorted((a, b) => a.x - b.x);
  const backwards = forwards.toReversed();
  const gapOf = (a: TextBlock, b: TextBlock) =>
    (a.isPhrase && b.isPhrase && !a.isShort ? PHRASE_GAP : TEXT_GAP) * px;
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
