import {
  autoUpdate,
  FloatingNode,
  FloatingPortal,
  FloatingTree,
  useClick,
  useDismiss,
  useFloating,
  useFloatingNodeId,
  useInteractions,
  useRole,
} from "@floating-ui/react";
import {
  Children,
  type CSSProperties,
  type KeyboardEvent,
  type MouseEvent,
  type ReactNode,
  useId,
  useState,
} from "react";
import { useT } from "../state/index.ts";
import { classes } from "./classes.ts";
import { SubmitsAtOnce, TextField, type TextFieldProps } from "./fields.tsx";
import { FloatingFocus } from "./floating-focus.tsx";
import { moveAmong, tabStopsIn } from "./focus.ts";
import { IconChevronDown, IconChevronRight, IconMinus, IconPlus } from "./icons/marks.tsx";
import { stopGridKeys } from "./keys.ts";
import { besidePlacement } from "./placement.ts";
import { Tooltip } from "./tooltip.tsx";

interface CollapsibleGroupProps {
  title: string;
  defaultOpen?: boolean;
  /** Opens the group whenever it becomes another value than null: someone wants to see what is in it. */
  wanted?: object | null | undefined;
  /** Stands beside the title. */
  action?: ReactNode;
  children: ReactNode;
}

/** One section of a panel, closed and opened by its title. Each time it appears it starts from the default. */
export function CollapsibleGroup({
  title,
  defaultOpen = true,
  wanted = null,
  action,
  children,
}: CollapsibleGroupProps) {
  const [isOpen, setOpen] = useState(defaultOpen);
  const [answered, setAnswered] = useState<object | null>(null);
  if (wanted !== answered) {
    setAnswered(wanted);
    if (wanted) setOpen(true);
  }
  const bodyId = useId();
  const toggle = () => setOpen(!isOpen);
  return (
    <section className="grp" data-collapsed={isOpen ? undefined : ""}>
      <div className="grp-bar">
        <h2>
          <button
            type="button"
            className="grp-head"
            aria-expanded={isOpen}
            aria-controls={bodyId}
            onClick={toggle}
          >
            {title}
          </button>
        </h2>
        {action}
        <IconChevronDown onClick={toggle} />
      </div>
      <div id={bodyId} hidden={!isOpen}>
        {children}
      </div>
    </section>
  );
}

/** A heading within a section. */
export function InspectorGroup({ title }: { title: string }) {
  return <h3>{title}</h3>;
}

interface InspectorRowProps {
  label: ReactNode;
  /** The control. */
  children?: ReactNode;
  /** The control takes a line of its own. */
  wide?: boolean;
  /** The row belongs to the one above. */
  sub?: boolean;
  /** The id of the control's input, which a click on the label then reaches. */
  htmlFor?: string | undefined;
  below?: ReactNode;
  /** The name by which the inspector finds the row when something asks for it. */
  field?: string | undefined;
  title?: string | undefined;
}

/** A label and its control. */
export function InspectorRow({
  label,
  children,
  wide = false,
  sub = false,
  htmlFor,
  below,
  field,
  title,
}: InspectorRowProps) {
  const className = classes("insp-row", wide && "is-wide", sub && "is-sub");
  return (
    <div className={className} data-inspector-field={field} title={title}>
      {htmlFor ? <label htmlFor={htmlFor}>{label}</label> : <span>{label}</span>}
      <div>{children}</div>
      {below}
    </div>
  );
}

interface InspectorListProps {
  label: string;
  summary?: string | undefined;
  headAction?: ReactNode;
  /** The entries; without any, only the summary is shown. */
  children?: ReactNode;
}

/** A row that holds a list of entries. */
export function InspectorList({ label, summary, headAction, children }: InspectorListProps) {
  const hasEntries = Children.toArray(children).length > 0;
  const entries = hasEntries && (
    // biome-ignore lint/a11y/useSemanticElements: the entries bring elements of their own
    <div className="insp-list" role="list" aria-label={label}>
      {children}
    </div>
  );
  return (
    <InspectorRow label={label} below={entries}>
      <span className="insp-summary">{summary}</span>
      {headAction}
    </InspectorRow>
  );
}

export function InspectorListItem({ children, trailing }: { children: ReactNode; trailing?: ReactNode }) {
  return (
    // biome-ignore lint/a11y/useSemanticElements: stands in the list above
    <div className="insp-list-item" role="listitem">
      <div>{children}</div>
      {trailing}
    </div>
  );
}

const SQUARE_ICONS = { add: IconPlus, remove: IconMinus, nav: IconChevronRight };

