/*
 * Pins the wording of formatRecentDate against a fixed now: a name and a time for today and
 * yesterday, month and day for older dates.
 */
import { createTranslator } from "@quavrelle/i18n";
import { expect, test } from "vitest";
import { formatRecentDate } from "./recent-files.tsx";

/**
 * Months count from zero: this is 1 March 2026, so yesterday lies in February.
 */
const now = new Date(2026, 2, 1, 0, 5);

test.each([
  ["today", new Date(2026, 2, 1, 0, 1), /^Today 12:01/],
  ["a minute after midnight yesterday", new Date(2026, 1, 28, 0, 1), /^Yesterday 12:01/],
  ["two days ago", new Date(2026, 1, 27, 23, 59), /^2\/27$/],
  ["the same day of another year", new Date(2025, 2, 1), /^3\/1$/],
])("%s", (_, date, text) => {
  expect(formatRecentDate(date.toISOString(), createTranslator("en"), now)).toMatch(text);
});

test("a text that is no date gives none", () => {
  expect(formatRecentDate("soon", createTranslator("en"), now)).toBe("");
});
