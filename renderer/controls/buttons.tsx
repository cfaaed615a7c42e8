import { actionShortcut, type MenuActionId } from "@quavrelle/bridge";
import { type AriaAttributes, type ComponentProps, type KeyboardEvent, type ReactNode, useRef } from "react";
import { classes } from "./classes.ts";
import { IconChevronRight, IconEllipsis } from "./icons/marks.tsx";
import { Tooltip } from "./tooltip.tsx";

interface ToolButtonProps extends Omit<ComponentProps<"button">, "type"> {
  /** The button's hint and name. */
  label: string;
  /** The action that the button stands for; its shortcut is shown with the hint. */
  action?: MenuActionId | undefined;
  /** Makes it a switch. */
  pressed?: boolean;
}

/** An icon on a bar. */
export const ToolButton = ({ label, action, pressed, className, ...button }: ToolButtonProps) => (
  <Tooltip label={label} keys={action && actionShortcut(action)} placement="bottom">
    <button
      type="button"
      className={classes("icon-btn", pressed && "is-on", className)}
      aria-pressed={pressed}
      {...button}
    />
  </Tooltip>
);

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

interface CheckboxProps {
  /** "mixed" stands for several things of which some are on. */
  checked: boolean | "mixed";
  onChange: (checked: boolean) => void;
  ariaLabel?: string | undefined;
  id?: string | undefined;
  disabled?: boolean | undefined;
}

/** On, off, or partly on. */
export function Checkbox({ checked, onChange, ariaLabel, id, disabled }: CheckboxProps) {
  const showMixed = (input: HTMLInputElement | null) => {
    if (input) input.indeterminate = checked === "mixed";
  };
  return (
    <input
      type="checkbox"
      className="check"
      ref={showMixed}
      id={id}
      aria-label={ariaLabel}
      checked={checked === true}
      disabled={disabled}
      onChange={({ currentTarget }) => {
        const next = currentTarget.checked;
        // The press has ended the mixed state, which stays if the caller refuses.
        showMixed(currentTarget);
        onChange(next);
      }}
    />
  );
}

interface ValueButtonProps {
  value: ReactNode;
  isEmpty?: boolean;
  mono?: boolean;
  ariaLabel?: string | undefined;
  hasPopup?: AriaAttributes["aria-haspopup"];
  fullWidth?: boolean;
  variant?: "chevron" | "field";
  disabled?: boolean | undefined;
  onClick: () => void;
}

/** Shows a value, and opens whatever changes it. A label replaces the value as its name, so it should hold both. */
export function ValueButton({
  value,
  isEmpty = false,
  mono = false,
  ariaLabel,
  hasPopup = "dialog",
  fullWidth = false,
  variant = "chevron",
  disabled,
  onClick,
}: ValueButtonProps) {
  const isField = variant === "field";
  const className = classes(
    "valbtn",
    isEmpty && "is-empty",
    fullWidth && "valbtn-full",
    isField && "value-field",
  );
  return (
    <button
      type="button"
      className={className}
      aria-haspopup={hasPopup}
      aria-label={ariaLabel}
      disabled={disabled}
      onClick={onClick}
    >
      <span className={mono ? "is-mono" : undefined}>{value}</span>
      <span className="caret" aria-hidden="true">
        {isField ? <IconEllipsis /> : <IconChevronRight size={10} />}
      </span>
    </button>
  );
}

export interface SegmentedOption<T> {
  value: T;
  label: ReactNode;
  title?: string | undefined;
  ariaLabel?: string | undefined;
}

interface SegmentedControlProps<T> {
  options: readonly SegmentedOption<NoInfer<T>>[];
  value: T;
  /** Also called when the chosen option is chosen again. */
  onChange: (value: T) => void;
  ariaLabel?: string | undefined;
  className?: string | undefined;
  size?: "md" | "sm";
  disabled?: boolean | undefined;
}

/** One of a few, side by side. One tab stop; the arrow keys move and choose. */
export function SegmentedControl<T>({
  options,
  value,
  onChange,
  ariaLabel,
  className,
  size = "md",
  disabled,
}: SegmentedControlProps<T>) {
  const buttons = useRef<(HTMLButtonElement | null)[]>([]);
  const chosen = options.findIndex((option) => option.value === value);

  function handleKeyDown(event: KeyboardEvent, index: number) {
    const direction = DIRECTIONS[event.key];
    if (!direction) return;
    event.preventDefault();
    const next = (index + direction + options.length) % options.length;
    buttons.current[next]?.focus();
    onChange(options[next]!.value);
  }

  return (
    <div
      className={classes("segmented", size === "sm" && "is-sm", className)}
      role="radiogroup"
      aria-label={ariaLabel}
    >
      {options.map((option, i) => (
        // biome-ignore lint/a11y/useSemanticElements: a radio input cannot hold an icon
        <button
          key={i}
          type="button"
          ref={(button) => {
            buttons.current[i] = button;
          }}
          role="radio"
          aria-checked={i === chosen}
          aria-label={option.ariaLabel}
          title={option.title}
          tabIndex={i === Math.max(chosen, 0) ? 0 : -1}
          disabled={disabled}
          onClick={() => onChange(option.value)}
          onKeyDown={(event) => handleKeyDown(event, i)}
        >
          {option.label}
        </button>
      ))}
    </div>
  );
}

const DIRECTIONS: Record<string, 1 | -1> = { ArrowRight: 1, ArrowDown: 1, ArrowLeft: -1, ArrowUp: -1 };

interface PanelTab<Id extends string = string> {
  id: Id;
  label: string;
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

/** The tabs of a panel. Every tab is a tab stop; the arrow keys switch them, too. */
export function PanelTabs<Id extends string>({
  tabs,
  value,
  onChange,
  ariaLabel,
  compact = false,
  variant = "default",
}: PanelTabsProps<Id>) {
  const className = classes("panel-tabs", compact && "is-compact", variant === "segmented" && "is-segmented");
  const switchByArrows = (event: KeyboardEvent<HTMLElement>, index: number) => {
    const step = event.key === "ArrowRight" ? 1 : event.key === "ArrowLeft" ? -1 : 0;
    if (step === 0 || event.ctrlKey || event.metaKey || event.altKey || event.shiftKey) return;
    event.preventDefault();
    const next = (index + step + tabs.length) % tabs.length;
    event.currentTarget.parentElement?.querySelectorAll<HTMLElement>('[role="tab"]')[next]?.focus();
    onChange(tabs[next]!.id);
  };
  return (
    <div className={className} role="tablist" aria-label={ariaLabel}>
      {tabs.map((tab, index) => (
        <button
          key={tab.id}
          type="button"
          role="tab"
          className={classes("ptab", tab.id === value && "on", tab.warn && "warn")}
          aria-selected={tab.id === value}
          data-label={tab.label}
          onClick={() => onChange(tab.id)}
          onKeyDown={(event) => switchByArrows(event, index)}
        >
          {tab.label}
          {tab.badge !== undefined && tab.badge > 0 && <span className="badge">{tab.badge}</span>}
        </button>
      ))}
    </div>
  );
}
