/*
 * Checks the single row of stems that two voices share under a tablature. The first table compares
 * the lengths and rests of the row with a short written form, or with null where no row is made.
 * The second draws whole songs and counts dots and tuplet numbers, so it also covers the way from
 * the row to the page.
 */
import { song, withFields } from "@quavrelle/model/testing";
import { expect, test } from "vitest";
import { drawn, drawnGlyphs } from "../testing.ts";
import { tabRowOf } from "./tab-row.ts";

const LETTERS: Readonly<Record<string, string>> = { whole: "w", half: "h", quarter: "q", eighth: "e" };

/** The row's lengths, rests with an "r" in front; null where each voice keeps its own stems. */
function rowOf(source: string): string | null {
  const row = tabRowOf(song(source).tracks[0]!.bars[0]!);
  if (!row) return null;
  return row.voice.beats
    .map(({ isRest, duration, dots, tuplet }) => {
      // Only the four lengths in the table have a letter; a sixteenth would read "undefined".
      const length = `${isRest ? "r" : ""}${LETTERS[duration]}${".".repeat(dots ?? 0)}`;
      return tuplet ? `${tuplet.numerator}(${length})` : length;
    })
    .join(" ");
}

// In "e h.. / q. q. q" notes begin after 0, 1, 3 and 6 eighths of 8, so the gaps of 1, 2, 3 and 2
// give "e q q. q". Triplets against eighths leave a sixth of a quarter between two starts, which
// no plain note lasts, hence null.
test.each([
  ["a note ends where the other voice plays", "3/4 e e re e e e / q h", "e e e e e e"],
  ["the last one at the end of the bar", "q h. / q e e h", "q e e h"],
  ["two together may need dots", "e h.. / q. q. q", "e q q. q"],
  ["a rest between notes counts", "q rq q q / w", "q rq q q"],
  ["and so does one of both voices", "3/4 h rq / q q rq", "q q rq"],
  ["but not one that the other voice ends", "q rh q / h h", "h q q"],
  ["triplets with longer notes", "3(e e e) h. / q h.", "3(e) 3(e) 3(e) h."],
  ["triplets against eighths", "3(e e e) h. / e e h.", null],
  ["an unfinished bar", "e e / h", "e q."],
  ["a single voice", "q q h", null],
  ["a voice that only rests", "q q h / rw", null],
])("%s: %s", (_, source, row) => expect(rowOf(source)).toBe(row));

test.each([
  ["a dotted note over shorter ones", "h.@1:2 q@1:9 / e@5:0 e e e e e q", 0, 0],
  ["two dotted ones", "h.@1:2 q@1:9 / h.@5:0 q", 1, 0],
  ["a triplet in the row", "3(e@1:2 e e) h. / q@5:0 h.", 1, 1],
  ["a triplet hidden by eighths", "3(q@1:2 rq rq) h / e@5:0 e e e h", 0, 0],
])("dots and numbers are those of the row: %s", (_, source, dots, numbers) => {
  const tab = withFields(song(source), { "tracks[0].showStandardNotation": false });
  expect(drawnGlyphs(tab, "augmentationDot")).toHaveLength(dots);
  // No source has a 3 as string or fret, so fret numbers cannot raise this count.
  expect(drawn(tab).filter((item) => item.kind === "text" && item.text === "3")).toHaveLength(numbers);
});
