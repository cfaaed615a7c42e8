import { expect, test } from "vitest";
import { updateBeat } from "../edit/update.ts";
import { growth } from "../testing/growth.ts";
import { song } from "../testing/notation.ts";
import { at, deepFreeze } from "../testing/places.ts";
import { barFillDelta, barFillMeter, formatBarFillMeter, scanBarFill } from "./bar-fill.ts";
import { timeSignatureAt } from "./signatures.ts";

test("voices that do not fill their bar are found in order, once for each song", () => {
  const first = deepFreeze(
    song("q q q h | 3/4 h / q | +isAnacrusis q | +isFreeTime w | 3(h h h) q\npiano: w | | q | q | h."),
  );
  const found = scanBarFill(first).map(({ trackIndex, barIndex, voiceIndex, deltaTicks }) => [
    trackIndex,
    barIndex,
    voiceIndex,
    deltaTicks,
  ]);
  expect(found).toEqual([
    [0, 0, 0, 960],
    [0, 1, 0, -960],
    [0, 1, 1, -1920],
    [0, 4, 0, 1920],
  ]);
  expect(scanBarFill(first)).toBe(scanBarFill(first));
  const edited = updateBeat(first, at(0, 3), (beat) => ({ ...beat, duration: "quarter" }));
  expect(scanBarFill(edited)).toHaveLength(found.length - 1);
});

test("the scan takes no longer than the song is long", () => {
  expect(growth(scanBarFill)).toBeLessThan(30);
});

test.each([
  ["6/8 e e e", "3.0 / 6.0"],
  ["h. 3(e)", "3.33 / 4.0"],
  ["h. e e.. ", "4.38 / 4.0"],
  ["+isFreeTime q", "1.0 / 4.0"],
])("the meter of %s reads %s", (text, reading) =>
  expect(formatBarFillMeter(barFillMeter(song(text), at(0))!)).toBe(reading),
);

test("a bar that is off by next to nothing does not read as full", () => {
  const meter = { capacity: 4, status: "short", exempt: false, deltaTicks: -1 } as const;
  expect(formatBarFillMeter({ ...meter, current: 3.999 })).toBe("3.999 / 4.0");
  expect(formatBarFillMeter({ ...meter, current: 3.9999 })).toBe("≈4.0 / 4.0");
});

test("differences are told as notes where one fits", () => {
  expect(barFillDelta(-60)).toEqual({ kind: "duration", duration: "sixtyFourth", dots: 0, sign: -1 });
  expect(barFillDelta(1440)).toEqual({ kind: "duration", duration: "quarter", dots: 1, sign: 1 });
  expect(barFillDelta(-100)).toEqual({ kind: "ticks", ticks: 100, sign: -1 });
  expect(barFillDelta(0)).toEqual({ kind: "ticks", ticks: 0, sign: 1 });
});

test("a time signature holds until the next one, and only for bars that exist", () => {
  const { masterBars } = song("w | 3/4 h. | h. | 2/2 w");
  const inForce = [0, 1, 2, 3].map((bar) => timeSignatureAt(masterBars, bar)?.numerator);
  expect(inForce).toEqual([4, 3, 3, 2]);
  expect([-1, 4, 0.5].map((bar) => timeSignatureAt(masterBars, bar))).toEqual([null, null, null]);
});
