/*
 * Shows the undo stack of the score store as a list, and follows it through a subscription as
 * edits come and go.
 */
import type { MessageKey } from "@quavrelle/i18n";
import { useStore } from "zustand";
import { scoreStore } from "../../editing/index.ts";
import { useT } from "../../i18n/index.ts";

/** The edits that undo would revert, newest first. */
export function HistoryPanel() {
  const { t } = useT();
  const undoStack = useStore(scoreStore, (state) => state.undoStack);
  // The stack grows at its end, so the list below shows it through `toReversed`, which copies: the
  // store's own array keeps its order.
  if (undoStack.length === 0) return <p className="no-history">{t("panel.history.empty")}</p>;
  return (
    <ul className="history">
      {undoStack.toReversed().map(({ label }, index) => (
        <li key={`${index}:${label}`} className={index === 0 ? "list-row is-current" : "list-row"}>
          {index === 0 && <span className="tag">{t("panel.history.current")}</span>}
          {t(label as MessageKey)}
        </li>
      ))}
    </ul>
  );
}
