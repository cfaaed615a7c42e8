import type { MessageKey } from "@quavrelle/i18n";
import { useT } from "../../i18n/index.ts";

/** The edits that undo would revert, newest first. `labels` comes oldest first. */
export function HistoryPanel({ labels }: { labels: readonly string[] }) {
  const { t } = useT();
  if (labels.length === 0) return <p className="no-history">{t("panel.history.empty")}</p>;
  return (
    <ul className="history">
      {labels.toReversed().map((label, index) => (
        <li key={`${index}:${label}`} className={index === 0 ? "list-row is-current" : "list-row"}>
          {index === 0 && <span className="tag">{t("panel.history.current")}</span>}
          {t(label as MessageKey)}
        </li>
      ))}
    </ul>
  );
}
