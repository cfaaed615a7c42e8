import {
  autoUpdate,
  FloatingNode,
  FloatingPortal,
  useFloating,
  useFloatingNodeId,
  useFloatingRootContext,
  useInteractions,
  useListNavigation,
  useTypeahead,
} from "@floating-ui/react";
import type { NoteValue } from "@quavrelle/model";
import { Fragment, type KeyboardEvent, type ReactNode, useId, useMemo, useRef, useState } from "react";
import { gmFamilyGroups, gmProgramKey, useT } from "../state/index.ts";
import { classes } from "./classes.ts";
import { FloatingFocus } from "./floating-focus.tsx";
import { IconChevronDown, IconChevronUpDown } from "./icons/marks.tsx";
import { IconNoteValue, type NoteGlyphValue } from "./icons/notation.tsx";
import { stopGridKeys } from "./keys.ts";
import { MenuAnchor } from "./menus.tsx";
import { listPlacement } from "./placement.ts";
import { Tooltip } from "./tooltip.tsx";
import { useListDismiss } from "./use-list-dismiss.ts";

export interface SelectOption<T> {
  /** Told apart by identity. */
  value: T;
  label: ReactNode;
  icon?: ReactNode;
  disabled?: boolean | undefined;
  /** What typing searches, where the label is no text. */
  text?: string | undefined;
}

interface SelectOptionGroup<T> {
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

/**
 * One of many, from a list; the trigger is named by its label and the chosen value. Typing on the closed list
 * chooses at once; in the open list it only moves. After that, and after a click on an option, Enter submits the form
 * around it.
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
  /** Whoever chose without Enter doesn't want the list with it. */
  const isEnterFree = useRef(false);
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
      onMatch: (index) => {
        isEnterFree.current = true;
        choose(index);
      },
    }),
  ]);

  function handleKeyDown(event: KeyboardEvent<HTMLButtonElement>) {
    stopGridKeys(event);
    const { form } = event.currentTarget;
    if (event.key === "Enter" && isEnterFree.current && form) {
      event.preventDefault();
      form.requestSubmit();
    }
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
          onBlur: () => {
            isEnterFree.current = false;
          },
        })}
      >
        {triggerIcon ?? chosen?.icon}
        <span id={valueId} className="select-value">
          {chosen ? chosen.label : placeholder}
        </span>
        <span className="caret" aria-hidden="true">
          {variant === "field" ? <IconChevronUpDown /> : <IconChevronDown size={10} />}
        </span>
      </button>
      {anchor && (
        <SelectList
          trigger={anchor}
          options={flat}
          groups={groups}
          texts={texts}
          chosenIndex={chosen ? chosenIndex : null}
          isEmpty={isEmpty}
          onChoose={choose}
          onClick={(index) => {
            isEnterFree.current = true;
            choose(index);
          }}
          onClose={() => setAnchor(null)}
          ariaLabel={ariaLabel}
          returnFocus={returnFocus}
        />
      )}
    </>
  );
}

/** The text by which typing finds an option. */
function typeaheadText({ text, label, value }: SelectOption<unknown>): string {
  return text ?? (typeof label === "string" ? label : String(value));
}

interface SelectListProps<T> {
  trigger: Element;
  /** All options, also those of the groups. */
  options: readonly SelectOption<T>[];
  groups: readonly SelectOptionGroup<T>[] | undefined;
  /** What typing searches, for each option; null for one that cannot be chosen. */
  texts: (string | null)[];
  chosenIndex: number | null;
  /** The chosen option sets nothing. */
  isEmpty: boolean;
  /** By key. */
  onChoose: (index: number) => void;
  onClick: (index: number) => void;
  onClose: () => void;
  ariaLabel: string | undefined;
  returnFocus: boolean;
}

