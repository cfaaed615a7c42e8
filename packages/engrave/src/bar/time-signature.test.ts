import { song } from "@quavrelle/model/testing";
import { expect, test } from "vitest";
import { drawnGlyphs, measuredBars } from "../testing.ts";

const signatureOf = (notation: string, bar = 0) => {
  const measured = measuredBars(song(notation), "tab")[bar]!;
  return measured.timeSignature && { ...measured.timeSignature, width: undefined };
};

test.each([
  ["4/4 +timeSignatureCommon w", "common", false],
  ["2/2 +timeSignatureCommon w", "cut", false],
  ["3/4 +timeSignatureCommon h.", "digits", false],
  ["4/4 +timeSignatureCommon +isFreeTime w", "common", true],
])("%s is written as %s", (notation, symbol, parenthesized) => {
  expect(signatureOf(notation)).toMatchObject({ symbol, parenthesized, scale: 1 });
});

test("a signature that goes on is not repeated", () => {
  expect(signatureOf("3/4 h. | h.", 1)).toBeNull();
});

test("digits shrink with the staff: a bass of four strings has them at three quarters", () => {
  expect(signatureOf("bass: 3/4 h.")).toMatchObject({ scale: 0.75, numerator: "3", denominator: "4" });
});

test("the denominator stands centred under a wider numerator", () => {
  const glyphs = drawnGlyphs(song("piano: 12/8 w."), "timeSig1", "timeSig2", "timeSig8");
  const [one, two, eight] = glyphs;
  expect(one!.y).toBe(two!.y);
  expect(eight!.y - one!.y).toBe(2);
  expect(eight!.x).toBeGreaterThan(one!.x);
  expect(eight!.x).toBeLessThan(two!.x);
});
