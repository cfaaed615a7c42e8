import { type ReactNode, useId } from "react";
import { useT } from "../i18n/index.ts";
import { IconClose } from "../icons/index.ts";

/** Unsaved work that a crash left behind. */
export interface RecoveryNotice {
  readonly entryCount: number;
  /** ISO 8601. */
  readonly latestSavedAt: string;
  readonly onRestore: () => void;
  readonly onDiscard: () => void;
  readonly onDismiss: () => void;
}

export interface TelemetryNotice {
  readonly onOpenSettings: () => void;
  readonly onDismiss: () => void;
}

export function RecoveryCard({ entryCount, latestSavedAt, onRestore, onDiscard, onDismiss }: RecoveryNotice) {
  const { t, format } = useT();
  const savedAt = new Date(latestSavedAt);
  const time = Number.isNaN(savedAt.getTime())
    ? ""
    : format.date(savedAt, { dateStyle: "medium", timeStyle: "short" });
  return (
    <section className="notice" role="status">
      <b>{t("welcome.recovery.title")}</b>
      <small>{t("welcome.recovery.summary", { count: entryCount, time })}</small>
      <div>
        <button type="button" className="btn" onClick={onDiscard}>
          {t("welcome.recovery.discard")}
        </button>
        <button type="button" className="btn-primary" onClick={onRestore}>
          {t("welcome.recovery.restore")}
        </button>
      </div>
      <CloseButton label={t("welcome.recovery.dismiss")} onClick={onDismiss} />
    </section>
  );
}

/** Says once what is counted, and where that can be turned off. */
export function TelemetryCard({ onOpenSettings, onDismiss }: TelemetryNotice): ReactNode {
  const { t } = useT();
  const headingId = useId();
  return (
    <section className="notice is-info" aria-labelledby={headingId}>
      <h2 id={headingId}>{t("welcome.telemetry.title")}</h2>
      <small>{t("welcome.telemetry.body")}</small>
      <div>
        <button type="button" className="btn" onClick={onOpenSettings}>
          {t("welcome.telemetry.openSettings")}
        </button>
      </div>
      <CloseButton label={t("common.close")} onClick={onDismiss} />
    </section>
  );
}

const CloseButton = ({ label, onClick }: { label: string; onClick: () => void }) => (
  <button type="button" className="icon-btn is-mini" aria-label={label} onClick={onClick}>
    <IconClose />
  </button>
);