/** The open list of a `Select`. It is open for as long as it is mounted. */
function SelectList<T>({
  trigger,
  options,
  groups,
  texts,
  chosenIndex,
  isEmpty,
  onChoose,
  onClick,
  onClose,
  ariaLabel,
  returnFocus,
}: SelectListProps<T>) {
  const [activeIndex, setActiveIndex] = useState<number | null>(chosenIndex);
  const rows = useRef<(HTMLElement | null)[]>([]);
  const isTyping = useRef(false);
  const nodeId = useFloatingNodeId();
  const { refs, floatingStyles, context } = useFloating({
    nodeId,
    open: true,
    onOpenChange: onClose,
    elements: { reference: trigger },
    placement: "bottom-start",
    middleware: listPlacement({ distance: 4, minHeight: 160, spare: 8, coverReference: true }),
    whileElementsMounted: autoUpdate,
  });
  const { getFloatingProps, getItemProps } = useInteractions([
    useListDismiss(context),
    useListNavigation(context, {
      listRef: rows,
      activeIndex,
      selectedIndex: chosenIndex,
      onNavigate: setActiveIndex,
      loop: true,
      focusItemOnOpen: chosenIndex !== null,
    }),
    useTypeahead(context, {
      listRef: { current: texts },
      activeIndex,
      selectedIndex: chosenIndex,
      onMatch: setActiveIndex,
      onTypingChange: (typing) => {
        isTyping.current = typing;
      },
    }),
  ]);

  /** Keys that quickly follow the one that opened the list are for the list already. */
  const takeFocus = useRef((list: HTMLElement | null) => {
    refs.setFloating(list);
    if (list && chosenIndex !== null) rows.current[chosenIndex]?.focus({ preventScroll: true });
  });

  /** A key with Ctrl or Cmd is for the program, and whoever uses the program is done with the list. */
  const handleKeyDown = (event: KeyboardEvent) => {
    stopGridKeys(event);
    if ((event.ctrlKey || event.metaKey) && event.key !== "Control" && event.key !== "Meta") onClose();
  };

  function renderOption(option: SelectOption<T>) {
    const index = options.indexOf(option);
    const chooseByKey = (event: KeyboardEvent) => {
      if (event.key !== "Enter" && (event.key !== " " || isTyping.current)) return;
      event.preventDefault();
      onChoose(index);
    };
    return (
      <div
        key={index}
        ref={(row) => {
          rows.current[index] = row;
        }}
        role="option"
        className={isEmpty && index === chosenIndex ? "is-none" : undefined}
        aria-selected={index === chosenIndex}
        aria-disabled={option.disabled || undefined}
        tabIndex={index === activeIndex ? 0 : -1}
        {...getItemProps({ onClick: () => onClick(index), onKeyDown: chooseByKey })}
      >
        {option.icon}
        <span>{option.label}</span>
      </div>
    );
  }

  return (
    <FloatingNode id={nodeId}>
      <FloatingPortal>
        <FloatingFocus context={context} modal={false} returnFocus={returnFocus}>
          <div
            ref={takeFocus.current}
            role="listbox"
            className="select-menu"
            aria-label={ariaLabel}
            style={floatingStyles}
            {...getFloatingProps({ onKeyDown: handleKeyDown })}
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
        </FloatingFocus>
      </FloatingPortal>
    </FloatingNode>
  );
}

interface GmProgramSelectProps {
  /** A General MIDI program. */
  value: number;
  onChange: (program: number) => void;
  ariaLabel?: string;
  variant?: "default" | "field";
}

/** One of the 128 General MIDI sounds, by family and name. */
export function GmProgramSelect({ value, onChange, ariaLabel, variant }: GmProgramSelectProps) {
  const { t } = useT();
  const groups = useMemo(
    () =>
      gmFamilyGroups().map(({ labelKey, programs }) => ({
        label: t(labelKey),
        options: programs.map((program) => ({ value: program, label: t(gmProgramKey(program)!) })),
      })),
    [t],
  );
  return (
    <Select
      value={value}
      onChange={onChange}
      groups={groups}
      ariaLabel={ariaLabel ?? t("panel.gm.label")}
      placeholder={t("panel.gm.unknown", { program: value })}
      {...(variant && { variant })}
    />
  );
}

export const NOTE_VALUE_OPTIONS = [
  { value: "whole", labelKey: "music.duration.whole", glyph: 1 },
  { value: "half", labelKey: "music.duration.half", glyph: 2 },
  { value: "quarter", labelKey: "music.duration.quarter", glyph: 4 },
  { value: "eighth", labelKey: "music.duration.eighth", glyph: 8 },
  { value: "sixteenth", labelKey: "music.duration.sixteenth", glyph: 16 },
  { value: "thirtySecond", labelKey: "music.duration.thirtySecond", glyph: 32 },
  { value: "sixtyFourth", labelKey: "music.duration.sixtyFourth", glyph: 64 },
] as const satisfies readonly { value: NoteValue; labelKey: string; glyph: NoteGlyphValue }[];

const QUARTER = NOTE_VALUE_OPTIONS[2];

interface NoteValueControlProps {
  /** Anything but the seven names shows a quarter, and none of the menu's entries as chosen. */
  value: NoteValue | string;
  onChange: (value: NoteValue) => void;
  disabled?: boolean | undefined;
}

/** The note value of the next note, with a menu of all seven. */
export function NoteValueControl({ value, onChange, disabled = false }: NoteValueControlProps) {
  const { t } = useT();
  const current = NOTE_VALUE_OPTIONS.find((option) => option.value === value) ?? QUARTER;
  const name = t(current.labelKey);
  return (
    <MenuAnchor
      label={t("music.noteValue")}
      returnFocus={false}
      items={NOTE_VALUE_OPTIONS.map((option) => ({
        key: option.value,
        label: (
          <>
            <IconNoteValue value={option.glyph} size={14} />
            {t(option.labelKey)}
          </>
        ),
        active: option.value === value,
        onSelect: () => onChange(option.value),
      }))}
    >
      {(trigger) => (
        <Tooltip label={t("music.noteValue")} placement="bottom" disabled={trigger["aria-expanded"]}>
          <button
            type="button"
            className="note-value-pill"
            aria-label={t("music.noteValue.current", { name })}
            disabled={disabled}
            {...trigger}
          >
            <IconNoteValue value={current.glyph} size={14} />
            <span className="widest-name">
              {NOTE_VALUE_OPTIONS.map(({ value, labelKey }) => (
                <span key={value} hidden={value !== current.value}>
                  {t(labelKey)}
                </span>
              ))}
            </span>
            <span className="caret" aria-hidden="true">
              <IconChevronDown size={10} />
            </span>
          </button>
        </Tooltip>
      )}
    </MenuAnchor>
  );
}
