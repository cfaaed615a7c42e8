import { createTranslator } from "@quavrelle/i18n";
import type { IssueLocation } from "@quavrelle/model";
import { expect, test } from "vitest";
import { describeIssue } from "./song-texts.ts";

const translator = createTranslator("en");

test.each<[IssueLocation | undefined, string]>([
  [undefined, ""],
  [{ trackIndex: 0, barIndex: 3, voiceIndex: 0, beatIndex: 1 }, "Track 1 / Bar 4 / Beat 2: "],
  [{ trackIndex: 1, barIndex: 0, voiceIndex: 1 }, "Track 2 / Bar 1 / Voice 2: "],
])("an issue at %o", (location, prefix) => {
  const issue = { severity: "warning", code: "bar-not-full", params: { total: 1, capacity: 2 } } as const;
  const message = describeIssue(translator, issue);
  expect(describeIssue(translator, location ? { ...issue, location } : issue)).toBe(prefix + message);
});
