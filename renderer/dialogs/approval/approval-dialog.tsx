import { formatCombo } from "@quavrelle/bridge";
import type { ApprovalRequest, EditDiff } from "../../contracts/index.ts";
import { useT } from "../../i18n/index.ts";
import { DialogShell } from "../frame/index.ts";
import { formatDiffLabel, formatDiffLocation, formatDiffValue } from "./diff-texts.ts";
import { useCalm } from "./use-calm.ts";
import { useRemainingSeconds } from "./use-remaining-seconds.ts";

interface McpApprovalDialogProps {
  request: ApprovalRequest;
  onApprove: () => void;
  onReject: () => void;
  /** Called when the time for an answer is over. */
  onExpire: () => void;
}

/**
 * Asks whether an AI client may do what it wants to. It can appear at any moment: what the user was just typing or
 * clicking never approves. Draw it anew, by its key, for each request.
 */
export function McpApprovalDialog({ request, onApprove, onReject, onExpire }: McpApprovalDialogProps) {
  const { t } = useT();
  const seconds = useRemainingSeconds(request.expiresAt, onExpire);
  const isCalm = useCalm();
  const isUndoable = request.diff !== null && request.tool !== "replaceDocument";
  return (
    <DialogShell
      title={t("dialog.mcpApproval.title")}
      width={520}
      onClose={onReject}
      footer={
        <>
          {/* biome-ignore lint/a11y/noAutofocus: a key that was meant for the score must not approve */}
          <button type="button" className="btn-danger" autoFocus onClick={onReject}>
            {t("dialog.mcpApproval.reject")}
          </button>
          <span className="spacer" />
          <span className="hint num">{t("dialog.mcpApproval.countdown", { seconds })}</span>
          <button type="button" className="btn-primary" disabled={!isCalm} onClick={onApprove}>
            {t("dialog.mcpApproval.approve")}
          </button>
        </>
      }
    >
      <p>{t("dialog.mcpApproval.intro", { title: request.title })}</p>
      <p className="approval-summary">{request.summary}</p>
      <Changes diff={request.diff} />
      {isUndoable && <p className="hint">{t("dialog.mcpApproval.note", { undo: formatCombo("Mod+z") })}</p>}
    </DialogShell>
  );
}

function Changes({ diff }: { diff: EditDiff | null }) {
  const translator = useT();
  const { t } = translator;
  if (!diff) return <p className="hint">{t("dialog.mcpApproval.noModelChange")}</p>;
  if (!diff.changed) return <p className="hint">{t("dialog.mcpApproval.noChange")}</p>;
  return (
    <>
      <ul className="diff">
        {diff.entries.map(({ path, location, field, before, after }) => (
          <li key={path}>
            <span>
              {location.length > 0 && <small>{formatDiffLocation(translator, location)} </small>}
              {formatDiffLabel(translator, field)}
            </span>
            <span>
              {formatDiffValue(translator, before)} → <b>{formatDiffValue(translator, after)}</b>
            </span>
          </li>
        ))}
      </ul>
      {diff.truncated && (
        <p className="hint">{t("dialog.mcpApproval.truncated", { count: diff.entries.length })}</p>
      )}
      {diff.omittedDetail && <p className="hint">{t("dialog.mcpApproval.omittedDetail")}</p>}
    </>
  );
}
