import { formatCombo } from "@quavrelle/bridge";
import type { MessageKey, Translator } from "@quavrelle/i18n";
import { useEffect, useEffectEvent, useState } from "react";
import { DialogShell, useCalm } from "../controls/index.ts";
import { useT } from "../state/index.ts";
import type { ApprovalRequest } from "./approval-store.ts";
import type { DiffLabel, DiffValue, EditDiff, EditDiffEntry } from "./edit-diff.ts";

interface McpApprovalDialogProps {
  request: ApprovalRequest;
  onApprove: () => void;
  onReject: () => void;
  /** Called when the time for an answer is over. */
  onExpire: () => void;
}

/**
 * Asks whether an AI client may do what it wants to. It can appear at any moment: what the user was just typing or
 * clicking is no answer. Draw it anew, by its key, for each request.
 */
export function McpApprovalDialog({ request, onApprove, onReject, onExpire }: McpApprovalDialogProps) {
  const { t } = useT();
  const seconds = useRemainingSeconds(request.expiresAt, onExpire);
  const isCalm = useCalm();
  const reject = () => isCalm && onReject();
  const wayBack = request.tool === "undo" ? "Mod+Shift+z" : "Mod+z";
  const isUndoable = request.diff !== null && request.tool !== "replaceDocument";
  return (
    <DialogShell
      title={t("dialog.mcpApproval.title")}
      width={520}
      onClose={reject}
      footer={
        <>
          <button
            type="button"
            className="btn-danger"
            // biome-ignore lint/a11y/noAutofocus: a key that was meant for the score must not approve
            autoFocus
            // Disabled, it would lose the focus.
            aria-disabled={!isCalm}
            onClick={reject}
          >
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
      {request.warning && <p className="approval-warning">{request.warning}</p>}
      <p className="approval-summary">{request.summary}</p>
      <Changes diff={request.diff} />
      {isUndoable && <p className="hint">{t("dialog.mcpApproval.note", { undo: formatCombo(wayBack) })}</p>}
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
        {diff.entries.map((entry) => (
          <li key={entry.path}>
            <span>
              {entry.location.length > 0 && <small>{formatDiffLocation(translator, entry.location)} </small>}
              {formatDiffLabel(translator, entry.field)}
            </span>
            <Change {...entry} />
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

/** What a client writes may turn the direction of text: within its own value alone. */
function Change({ before, after, sentence }: EditDiffEntry) {
  const translator = useT();
  const { t } = translator;
  if (sentence) return <b>{t(sentence.key, sentence.params)}</b>;
  return (
    <span>
      <bdi>{formatDiffValue(translator, before)}</bdi> →{" "}
      <b>
        <bdi>{formatDiffValue(translator, after)}</bdi>
      </b>
    </span>
  );
}

function formatDiffLabel({ t, format }: Translator, { key, fallback, index }: DiffLabel): string {
  const name = key === null ? fallback : t(key as MessageKey);
  return index === undefined ? name : t("diff.indexed", { name, index: format.number(index) });
}

/** From the outside in: "Track 3 / Bar 2". */
const formatDiffLocation = (translator: Translator, labels: readonly DiffLabel[]): string =>
  labels.map((label) => formatDiffLabel(translator, label)).join(translator.t("diff.locationSeparator"));

function formatDiffValue({ t }: Translator, value: DiffValue): string {
  if (value.kind === "text") return value.value;
  if (value.kind === "boolean") return t(value.value ? "diff.value.on" : "diff.value.off");
  return t(`diff.value.${value.kind}`);
}

/** Counts down to a time of the wall clock, and says when it has come. */
function useRemainingSeconds(expiresAt: number, onExpire: () => void): number {
  const [seconds, setSeconds] = useState(() => secondsUntil(expiresAt));
  const expire = useEffectEvent(onExpire);
  useEffect(() => {
    setSeconds(secondsUntil(expiresAt));
    const timer = setInterval(() => {
      const left = secondsUntil(expiresAt);
      setSeconds(left);
      if (left > 0) return;
      clearInterval(timer);
      expire();
    }, 1000);
    return () => clearInterval(timer);
  }, [expiresAt]);
  return seconds;
}

const secondsUntil = (time: number): number => Math.max(0, Math.ceil((time - Date.now()) / 1000));
