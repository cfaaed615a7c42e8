import type { ReactNode } from "react";
import { classes } from "./classes.ts";
import { Tooltip } from "./tooltip.tsx";

interface ToggleSwitchProps {
  checked: boolean;
  onChange: (checked: boolean) => void;
  label: string;
  disabled?: boolean | undefined;
}

/** On or off. The label is its hint and its name. */
export function ToggleSwitch({ checked, onChange, label, disabled = false }: ToggleSwitchProps) {
  return (
    <Tooltip label={label}>
      <button
        type="button"
        role="switch"
        className={checked ? "toggle-switch is-on" : "toggle-switch"}
        aria-checked={checked}
        aria-label={label}
        disabled={disabled}
        onClick={() => onChange(!checked)}
      >
        <span />
      </button>
    </Tooltip>
  );
}

interface IconToggleProps {
  label: string;
  pressed: boolean;
  onToggle: () => void;
  /** The icon. */
  children: ReactNode;
  disabled?: boolean | undefined;
  /** Brings its own box, for one that stands alone. */
  boxed?: boolean;
}

/** An icon that stays pressed. Stands in an `IconToggleGroup`, or in a box of its own. */
export function IconToggle({
  label,
  pressed,
  onToggle,
  children,
  disabled = false,
  boxed = false,
}: IconToggleProps) {
  const className = classes("icon-toggle", boxed && "is-boxed", pressed && "is-on");
  return (
    <Tooltip label={label}>
      <button
        type="button"
        className={className}
        aria-pressed={pressed}
        disabled={disabled}
        onClick={onToggle}
      >
        {children}
      </button>
    </Tooltip>
  );
}

export function IconToggleGroup({ ariaLabel, children }: { ariaLabel: string; children: ReactNode }) {
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset would bring a legend and a box of its own
    <div className="icon-toggle-group" role="group" aria-label={ariaLabel}>
      {children}
    </div>
  );
}
