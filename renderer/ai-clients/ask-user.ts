import type { WindowTool } from "@quavrelle/bridge";
import type { SongModel } from "@quavrelle/model";
import { scoreStore } from "../editing/index.ts";
import { getTranslator } from "../state/index.ts";
import { describeAppAction } from "./app-actions.ts";
import { type ApprovalOutcome, mcpApprovalStore } from "./approval-store.ts";
import { type EditDiff, summarizeEditDiff } from "./edit-diff.ts";
import { type AppAction, type AppActionResult, refused } from "./plans/plan.ts";
import type { RefusedEdit } from "./tool-error.ts";

/** The call that the user is asked about. */
export interface ApprovalContext {
  readonly tool: WindowTool;
  readonly requestId: number;
  readonly budgetMs: number | undefined;
}

function ask(
  { tool, requestId, budgetMs }: ApprovalContext,
  summary: string,
  diff: EditDiff | null,
): Promise<ApprovalOutcome> {
  const title = getTranslator().t(`mcp.tool.${tool}`);
  return mcpApprovalStore.request({ requestId, tool, title, summary, diff }, budgetMs);
}

/**
 * Null when the user approves the edit that makes this song of the open one. What they saw must still be so: when
 * the song or the cursor has changed meanwhile, the edit would be another one.
 */
export async function requestApproval(
  context: ApprovalContext,
  summary: string,
  edited: SongModel,
): Promise<RefusedEdit | null> {
  const { model, selection } = scoreStore.getState();
  const outcome = await ask(context, summary, summarizeEditDiff(model, edited));
  if (outcome === "rejected") return { applied: false, reason: "rejected" };
  if (outcome === "timeout") return { applied: false, reason: "approval-timeout" };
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
  const outcome = await ask(context, describeAppAction(action, filePath), diff);
  if (outcome === "approved") return null;
  return outcome === "rejected"
    ? refused("rejected", "the user did not approve the action")
    : refused("approval-timeout", "the user did not respond in time (approval mode is on)");
}
