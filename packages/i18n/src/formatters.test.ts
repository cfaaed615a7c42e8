/*
 * Checks how numbers, percentages and dates come out in the program's languages, and that
 * formatters made with different options do not get mixed up.
 */
import { expect, test } from "vitest";
import { createFormatters } from "./formatters.ts";
import type { Locale } from "./locale.ts";

test.each<[Locale, string]>([
  ["en", "12000.5"],
  ["ja", "12000.5"],
  ["zh-Hans", "12000.5"],
  ["es", "12000,5"],
  ["pt-BR", "12000,5"],
])("%s writes %s", (locale, text) => {
  expect(createFormatters(locale).number(12000.5)).toBe(text);
});

test("thousands are parted only on request", () => {
  const format = createFormatters("en");
  expect(format.number(1234567)).toBe("1234567");
  expect(format.number(1234567, { useGrouping: true })).toBe("1,234,567");
  // Asked again without options: the grouping format is cached under a key of its own and must not
  // answer here.
  expect(format.number(1234567)).toBe("1234567");
});

test("per cent are whole, dates follow the language", () => {
  expect(createFormatters("en").percent(0.256)).toBe("26%");
  // Months count from zero, so 11 is December.
  const date = new Date(2026, 11, 30);
  expect(createFormatters("en").date(date, { month: "numeric", day: "numeric" })).toBe("12/30");
  expect(createFormatters("es").date(date, { month: "numeric", day: "numeric" })).toBe("30/12");
});
