/*
 * Checks how held techniques are joined across the bars of a system, and which changes its key
 * reacts to. Songs written as short text are measured as tablature and reduced to strings that
 * compare easily.
 */
import { song } from "@quavrelle/model/testing";
import { expect, test } from "vitest";
import { resolveSystemSpans, systemSpannerKey } from "../marks/spanners.ts";
import { measuredBars } from "../testing.ts";

/** "<1.0-2.3>" runs from the first beat of bar 1 to the fourth of bar 2, and goes on before and after. */
function spansOf(text: string, firstBar: number, lastBar: number) {
  const spans = resolveSystemSpans(measuredBars(song(text), "tab"), firstBar, lastBar);
  return spans
    .map(
      ({ fromBar, fromBeat, toBar, toBeat, continuesBefore, continuesAfter }) =>
        `${continuesBefore ? "<" : ""}${fromBar}.${fromBeat}-${toBar}.${toBeat}${continuesAfter ? ">" : ""}`,
    )
    .join(" ");
}

/**
 * Bars 0 to 2 hold one run. The second run of bar 3 lasts to the bar's end, but nothing in bar 4
 * meets it, so it closes at 3.3.
 */
const MUTED = "h h+isPalmMute | w+isPalmMute | h+isPalmMute h | q q+isPalmMute q q+isPalmMute | w";

test.each([
  ["joined over bar lines", 0, 4, "0.1-2.0 3.1-3.1 3.3-3.3"],
  ["cut at a system's end", 0, 0, "0.1-0.1>"],
  ["cut at both ends", 1, 1, "<1.0-1.0>"],
  ["brought to its end", 2, 3, "<2.0-2.0 3.1-3.1 3.3-3.3"],
])("a held technique is %s", (_, firstBar, lastBar, spans) => {
  expect(spansOf(MUTED, firstBar, lastBar)).toBe(spans);
});

test("a system knows by its key that its neighbour's end of a run has changed", () => {
  const keyOf = (text: string) => systemSpannerKey([measuredBars(song(text), "tab")], 1, 1);
  // Bar 1 is the system itself, so its own mute leaves the key alone.
  expect(keyOf("w | w+isPalmMute | w")).toBe(keyOf("w | w | w"));
  expect(keyOf("w+isPalmMute | w+isPalmMute | w")).not.toBe(keyOf("w | w+isPalmMute | w"));
});
