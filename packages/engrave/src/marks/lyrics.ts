import type { Primitive } from "@quavrelle/paint";
import { text } from "../draw.ts";
import type { TextBlock } from "../types/marks.ts";

/** What is written at the beat itself: the hyphen after a syllable stands on the way to the next one. */
export const withoutHyphen = (line: string): string =>
  isHyphenated(line) ? line.slice(0, -1).trimEnd() : line;

export const isHyphenated = (line: string): boolean => /\S\s*-$/.test(line);

/** The hyphens midway between the syllables that they join. The last one of a system stands behind its syllable. */
export function emitHyphens(
  blocks: readonly TextBlock[],
  places: ReadonlyMap<TextBlock, number>,
): readonly Primitive[] {
  const sung = blocks.filter((block) => block.syllables);
  if (sung.length === 0) return [];
  sung.sort((a, b) => places.get(a)! - places.get(b)!);
  const middleOf = (block: TextBlock) => places.get(block)! + block.width / 2;
  return sung.flatMap((block, index) =>
    block.syllables!.flatMap((syllable, verse) => {
      if (!syllable.isHyphenated) return [];
      const end = middleOf(block) + syllable.width / 2;
      const isNext = (other: TextBlock) => other.syllables![verse]?.width && other.bottom === block.bottom;
      const next = sung.slice(index + 1).find(isNext);
      const nextStart = next && middleOf(next) - next.syllables![verse]!.width / 2;
      const x = nextStart === undefined ? end + syllable.size / 2 : (end + nextStart) / 2;
      return [text("-", x, syllable.y, syllable.size, "middle")];
    }),
  );
}
