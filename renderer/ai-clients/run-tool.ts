import type { ToolPayload, ToolRequest } from "@quavrelle/bridge";
import { getTranslator, TRACK_PRESET_LABEL_KEYS } from "../i18n/index.ts";
import { appPayload } from "./app-actions/action.ts";
import { runAppAction } from "./app-actions/run-app-action.ts";
import { type ApprovalContext, approveAppAction } from "./approval/ask-user.ts";
import { applyCommand, applyHistory } from "./edits/apply.ts";
import { writePayload } from "./edits/outcome.ts";
import { planForTool } from "./plans/index.ts";
import { readContext } from "./reading/read-context.ts";
import { ToolError } from "./tool-error.ts";
import type { WindowServices } from "./window-services.ts";

/**
 * Carries out what an AI client asks for. A refusal that belongs to the edit itself is an answer; rejects with a
 * `ToolError` when the call makes no sense. The signal says that nobody waits for the answer any more.
 */
export async function runTool(
  { id, tool, args, requireApproval, approvalBudgetMs }: ToolRequest,
  services: WindowServices,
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
  if (plan.kind === "app") {
    const refusal = approval && (await approveAppAction(approval, plan.action));
    return appPayload(refusal ?? (await runAppAction(plan.action, services, signal)));
  }
  const outcome = await (plan.kind === "write"
    ? applyCommand(plan, approval)
    : applyHistory(plan.kind, approval));
  if (outcome.applied) services.showEditor();
  return writePayload(outcome, readContext());
}
