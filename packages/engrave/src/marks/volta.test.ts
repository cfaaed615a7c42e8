import type { MasterBarModel } from "@quavrelle/model";
import { song } from "@quavrelle/model/testing";
import { expect, test } from "vitest";
import { measureVolta, resolveEndings } from "../marks/volta.ts";
import { DEFAULT_ENGRAVE_METRICS } from "../metrics.ts";

type Endings = number[] | undefined;

test.each<[string, Endings, Endings, Endings, number, object | null]>([
  ["no ending", [1], undefined, [2], 0, null],
  ["an empty list", [1], [], [2], 0, null],
  ["its only bar", undefined, [1], [2], 2, { openLine: true, closeLine: true, indent: false, text: "1. " }],
  [
    "the second ending",
    [1],
    [2],
    undefined,
    0,
    { openLine: true, closeLine: true, indent: true, text: "2. " },
  ],
  [
    "the middle of a long one",
    [1, 2],
    [1, 2],
    [1, 2],
    0,
    { openLine: false, closeLine: false, indent: false, text: "1. 2. " },
  ],
])(
  "the bracket over %s",
  (_, previousAlternateEndings, alternateEndings, nextAlternateEndings, repeatCount, expected) => {
    const bar = { previousAlternateEndings, alternateEndings, nextAlternateEndings, repeatCount };
    const volta = measureVolta(bar, DEFAULT_ENGRAVE_METRICS);
    if (expected) expect(volta).toEqual({ ...expected, height: expect.closeTo(1.8) });
    else expect(volta).toBeNull();
  },
);

test.each([
  ["a longer ending, marked at its first bar", "|: w | +ends=1 w | w :2| +ends=2 w | w", "- 1 1 2 -"],
  ["a bar behind the repeat sign", "|: w | +ends=1 w :2| w | w", "- 1 - -"],
  ["a next repeat", "|: w | +ends=1 w :2| +ends=2 w |: w | w :2|", "- 1 2 - -"],
  ["two long endings", "|: w | +ends=1 w | w :3| +ends=2 w | w :2| +ends=3 w | w", "- 1 1 2 2 3 -"],
])("how far the brackets of endings run: %s", (_, notation, expected) => {
  const masterBars = song(notation).masterBars.map((bar) => {
    const { ends, ...others } = bar as MasterBarModel & { readonly ends?: string };
    return ends ? { ...others, alternateEndings: [Number(ends)] } : others;
  });
  expect(
    resolveEndings(masterBars)
      .map((endings) => endings?.join() ?? "-")
      .join(" "),
  ).toBe(expected);
});
