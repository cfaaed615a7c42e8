import type { ValidationIssue } from "../issue.ts";

/** The issues that keep a song from being saved. */
export const validationErrors = (issues: readonly ValidationIssue[]): readonly ValidationIssue[] =>
  issues.filter((issue) => issue.severity === "error");

/** `[too-many-voices] {"voices":5,"max":4} @ {"trackIndex":0,"barIndex":3}` */
export function formatIssueForLog({ code, params, location }: ValidationIssue): string {
  const details = params ? ` ${JSON.stringify(params)}` : "";
  return `[${code}]${details}${location ? ` @ ${JSON.stringify(location)}` : ""}`;
}
