import { type KeyboardEvent, type ReactNode, useRef } from "react";

const STEPS: Record<string, 1 | -1> = { ArrowDown: 1, ArrowUp: -1 };

interface CheckListItem {
  id: string;
  label: string;
  /** The long form of the label. */
  title?: string;
  icon?: ReactNode;
  checked: boolean;
  onChange: (checked: boolean) => void;
}

interface CheckListProps {
  items: readonly CheckListItem[];
  ariaLabel: string;
}

/** Things to tick off. One tab stop; the arrow keys move. */
export function CheckList({ items, ariaLabel }: CheckListProps) {
  const rows = useRef<(HTMLButtonElement | null)[]>([]);

  function handleKeyDown(event: KeyboardEvent, index: number) {
    const step = STEPS[event.key];
    if (!step) return;
    event.preventDefault();
    rows.current.at((index + step) % items.length)?.focus();
  }

  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset would bring a legend and a box of its own
    <div className="check-list" role="group" aria-label={ariaLabel}>
      {items.map(({ id, label, title = label, icon, checked, onChange }, index) => (
        // biome-ignore lint/a11y/useSemanticElements: a check box cannot hold an icon
        <button
          key={id}
          type="button"
          ref={(row) => {
            rows.current[index] = row;
          }}
          role="checkbox"
          aria-checked={checked}
          title={title}
          tabIndex={index === 0 ? 0 : -1}
          onClick={() => onChange(!checked)}
          onKeyDown={(event) => handleKeyDown(event, index)}
        >
          <span className="check" aria-hidden="true" />
          {icon}
          {label}
        </button>
      ))}
    </div>
  );
}
