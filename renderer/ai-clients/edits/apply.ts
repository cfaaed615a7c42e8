import type { MessageKey } from "@quavrelle/i18n";
import { playbackStore, scoreStore } from "../../editing/index.ts";
import { getTranslator } from "../../i18n/index.ts";
import { type ApprovalContext, requestApproval } from "../approval/ask-user.ts";
import { aiLabel } from "../english.ts";
import type { WritePlan } from "../plans/plan.ts";
import type { RefusedEdit, WriteOutcome } from "./outcome.ts";

/*
 * Edits of AI clients go through the score store like the user's own, so the same history takes them back. They
 * are never reflowed: a client counts on the bars that it wrote.
 */

const REFLOW_OFF = { pushOverflow: false, fillShortage: false };
const PLAYBACK_LOCKED: RefusedEdit = { applied: false, reason: "playback-locked" };

const isLocked = (): boolean => playbackStore.getState().isPlaying;

/** Makes the edit, once the user has approved it where that is asked for. */
export async function applyCommand(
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
    const result = command(scoreStore.getState());
    if (!result) return noOp();
    const summary = getTranslator().t(result.label as MessageKey);
    const refusal = await requestApproval(approval, summary, result.model);
    if (refusal) return refusal;
    if (isLocked()) return PLAYBACK_LOCKED;
  }
  if (!scoreStore.apply(command, Date.now(), { reflow: REFLOW_OFF })) return noOp();
  const { model, undoStack, selection } = scoreStore.getState();
  const { trackIndex, barIndex, voiceIndex, beatIndex } = selection.focus;
  return {
    applied: true,
    undoLabel: aiLabel(undoStack.at(-1)!.label),
    focus: { trackIndex, barIndex, voiceIndex, beatIndex },
    unmet: findUnmet(model),
  };
}

/** Takes back the last edit, or makes it again. */
export async function applyHistory(
  kind: "undo" | "redo",
  approval: ApprovalContext | null,
): Promise<WriteOutcome> {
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
  scoreStore[kind]();
  return { applied: true, undoLabel: aiLabel(`command.${kind}`) };
}
