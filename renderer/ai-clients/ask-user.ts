import type { ToolRequest, WindowTool } from "@quavrelle/bridge";
import type { SongModel } from "@quavrelle/model";
import { buttonsReleased } from "../controls/index.ts";
import { scoreStore } from "../editing/index.ts";
import { getTranslator } from "../state/index.ts";
import { describeAppAction } from "./app-actions.ts";
import { prepareQuestion } from "./approval-question.tsx";
import { type ApprovalOutcome, MAX_BUDGET_MS, mcpApprovalStore } from "./approval-store.ts";
import { type EditDiff, summarizeEditDiff } from "./edit-diff.ts";
import { type AppAction, type AppActionResult, refused } from "./plans/plan.ts";
import type { RefusedEdit } from "./tool-error.ts";

/** The call that the user is asked about. */
export interface ApprovalContext {
  readonly tool: WindowTool;
  readonly requestId: number;
  readonly budgetMs: number;
}

/**
 * Null when the user needn't be asked about the request. Waits while a mouse button is down, as what is being dragged would
 * go on beneath the question; that takes from the time for the answer.
 */
export async function approvalFor({
  id,
  tool,
  requireApproval,
  approvalBudgetMs = MAX_BUDGET_MS,
}: ToolRequest): Promise<ApprovalContext | null> {
  if (!requireApproval) return null;
  const deadline = Date.now() + approvalBudgetMs;
  await prepareQuestion();
  await buttonsReleased(approvalBudgetMs);
  return { tool, requestId: id, budgetMs: Math.max(0, deadline - Date.now()) };
}

interface Question {
  readonly summary: string;
  readonly diff: EditDiff | null;
  /** What the user must not miss. */
  readonly warning: string | null;
}

/** The user's answer. A question ends with its song: "stale" says that another one, or another file, is open by now. */
async function ask(
  { tool, requestId, budgetMs }: ApprovalContext,
  question: Question,
): Promise<ApprovalOutcome | "stale"> {
  const { documentInstance, filePath } = scoreStore.getState();
  const isGone = () => {
    const now = scoreStore.getState();
    return now.documentInstance !== documentInstance || now.filePath !== filePath;
  };
  const leave = scoreStore.subscribe(() => {
    if (isGone()) mcpApprovalStore.cancel(requestId);
  });
  const title = getTranslator().t(`mcp.tool.${tool}`);
  const outcome = await mcpApprovalStore.request({ requestId, tool, title, ...question }, budgetMs);
  leave();
  return isGone() ? "stale" : outcome;
}

/**
 * Null when the user approves the edit that makes this song of the open one. What they saw must still be so: when
 * the song or the cursor has changed meanwhile, the edit would be another one.
 */
export async function requestApproval(
  context: ApprovalContext,
  summary: string,
  edited: SongModel,
  warning: string | null = null,
): Promise<RefusedEdit | null> {
  const { model, selection } = scoreStore.getState();
  const outcome = await ask(context, { summary, diff: summarizeEditDiff(model, edited), warning });
  if (outcome === "timeout") return { applied: false, reason: "approval-timeout" };
  if (outcome !== "approved") return { applied: false, reason: outcome };
  const now = scoreStore.getState();
  const isStale = now.model !== model || now.selection !== selection;
  return isStale ? { applied: false, reason: "stale" } : null;
}

/** Null when the user approves the action. */
export async function approveAppAction(
  context: ApprovalContext,
  action: AppAction,
): Promise<AppActionResult | null> {
  const { model, filePath } = scoreStore.getState();
  const diff = action.kind === "replaceDocument" ? summarizeEditDiff(model, action.song) : null;
  const outcome = await ask(context, { ...describeAppAction(action, filePath), diff });
  return outcome === "approved" ? null : refused(...APP_REFUSALS[outcome]);
}

const APP_REFUSALS: Readonly<Record<"rejected" | "timeout" | "stale", [reason: string, message: string]>> = {
  rejected: ["rejected", "the user did not approve the action"],
  timeout: [
    "approval-timeout",
    "nothing was done: the user did not respond in time (approval mode is on), and is no longer asked. Tell them, then call again",
  ],
  stale: [
    "stale",
    "nothing was done: the song that this was about is no longer open. Re-read the current state, then call again",
  ],
};
