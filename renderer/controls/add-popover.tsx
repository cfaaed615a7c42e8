/*
 * Shows a square button that opens a small form in a floating dialog and keeps it anchored there.
 * The open state lives in the inner component alone: a click on the button, a dismissal and the
 * `close` function handed to `children` all end in the same setter. The form is mounted only while
 * open, so component state kept inside it starts afresh at each opening.
 */
import {
  autoUpdate,
  FloatingFocusManager,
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
import { type ReactNode, useState } from "react";
import { useT } from "../i18n/index.ts";
import { IconPlus } from "../icons/index.ts";
import { stopGridKeys } from "./keys.ts";
import { besidePlacement } from "./placement.ts";
import { Tooltip } from "./tooltip.tsx";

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
  // Registers with the tree from context, so this must run beneath `FloatingTree`; that is why the
  // button is a component of its own.
  const nodeId = useFloatingNodeId();
  const { refs, floatingStyles, context } = useFloating({
    nodeId,
    open: isOpen,
    onOpenChange: setOpen,
    placement: "bottom-end",
    middleware: besidePlacement(4, 8),
    whileElementsMounted: autoUpdate,
  });
  // Disabling stops only the click from opening; an open form can still be dismissed.
  const { getReferenceProps, getFloatingProps } = useInteractions([
    useClick(context, { enabled: !disabled }),
    useDismiss(context),
    useRole(context, { role: "dialog" }),
  ]);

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
          <FloatingFocusManager context={context} modal={false}>
            <div
              ref={refs.setFloating}
              role="dialog"
              className="insp-popover"
              aria-label={label}
              style={floatingStyles}
              {...getFloatingProps({ onKeyDown: stopGridKeys })}
            >
              <form onSubmit={(event) => event.preventDefault()}>{children(() => setOpen(false))}</form>
            </div>
          </FloatingFocusManager>
        </FloatingPortal>
      )}
    </FloatingNode>
  );
}

/** The button that ends the form of an `AddPopover`. So does Enter in its fields. */
export function AddPopoverSubmit({ onClick }: { onClick: () => void }) {
  // Enter in a field makes the browser click the form's submit button, so `onClick` runs either
  // way. The submit event that follows is cancelled by the form, which keeps the page from loading
  // anew.
  const { t } = useT();
  return (
    <div className="insp-popover-actions">
      <button type="submit" className="btn-primary" onClick={onClick}>
        {t("inspector.popover.add")}
      </button>
    </div>
  );
}
