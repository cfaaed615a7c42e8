import {
  autoUpdate,
  FloatingFocusManager,
  FloatingNode,
  FloatingPortal,
  useClick,
  useDismiss,
  useFloating,
  useFloatingNodeId,
  useInteractions,
  useListNavigation,
  useTypeahead,
} from "@floating-ui/react";
import { Fragment, type KeyboardEvent, type ReactNode, useId, useRef, useState } from "react";
import { IconChevronUpDown } from "../icons/index.ts";
import { stopGridKeys } from "./keys.ts";
import { listPlacement } from "./placement.ts";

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
 * One of many, from a list; the trigger is named by its label and the chosen value. Typing on the closed list chooses at once; in the open list
 * it only moves.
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
  const [isOpen, setOpen] = useState(false);
  const [activeIndex, setActiveIndex] = useState<number | null>(null);
  const rows = useRef<(HTMLElement | null)[]>([]);
  const isTyping = useRef(false);
  const triggerId = useId();
  const valueId = useId();

  const flat = groups?.flatMap((group) => group.options) ?? options;
  const chosen = flat.find((option) => option.value === value);
  const chosenIndex = chosen ? flat.indexOf(chosen) : null;

  function choose(index: number) {
    const option = flat[index];
    if (!option || option.disabled) return;
    onChange(option.value);
    setOpen(false);
  }

  const nodeId = useFloatingNodeId();
  const { refs, floatingStyles, context } = useFloating({
    nodeId,
    open: isOpen,
    onOpenChange: setOpen,
    placement: "bottom-start",
    middleware: listPlacement({ distance: 4, minHeight: 160, spare: 8, coverReference: true }),
    whileElementsMounted: autoUpdate,
  });
  const { getReferenceProps, getFloatingProps, getItemProps } = useInteractions([
    useClick(context, { enabled: !disabled }),
    useDismiss(context),
    useListNavigation(context, {
      enabled: !disabled,
      listRef: rows,
      activeIndex,
      selectedIndex: chosenIndex,
      onNavigate: setActiveIndex,
      loop: true,
      focusItemOnOpen: chosenIndex !== null,
    }),
    useTypeahead(context, {
      enabled: !disabled,
      listRef: { current: flat.map((option) => (option.disabled ? null : typeaheadText(option))) },
      activeIndex,
      selectedIndex: chosenIndex,
      onMatch: isOpen ? setActiveIndex : choose,
      onTypingChange: (typing) => {
        isTyping.current = typing;
      },
    }),
  ]);

  function renderOption(option: SelectOption<T>) {
    const index = flat.indexOf(option);
    const chooseByKey = (event: KeyboardEvent) => {
      if (event.key !== "Enter" && (event.key !== " " || isTyping.current)) return;
      event.preventDefault();
      choose(index);
    };
    return (
      <div
        key={index}
        ref={(row) => {
          rows.current[index] = row;
        }}
        role="option"
        aria-selected={option === chosen}
        aria-disabled={option.disabled || undefined}
        tabIndex={index === activeIndex ? 0 : -1}
        {...getItemProps({ onClick: () => choose(index), onKeyDown: chooseByKey })}
      >
        {option.icon}
        <span>{option.label}</span>
      </div>
    );
  }

  const classNames = [
    "select-trigger",
    variant === "field" && "value-field",
    (isEmpty || !chosen) && "is-empty",
    className,
  ];
  return (
    <FloatingNode id={nodeId}>
      <button
        type="button"
        ref={refs.setReference}
        className={classNames.filter(Boolean).join(" ")}
        id={triggerId}
        aria-label={ariaLabel}
        aria-labelledby={ariaLabel && `${triggerId} ${valueId}`}
        aria-haspopup="listbox"
        aria-expanded={isOpen}
        disabled={disabled}
        {...getReferenceProps({ onKeyDown: stopGridKeys })}
      >
        {triggerIcon ?? chosen?.icon}
        <span id={valueId} className="select-value">
          {chosen ? chosen.label : placeholder}
        </span>
        <span className="caret" aria-hidden="true">
          {variant === "field" ? <IconChevronUpDown /> : "▾"}
        </span>
      </button>
      {isOpen && (
        <FloatingPortal>
          <FloatingFocusManager context={context} modal={false} returnFocus={returnFocus}>
            <div
              ref={refs.setFloating}
              role="listbox"
              className="select-menu"
              aria-label={ariaLabel}
              style={floatingStyles}
              {...getFloatingProps({ onKeyDown: stopGridKeys })}
            >
              {groups
                ? groups.map((group, i) => (
                    <Fragment key={i}>
                      <div role="presentation">{group.label}</div>
                      {group.options.map(renderOption)}
                    </Fragment>
                  ))
                : options.map(renderOption)}
            </div>
          </FloatingFocusManager>
        </FloatingPortal>
      )}
    </FloatingNode>
  );
}
