import { useFloatingRootContext, useInteractions, useTypeahead } from "@floating-ui/react";
import { type KeyboardEvent, type ReactNode, useId, useState } from "react";
import { IconChevronUpDown } from "../icons/index.ts";
import { classes } from "./classes.ts";
import { stopGridKeys } from "./keys.ts";
import { SelectList } from "./select-list.tsx";

export interface SelectOption<T> {
  /** Told apart by identity. */
  value: T;
  label: ReactNode;
  icon?: ReactNode;
  disabled?: boolean | undefined;
  /** What typing searches, where the label is no text. */
  text?: string | undefined;
}

export interface SelectOptionGroup<T> {
  label: string;
  options: readonly SelectOption<T>[];
}

export interface SelectProps<T> {
  value: T;
  onChange: (value: T) => void;
  options?: readonly SelectOption<NoInfer<T>>[];
  /** Wins over `options`. */
  groups?: readonly SelectOptionGroup<NoInfer<T>>[] | undefined;
  ariaLabel?: string | undefined;
  disabled?: boolean | undefined;
  className?: string | undefined;
  /** Shown while no option has the value. */
  placeholder?: ReactNode;
  /** Stands on the trigger instead of the chosen option's icon. */
  triggerIcon?: ReactNode;
  variant?: "default" | "field";
  isEmpty?: boolean;
  /** Whether the trigger has the focus again when the list closes. */
  returnFocus?: boolean;
}

/** The text by which typing finds an option. */
export function typeaheadText({ text, label, value }: SelectOption<unknown>): string {
  return text ?? (typeof label === "string" ? label : String(value));
}

/**
 * One of many, from a list; the trigger is named by its label and the chosen value. Typing on the closed list
 * chooses at once; in the open list it only moves.
 */
export function Select<T>({
  value,
  onChange,
  options = [],
  groups,
  ariaLabel,
  disabled = false,
  className,
  placeholder,
  triggerIcon,
  variant = "default",
  isEmpty = false,
  returnFocus = true,
}: SelectProps<T>) {
  /** The trigger while the list hangs on it. */
  const [anchor, setAnchor] = useState<Element | null>(null);
  const isOpen = anchor !== null;
  const triggerId = useId();
  const valueId = useId();

  const flat = groups?.flatMap((group) => group.options) ?? options;
  const chosenIndex = flat.findIndex((option) => option.value === value);
  const chosen = flat[chosenIndex];
  const texts = flat.map((option) => (option.disabled ? null : typeaheadText(option)));

  function choose(index: number) {
    const option = flat[index];
    if (!option || option.disabled) return;
    onChange(option.value);
    setAnchor(null);
  }

  const context = useFloatingRootContext({
    open: isOpen,
    elements: { reference: anchor, floating: null },
  });
  const { getReferenceProps } = useInteractions([
    useTypeahead(context, {
      enabled: !isOpen,
      listRef: { current: texts },
      activeIndex: null,
      selectedIndex: chosenIndex,
      onMatch: choose,
    }),
  ]);

  function handleKeyDown(event: KeyboardEvent) {
    stopGridKeys(event);
    if (event.key !== "ArrowDown" && event.key !== "ArrowUp") return;
    event.preventDefault();
    setAnchor(event.currentTarget);
  }

  return (
    <>
      <button
        type="button"
        className={classes(
          "select-trigger",
          variant === "field" && "value-field",
          (isEmpty || !chosen) && "is-empty",
          className,
        )}
        id={triggerId}
        aria-label={ariaLabel}
        aria-labelledby={ariaLabel && `${triggerId} ${valueId}`}
        aria-haspopup="listbox"
        aria-expanded={isOpen}
        disabled={disabled}
        {...getReferenceProps({
          onClick: (event) => setAnchor(isOpen ? null : event.currentTarget),
          onKeyDown: handleKeyDown,
        })}
      >
        {triggerIcon ?? chosen?.icon}
        <span id={valueId} className="select-value">
          {chosen ? chosen.label : placeholder}
        </span>
        <span className="caret" aria-hidden="true">
          {variant === "field" ? <IconChevronUpDown /> : "▾"}
        </span>
      </button>
      {anchor && (
        <SelectList
          trigger={anchor}
          options={flat}
          groups={groups}
          texts={texts}
          chosenIndex={chosen ? chosenIndex : null}
          onChoose={choose}
          onClose={() => setAnchor(null)}
          ariaLabel={ariaLabel}
          returnFocus={returnFocus}
        />
      )}
    </>
  );
}
