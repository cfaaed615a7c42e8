import type { ToolPayload, ToolRequest } from "@quavrelle/bridge";
import type { MessageKey } from "@quavrelle/i18n";
import { type BeatAddress, clampSelection, validateSong, validationErrors } from "@quavrelle/model";
import { commitFocusedField } from "../controls/index.ts";
import { finishEdit, scoreStore } from "../editing/index.ts";
import { getTranslator, playbackStore, TRACK_PRESET_LABEL_KEYS, windowStore } from "../state/index.ts";
import { runAppAction } from "./app-actions.ts";
import { type ApprovalContext, approveAppAction, requestApproval } from "./ask-user.ts";
import { aiLabel } from "./edit-diff.ts";
import { appPayload, type TargetProblem, UNCHANGED_DIAGNOSIS, type WritePlan } from "./plans/plan.ts";
import { planForTool } from "./plans/plans.ts";
import { describeIssue, describeWarning, type ReadContext, readContext } from "./reading.ts";
import { type RefusedEdit, ToolError } from "./tool-error.ts";

/**
 * Carries out what an AI client asks for. A refusal that belongs to the edit itself is an answer; rejects with a
 * `ToolError` when the call makes no sense. The signal says that nobody waits for the answer any more.
 */
export async function runTool(
  { id, tool, args, requireApproval, approvalBudgetMs }: ToolRequest,
  signal: AbortSignal,
): Promise<ToolPayload> {
  const planned = planForTool(tool, args, {
    trackPresetName: (presetId) => getTranslator().t(TRACK_PRESET_LABEL_KEYS[presetId]),
  });
  if (!planned.ok) throw new ToolError(planned.error);
  const { plan } = planned;
  if (plan.kind === "read") return plan.read(readContext());

  const approval: ApprovalContext | null =
    requireApproval === true ? { tool, requestId: id, budgetMs: approvalBudgetMs } : null;
  // What the user is typing gets into the song first: files are to have it, and between a question and its answer it would
  // make the edit stale.
  if ((approval || plan.kind === "app") && windowStore.getState().isTyping) commitFocusedField();
  if (plan.kind === "app") {
    const refusal = approval && (await approveAppAction(approval, plan.action));
    return appPayload(refusal ?? (await runAppAction(plan.action, signal)));
  }
  const outcome = await (plan.kind === "write"
    ? applyCommand(plan, approval)
    : applyHistory(plan.kind, approval));
  // Under the start screen the edit would stay unseen.
  if (outcome.applied) windowStore.setState({ isStartScreen: false });
  return writePayload(outcome, readContext());
}

/*
 * Edits go through the score store like the user's own, so the same history takes them back. They are never reflowed:
 * a client counts on the bars that it wrote.
 */

/** Makes the edit, once the user has approved it where that is asked for. */
async function applyCommand(
  { command, diagnose, findUnmet }: WritePlan,
  approval: ApprovalContext | null,
): Promise<WriteOutcome> {
  const noOp = (): RefusedEdit => ({
    applied: false,
    reason: "no-op",
    noChange: diagnose(scoreStore.getState().model),
  });
  if (isLocked()) return PLAYBACK_LOCKED;
  if (approval) {
    const edit = finishEdit(scoreStore.getState(), command, REFLOW_OFF);
    if (!edit) return noOp();
    const summary = getTranslator().t(edit.label as MessageKey);
    const refusal = await requestApproval(approval, summary, edit.model);
    if (refusal) return refusal;
    if (isLocked()) return PLAYBACK_LOCKED;
  }
  // A field forgets what was typed for a beat that moves.
  if (windowStore.getState().isTyping && command(scoreStore.getState())?.change) commitFocusedField();
  const result = command(scoreStore.getState());
  const options = { reflow: REFLOW_OFF, keepsSelection: !approval && isUserAtWork() };
  if (!result || !scoreStore.apply(() => result, Date.now(), options)) return noOp();
  const { model, undoStack } = scoreStore.getState();
  const { trackIndex, barIndex, voiceIndex, beatIndex } = clampSelection(model, result.selection).focus;
  return {
    applied: true,
    undoLabel: aiLabel(undoStack.at(-1)!.label),
    focus: { trackIndex, barIndex, voiceIndex, beatIndex },
    unmet: findUnmet(model),
  };
}

/**
 * Whether the user is typing a text for the beat at the cursor, or has just pressed a key: the next may write a note there.
 * Else the cursor goes along with a client's edits, and shows them.
 */
const isUserAtWork = (): boolean =>
  windowStore.getState().isTyping || (globalThis.navigator?.userActivation?.isActive ?? false);

/** Takes back the last edit, or makes it again. */
async function applyHistory(kind: "undo" | "redo", approval: ApprovalContext | null): Promise<WriteOutcome> {
  if (isLocked()) return PLAYBACK_LOCKED;
  const step = scoreStore.getState()[`${kind}Stack`].at(-1);
  if (!step) return { applied: false, reason: "no-op" };
  if (approval) {
    const { t } = getTranslator();
    const summary = t(`mcp.approval.${kind}`, { target: t(step.label as MessageKey) });
    const refusal = await requestApproval(approval, summary, step.model);
    if (refusal) return refusal;
    if (isLocked()) return PLAYBACK_LOCKED;
  }
  scoreStore[kind]({ keepsSelection: !approval && isUserAtWork() });
  return { applied: true, undoLabel: aiLabel(`command.${kind}`) };
}

const isLocked = (): boolean => playbackStore.getState().isPlaying;

const REFLOW_OFF = { pushOverflow: false, fillShortage: false };
const PLAYBACK_LOCKED: RefusedEdit = { applied: false, reason: "playback-locked" };

/** What became of an edit, an undo or a redo. */
type WriteOutcome = AppliedEdit | RefusedEdit;

interface AppliedEdit {
  readonly applied: true;
  /** What the user's history calls it, in English. */
  readonly undoLabel: string;
  /** Where the edit leaves the client's cursor; not told after undo and redo. */
  readonly focus?: BeatAddress;
  /** What the edit could not do. */
  readonly unmet?: TargetProblem | null;
}

/** What the client hears of it. */
function writePayload(outcome: WriteOutcome, { model, importWarnings }: ReadContext): ToolPayload {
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

function refusalText({ reason, noChange = UNCHANGED_DIAGNOSIS }: RefusedEdit): string {
  return reason === "no-op"
    ? `nothing changed: ${noChange.message.replace(/^nothing changed: /, "")}`
    : REFUSALS[reason];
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