interface InspectorSquareButtonProps {
  kind: keyof typeof SQUARE_ICONS;
  label: string;
  onClick: () => void;
  boxed?: boolean;
  disabled?: boolean | undefined;
  /** For a button that opens and closes something. */
  expanded?: boolean | undefined;
}

/** A small button to add, remove or look closer. */
export function InspectorSquareButton({
  kind,
  label,
  onClick,
  boxed = false,
  disabled = false,
  expanded,
}: InspectorSquareButtonProps) {
  const Icon = SQUARE_ICONS[kind];
  return (
    <Tooltip label={label}>
      <button
        type="button"
        className={boxed ? "insp-square is-boxed" : "insp-square"}
        aria-expanded={expanded}
        disabled={disabled}
        onClick={onClick}
      >
        <Icon size={boxed ? 14 : 12} />
      </button>
    </Tooltip>
  );
}

interface InspectorTextFieldProps extends TextFieldProps {
  /** A track's colour to show before the text. */
  swatch?: string | undefined;
  swatchTitle?: string | undefined;
}

export function InspectorTextField({ swatch, swatchTitle, ...field }: InspectorTextFieldProps) {
  return (
    <>
      {swatch && (
        <span className="insp-swatch" style={{ "--track": swatch } as CSSProperties} title={swatchTitle} />
      )}
      <TextField {...field} />
    </>
  );
}

interface AddPopoverProps {
  label: string;
  /** The form; it calls `close` when it is done. */
  children: (close: () => void) => ReactNode;
  disabled?: boolean;
}

/** The "+" of a list, with a little form beside it. Lists within the form close on their own. */
export function AddPopover(props: AddPopoverProps) {
  return (
    <FloatingTree>
      <AddButton {...props} />
    </FloatingTree>
  );
}

function AddButton({ label, children, disabled = false }: AddPopoverProps) {
  const [isOpen, setOpen] = useState(false);
  const nodeId = useFloatingNodeId();
  const { refs, floatingStyles, context } = useFloating({
    nodeId,
    open: isOpen,
    onOpenChange: setOpen,
    placement: "bottom-end",
    middleware: besidePlacement(4, 8),
    whileElementsMounted: autoUpdate,
  });
  const { getReferenceProps, getFloatingProps } = useInteractions([
    useClick(context, { enabled: !disabled }),
    useDismiss(context),
    useRole(context, { role: "dialog" }),
  ]);

  /** Tab goes round, as it does in every part of the window, and Enter adds also after a click beside the fields. */
  const answerKey = (event: KeyboardEvent<HTMLElement>) => {
    stopGridKeys(event);
    const { key, target, currentTarget } = event;
    if (key === "Enter" && target === currentTarget)
      currentTarget.querySelector<HTMLElement>('[type="submit"]')?.click();
    if (key !== "Tab" || event.defaultPrevented) return;
    event.preventDefault();
    moveAmong(tabStopsIn(currentTarget), event.shiftKey ? -1 : 1);
  };

  return (
    <FloatingNode id={nodeId}>
      <Tooltip label={label} disabled={isOpen}>
        <button
          type="button"
          ref={refs.setReference}
          className="insp-square is-boxed"
          disabled={disabled}
          {...getReferenceProps()}
        >
          <IconPlus size={14} />
        </button>
      </Tooltip>
      {isOpen && (
        <FloatingPortal>
          <FloatingFocus context={context} modal={false}>
            <div
              ref={refs.setFloating}
              role="dialog"
              className="insp-popover"
              aria-label={label}
              style={floatingStyles}
              {...getFloatingProps({ onKeyDown: answerKey })}
            >
              <form onSubmit={(event) => event.preventDefault()}>
                <SubmitsAtOnce value={true}>{children(() => setOpen(false))}</SubmitsAtOnce>
              </form>
            </div>
          </FloatingFocus>
        </FloatingPortal>
      )}
    </FloatingNode>
  );
}

/** The button that ends the form of an `AddPopover`. So does Enter in its fields. */
export function AddPopoverSubmit({ onClick, disabled }: { onClick: () => void; disabled?: boolean }) {
  const { t } = useT();
  const add = (event: MouseEvent) => {
    // The form goes with this click, and the browser would complain that there is nothing left to submit.
    event.preventDefault();
    onClick();
  };
  return (
    <div className="insp-popover-actions">
      <button type="submit" className="btn-primary" disabled={disabled} onClick={add}>
        {t("inspector.popover.add")}
      </button>
    </div>
  );
}
