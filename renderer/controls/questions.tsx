import { MAX_TEXT_LENGTH } from "@quavrelle/model";
import { type ReactNode, useState } from "react";
import { useT } from "../state/index.ts";
import { useCalm } from "./calm.ts";
import { DialogShell } from "./dialog.tsx";
import { selectOnEntry } from "./fields.tsx";

interface UnsavedChangesDialogProps {
  documentName: string;
  onSave: () => void;
  onDiscard: () => void;
  onCancel: () => void;
}

/** Asks what becomes of unsaved changes before their document goes. */
export function UnsavedChangesDialog({
  documentName,
  onSave,
  onDiscard,
  onCancel,
}: UnsavedChangesDialogProps) {
  const { t } = useT();
  return (
    <DialogShell
      title={t("dialog.unsaved.title")}
      width={440}
      onClose={onCancel}
      footer={
        <>
          <button type="button" className="btn-danger" onClick={onDiscard}>
            {t("dialog.unsaved.discard")}
          </button>
          <span className="spacer" />
          <button type="button" className="btn" onClick={onCancel}>
            {t("common.cancel")}
          </button>
          {/* biome-ignore lint/a11y/noAutofocus: Enter gives the natural answer */}
          <button type="button" className="btn-primary" autoFocus onClick={onSave}>
            {t("common.save")}
          </button>
        </>
      }
    >
      <p>{t("dialog.unsaved.body", { name: documentName })}</p>
    </DialogShell>
  );
}

interface ConfirmDialogProps {
  title: string;
  message: string;
  /** What there is to know before answering. */
  children?: ReactNode;
  width?: number;
  /** "OK" without it. */
  confirmLabel?: string | undefined;
  cancelLabel?: string | undefined;
  /** Confirming destroys something. */
  danger?: boolean;
  /**
   * It appears by itself: it takes no answer until the user has paused in what they were doing, and then only Enter as
   * one. Space may still be meant for the song.
   */
  isSudden?: boolean;
  onConfirm: () => void;
  onCancel: () => void;
}

/** A question with a yes and a way out. */
export function ConfirmDialog({
  title,
  message,
  children,
  width,
  confirmLabel,
  cancelLabel,
  danger = false,
  isSudden = false,
  onConfirm,
  onCancel,
}: ConfirmDialogProps) {
  const { t } = useT();
  const isCalm = useCalm(isSudden);
  return (
    <DialogShell
      title={title}
      width={width}
      onClose={() => isCalm && onCancel()}
      onSubmit={isSudden ? () => isCalm && onConfirm() : undefined}
      footer={
        <>
          <button type="button" className="btn" disabled={!isCalm} onClick={onCancel}>
            {cancelLabel ?? t("common.cancel")}
          </button>
          <button
            type="button"
            disabled={!isCalm}
            className={danger ? "btn-danger is-solid" : "btn-primary"}
            // biome-ignore lint/a11y/noAutofocus: Enter gives the answer asked for, as Space does
            autoFocus={!isSudden}
            onClick={onConfirm}
          >
            {confirmLabel ?? t("common.ok")}
          </button>
        </>
      }
    >
      <p>{message}</p>
      {children}
    </DialogShell>
  );
}

interface PromptDialogProps {
  title: string;
  label?: string | undefined;
  /** The text to start from; later changes of it are ignored. */
  initialValue?: string;
  placeholder?: string | undefined;
  confirmLabel?: string | undefined;
  cancelLabel?: string | undefined;
  /** Gets the text without the white space around it, never an empty one. The caller closes the dialog. */
  onConfirm: (text: string) => void;
  onCancel: () => void;
}

/** Asks for one line of text. */
export function PromptDialog({
  title,
  label,
  initialValue = "",
  placeholder,
  confirmLabel,
  cancelLabel,
  onConfirm,
  onCancel,
}: PromptDialogProps) {
  const { t } = useT();
  const [text, setText] = useState(initialValue);
  const answer = text.trim();

  return (
    <DialogShell
      title={title}
      onClose={onCancel}
      onSubmit={() => answer && onConfirm(answer)}
      footer={
        <>
          <button type="button" className="btn" onClick={onCancel}>
            {cancelLabel ?? t("common.cancel")}
          </button>
          <button type="submit" className="btn-primary" disabled={!answer}>
            {confirmLabel ?? t("common.ok")}
          </button>
        </>
      }
    >
      {label && <p>{label}</p>}
      <input
        type="text"
        className="field"
        aria-label={label || title}
        placeholder={placeholder}
        maxLength={MAX_TEXT_LENGTH}
        // biome-ignore lint/a11y/noAutofocus: there is nothing else to do here than to write
        autoFocus
        value={text}
        onChange={(event) => setText(event.target.value)}
        {...selectOnEntry}
      />
    </DialogShell>
  );
}
