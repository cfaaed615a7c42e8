import type { Primitive } from "@quavrelle/paint";
import type { SystemFrame } from "../emit-system.ts";
import type { AlignedSystem } from "../types/aligned.ts";
import { beatTextBlocks } from "./emit-beat-texts.ts";
import { navigationBlocks } from "./navigation.ts";
import { sectionBlocks } from "./section.ts";
import { tempoBlocks } from "./tempo.ts";
import { emitRamps } from "./tempo-ramps.ts";
import { makeWay, type TextBlock } from "./text-blocks.ts";

/**
 * Everything that is written over one staff of a system. A text may be wider than its bar, so they are placed
 * together and make way for each other.
 */
export function emitTexts(
  { staves, bars }: AlignedSystem,
  staffIndex: number,
  { systemLeft, systemRight, metrics, pxPerSpace: px }: SystemFrame,
): readonly Primitive[] {
  const staff = staves[staffIndex]!;
  const blocks: TextBlock[] = [];
  for (const bar of bars) {
    if (bar.origin.staves[staffIndex]!.beatText.placements.length === 0) continue;
    blocks.push(...beatTextBlocks(bar.staves[staffIndex]!, staff, metrics, px));
  }
  // What belongs to the whole score stands over the first staff only.
  const scoreBars = staffIndex === 0 ? bars : [];
  const tempi = scoreBars.map((bar) => tempoBlocks(bar, staff, metrics, px));
  for (const [index, bar] of scoreBars.entries()) {
    blocks.push(...sectionBlocks(bar, staff, metrics, px), ...tempi[index]!);
    blocks.push(...navigationBlocks(bar, staff, metrics, px));
  }
  const places = makeWay(blocks, systemLeft, systemRight, px);
  let rampsFrom = systemLeft;
  const ramps = scoreBars.flatMap((bar, index) => {
    const marks = tempi[index]!.map((mark) => {
      const markX = places.get(mark)!;
      return { position: mark.position, left: markX, right: markX + mark.markWidth };
    });
    const drawn = emitRamps(bar, marks, rampsFrom, staff, metrics, px);
    const last = tempi[index]!.at(-1);
    if (last) rampsFrom = places.get(last)! + last.width;
    return drawn;
  });
  return [...blocks.flatMap((block) => block.draw(places.get(block)!)), ...ramps];
}
