import { expect, test } from "vitest";
import {
  aboveBands,
  bandOffset,
  EMPTY_PACKING,
  emptyUsage,
  markUsage,
  NO_BANDS_ABOVE,
  packBands,
  scaleBands,
  widestBands,
} from "../marks/bands.ts";
import { AboveBand, type AboveBandName } from "../types/marks.ts";

/** The offsets of bands of height 1 that are used in the given bars. */
function packed(used: Partial<Record<AboveBandName, readonly number[]>>, base = 0, barCount = 2) {
  const usage = emptyUsage(AboveBand.volta + 1, barCount);
  const names = Object.keys(used) as AboveBandName[];
  for (const name of names) for (const bar of used[name]!) markUsage(usage, AboveBand[name], bar);
  const heights = aboveBands(Object.fromEntries(names.map((name) => [name, 1])));
  const { offsets, total } = packBands(heights, usage, base, AboveBand.whammyDip);
  return { offsets: names.map((name) => offsets[AboveBand[name]]), total };
}

test.each<[string, Parameters<typeof packed>, number[], number]>([
  ["bands of different bars share a height", [{ palmMute: [0], letRing: [1] }], [0, 0], 1],
  ["bands of one bar are stacked", [{ palmMute: [0], letRing: [0, 1] }], [0, 1], 2],
  ["a band never sinks below an inner one", [{ notes: [0], chord: [0], tempo: [1] }], [0, 1, 1], 2],
  ["tablature keeps techniques off its frets", [{ barNumber: [0], tap: [1] }, 0.7], [0, 0.7], 1.7],
  ["the 33rd bar is a bar of its own", [{ palmMute: [0], letRing: [32] }, 0, 33], [0, 0], 1],
])("%s", (_, given, offsets, total) => expect(packed(...given)).toEqual({ offsets, total }));

test("an unused side takes no room, in any unit", () => {
  const nothing = packBands(NO_BANDS_ABOVE, emptyUsage(31, 1));
  expect(scaleBands(nothing, 6)).toBe(EMPTY_PACKING);
  expect(bandOffset(EMPTY_PACKING, AboveBand.tempo)).toBe(0);
});

test("the list that decides alone is kept", () => {
  const tempo = aboveBands({ tempo: 2 });
  expect(widestBands(NO_BANDS_ABOVE, tempo)).toBe(tempo);
  expect(widestBands(tempo, NO_BANDS_ABOVE)).toBe(tempo);
  expect(widestBands(tempo, aboveBands({ tempo: 1, volta: 3 }))).toEqual(aboveBands({ tempo: 2, volta: 3 }));
});
