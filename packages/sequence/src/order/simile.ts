import type { TrackModel } from "@quavrelle/model";

const BARS_BACK = { simple: 1, firstOfDouble: 2, secondOfDouble: 2 } as const;

/** The bar whose notes a bar of the track plays: its own, or those of the bars that its simile mark repeats. */
export function simileSourceBarIndex({ bars }: TrackModel, barIndex: number): number {
  let source = barIndex;
  for (let mark = bars[source]?.simileMark; mark; mark = bars[source]?.simileMark) {
    if (source < BARS_BACK[mark]) break;
    source -= BARS_BACK[mark];
  }
  return source;
}
