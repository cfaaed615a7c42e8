import type { ReactNode } from "react";
import { classes } from "./classes.ts";

export interface PanelTab<Id extends string = string> {
  id: Id;
  label: ReactNode;
  /** A count; nothing is shown for 0. */
  badge?: number | undefined;
  warn?: boolean | undefined;
}

interface PanelTabsProps<Id extends string> {
  tabs: readonly PanelTab<Id>[];
  /** The open tab; null while the panel is closed. */
  value: Id | null;
  /** Also called for the tab that is open already. */
  onChange: (id: Id) => void;
  ariaLabel?: string | undefined;
  compact?: boolean;
  variant?: "default" | "segmented";
}

/** The tabs of a panel. Every tab is a tab stop. */
export function PanelTabs<Id extends string>({
  tabs,
  value,
  onChange,
  ariaLabel,
  compact = false,
  variant = "default",
}: PanelTabsProps<Id>) {
  const className = classes("panel-tabs", compact && "is-compact", variant === "segmented" && "is-segmented");
  return (
    <div className={className} role="tablist" aria-label={ariaLabel}>
      {tabs.map((tab) => (
        <button
          key={tab.id}
          type="button"
          role="tab"
          className={classes("ptab", tab.id === value && "on", tab.warn && "warn")}
          aria-selected={tab.id === value}
          onClick={() => onChange(tab.id)}
        >
          {tab.label}
          {tab.badge !== undefined && tab.badge > 0 && <span className="badge">{tab.badge}</span>}
        </button>
      ))}
    </div>
  );
}
