import { song } from "@quavrelle/model/testing";
import { expect, test } from "vitest";
import { sequenceDocument } from "./build-document.ts";
import { countInAt } from "./starting-point.ts";

/** Clicks in seconds, those of a downbeat marked. */
const told = (clicks: readonly (readonly [at: number, isDownbeat: boolean])[]) =>
  clicks.map(([at, isDownbeat]) => `${at}${isDownbeat ? "!" : ""}`).join(" ");

test.each([
  ["a bar, from its middle", "3/4 h. | h.", 2.5, "0! 1 2", 3, "0! 1 2 3! 4 5"],
  ["a pickup of one beat", "3/4 +isAnacrusis q | h.", 0, "0! 1 2", 3, "0 1! 2 3"],
  ["a pickup of half a beat", "3/4 +isAnacrusis e | h.", 0, "0! 1 2 3", 3.5, "0.5! 1.5 2.5"],
  ["a pickup of a triplet", "+isAnacrusis 3(e e e) | w", 0, "0! 1 2 3", 4, "0 1! 2 3 4"],
])("the count-in before %s", (_, text, time, clicks, seconds, beats) => {
  const document = sequenceDocument({ ...song(text), tempoBpm: 60 });
  const countIn = countInAt(document, time)!;
  expect(told(countIn.clicks.map((click) => [click.offsetSeconds, click.isDownbeat]))).toBe(clicks);
  expect(countIn.seconds).toBeCloseTo(seconds);
  expect(told(document.beatGrid.map((beat) => [beat.at, beat.isDownbeat]))).toBe(beats);
});
