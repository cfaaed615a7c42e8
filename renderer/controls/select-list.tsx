/*
 * Shows the options in a floating listbox under the trigger and reports the chosen one by its
 * index. Floating UI handles the position, dismissal, arrow keys and typeahead, which share
 * `activeIndex`, the row that has the tab stop. Choosing and closing are left to the caller, who
 * ends the list by unmounting it.
 */
import {
  autoUpdate,
  FloatingFocusManager,
  FloatingNode,
  FloatingPortal,
  useDismiss,
  useFloating,
  useFloatingNodeId,
  useInteractions,
  useListNavigation,
  useTypeahead,
} from "@floating-ui/react";
import { Fragment, type KeyboardEvent, useRef, useState } from "react";
import { stopGridKeys } from "./keys.ts";
import { listPlacement } from "./placement.ts";
import type { SelectOption, SelectOptionGroup } from "./select.tsx";

interface SelectListProps<T> {
  trigger: Element;
  /** All options, also those of the groups. */
  options: readonly SelectOption<T>[];
  groups: readonly SelectOptionGroup<T>[] | undefined;
  /** What typing searches, for each option; null for one that cannot be chosen. */
  texts: (string | null)[];
  chosenIndex: number | null;
  /**
   * Also called when a disabled option is clicked, since `aria-disabled` only describes the row.
   */
  onChoose: (index: number) => void;
  onClose: () => void;
  ariaLabel: string | undefined;
  returnFocus: boolean;
}

/** The open list of a `Select`. It is open for as long as it is mounted. */
export function SelectList<T>({
  trigger,
  options,
  groups,
  texts,
  chosenIndex,
  onChoose,
  onClose,
  ariaLabel,
  returnFocus,
}: SelectListProps<T>) {
  const [activeIndex, setActiveIndex] = useState<number | null>(chosenIndex);
  // Has the same order as `options` and `texts`; navigation and typeahead rely on one index
  // meaning the same option in all three.
  const rows = useRef<(HTMLElement | null)[]>([]);
  // A ref, because the key handler needs the current state and nothing on screen depends on it.
  const isTyping = useRef(false);
  const nodeId = useFloatingNodeId();
  // `open` is constant, so a change can only mean closing. With 300 pixels available the list may
  // grow to 292; with 100 it keeps its minimum of 160 and may stick out.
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
    useDismiss(context),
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

  function renderOption(option: SelectOption<T>) {
    // Counts through all groups: after a group of three, the first option of the next has index 3.
    // The groups must hold the very objects of `options`, as the search goes by identity.
    const index = options.indexOf(option);
    const chooseByKey = (event: KeyboardEvent) => {
      // While the user is typing, Space belongs to the searched text, as between two words of a
      // label, and must not choose.
      if (event.key !== "Enter" && (event.key !== " " || isTyping.current)) return;
      // Keeps Space from scrolling the list.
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
        aria-selected={index === chosenIndex}
        aria-disabled={option.disabled || undefined}
        tabIndex={index === activeIndex ? 0 : -1}
        {...getItemProps({ onClick: () => onChoose(index), onKeyDown: chooseByKey })}
      >
        {option.icon}
        <span>{option.label}</span>
      </div>
    );
  }

  // The portal takes the list out of its parents in the DOM, where they could clip it; React
  // events still bubble to the parent components.
  return (
    <FloatingNode id={nodeId}>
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
    </FloatingNode>
  );
}
