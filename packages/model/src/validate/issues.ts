import type { BeatAddress } from "../addresses.ts";

/** Values that a message puts in its text. */
export type IssueParams = Readonly<Record<string, string | number>>;

/** As much of the place as is known. */
export interface IssueLocation extends Partial<BeatAddress> {
  /** Inside the beat's grace notes. */
  readonly inGrace?: true;
}

/** Something wrong in a song. Errors keep it from being saved, warnings do not. */
export interface ValidationIssue {
  readonly severity: "error" | "warning";
  /** The message is "validation." and this. */
  readonly code: string;
  readonly params?: IssueParams;
  readonly location?: IssueLocation;
}

/** What the checks found, in the order in which they found it. */
export interface IssueList {
  error(code: string, params?: IssueParams, location?: IssueLocation): void;
  warning(code: string, params?: IssueParams, location?: IssueLocation): void;
}

/** A list whose entries leave out the params and the location that were not given. */
export function issueList(issues: ValidationIssue[]): IssueList {
  const add =
    (severity: ValidationIssue["severity"]) =>
    (code: string, params?: IssueParams, location?: IssueLocation): void => {
      issues.push({ severity, code, ...(params && { params }), ...(location && { location }) });
    };
  return { error: add("error"), warning: add("warning") };
}

/** A value as a message shows it. A file may hold null, a text or a flag in a number's place. */
export const shown = (value: unknown): string | number => (typeof value === "number" ? value : String(value));

/** The issues that keep a song from being saved. */
export const validationErrors = (issues: readonly ValidationIssue[]): readonly ValidationIssue[] =>
  issues.filter((issue) => issue.severity === "error");

/** `[too-many-voices] {"voices":5,"max":4} @ {"trackIndex":0,"barIndex":3}` */
export function formatIssueForLog({ code, params, location }: ValidationIssue): string {
  const details = params ? ` ${JSON.stringify(params)}` : "";
  return `[${code}]${details}${location ? ` @ ${JSON.stringify(location)}` : ""}`;
}
