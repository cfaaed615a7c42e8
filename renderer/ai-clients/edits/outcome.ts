import type { ToolPayload } from "@quavrelle/bridge";
import { type BeatAddress, validateSong, validationErrors } from "@quavrelle/model";
import { type TargetProblem, UNCHANGED_DIAGNOSIS } from "../plans/plan.ts";
import { describeIssue, describeWarning } from "../reading/issues.ts";
import type { ReadContext } from "../reading/read-context.ts";

interface AppliedEdit {
  readonly applied: true;
  /** What the user's history calls it, in English. */
  readonly undoLabel: string;
  /** Where the cursor stands now; not told after undo and redo. */
  readonly focus?: BeatAddress;
  /** What the edit could not do. */
  readonly unmet?: TargetProblem | null;
}

export interface RefusedEdit {
  readonly applied: false;
  readonly reason: "playback-locked" | "no-op" | "rejected" | "approval-timeout" | "stale";
  /** With "no-op", why nothing changed. */
  readonly noChange?: TargetProblem;
}

/** What became of an edit, an undo or a redo. */
export type WriteOutcome = AppliedEdit | RefusedEdit;

/** What the client hears of it. */
export function writePayload(outcome: WriteOutcome, { model, importWarnings }: ReadContext): ToolPayload {
  const issues = outcome.applied ? validateSong(model) : [];
  const errorCount = validationErrors(issues).length;
  return {
    text: outcome.applied ? appliedText(outcome, errorCount) : refusalText(outcome),
    isError: !outcome.applied,
    data: {
      applied: outcome.applied,
      reason: outcome.applied ? null : outcome.reason,
      undoLabel: outcome.applied ? outcome.undoLabel : null,
      cause: (!outcome.applied && outcome.noChange?.cause) || null,
      focus: (outcome.applied && outcome.focus) || null,
      errorCount,
      validation: issues.map(describeIssue),
      warnings: importWarnings.map(describeWarning),
    },
  };
}

function appliedText({ undoLabel, focus, unmet }: AppliedEdit, errorCount: number): string {
  const place =
    focus &&
    ` The cursor is now at track ${focus.trackIndex}, bar ${focus.barIndex}, voice ${focus.voiceIndex}, beat ${focus.beatIndex}.`;
  const errors = errorCount === 0 ? "no validation errors" : `${errorCount} validation error(s)`;
  const rest = unmet ? `. But ${unmet.message}` : "";
  return `applied(${undoLabel}).${place ?? ""} ${errors}. The user can undo it with Cmd+Z${rest}`;
}

const REFUSALS = {
  "playback-locked": "cannot edit during playback; stop playback and try again",
  rejected:
    "the user did not approve the change; propose something different or explain the intent, then retry",
  "approval-timeout":
    "the user did not respond in time (approval mode is on); Quavrelle is waiting for approval on screen",
  stale:
    "the open song changed while waiting for approval, so nothing was applied; re-read the current state and retry",
} as const;

function refusalText({ reason, noChange = UNCHANGED_DIAGNOSIS }: RefusedEdit): string {
  return reason === "no-op"
    ? `nothing changed: ${noChange.message.replace(/^nothing changed: /, "")}`
    : REFUSALS[reason];
}
