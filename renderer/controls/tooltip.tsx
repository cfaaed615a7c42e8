import {
  autoUpdate,
  FloatingPortal,
  type Placement,
  useDismiss,
  useFloating,
  useFocus,
  useHover,
  useInteractions,
  useMergeRefs,
} from "@floating-ui/react";
import {
  cloneElement,
  type HTMLProps,
  isValidElement,
  type ReactElement,
  type ReactNode,
  useState,
} from "react";
import { besidePlacement } from "./placement.ts";

export interface TooltipProps {
  /** Shows nothing while it is absent or empty. Text also names a child that has no name of its own. */
  label?: ReactNode;
  children: ReactNode;
  placement?: Placement;
  /** Milliseconds from the pointer's arrival to the hint. */
  delay?: number;
  disabled?: boolean;
  /** For a child whose visible text already names it. */
  describeOnly?: boolean;
}

/** The hint of one element, on hover and on keyboard focus. Anything but one element is shown unchanged. */
export function Tooltip({ children, ...props }: TooltipProps) {
  if (!isValidElement<HTMLProps<Element>>(children)) return children;
  return <TooltipAround {...props} child={children} />;
}

function TooltipAround({
  label,
  child,
  placement = "top",
  delay = 400,
  disabled = false,
  describeOnly = false,
}: Omit<TooltipProps, "children"> & { child: ReactElement<HTMLProps<Element>> }) {
  const [isOpen, setOpen] = useState(false);
  const { refs, floatingStyles, context } = useFloating({
    open: isOpen,
    onOpenChange: setOpen,
    placement,
    middleware: besidePlacement(6, 6),
    whileElementsMounted: autoUpdate,
  });
  const { getReferenceProps, getFloatingProps } = useInteractions([
    useHover(context, { enabled: !disabled, move: false, delay: { open: delay, close: 80 } }),
    useFocus(context, { enabled: !disabled }),
    // The key that hides a hint also reaches whatever it was meant for.
    useDismiss(context, { bubbles: { escapeKey: true } }),
  ]);
  const { props } = child;
  const isNamed = Boolean(props["aria-label"] || props["aria-labelledby"]);
  const name = !describeOnly && !isNamed && typeof label === "string" && label ? label : null;
  const ref = useMergeRefs([refs.setReference, props.ref]);

  return (
    <>
      {cloneElement(child, {
        ...getReferenceProps(props),
        ref,
        ...(name && { "aria-label": name }),
      })}
      {isOpen && !disabled && label && (
        <FloatingPortal>
          <div
            ref={refs.setFloating}
            role="tooltip"
            className="tooltip"
            style={floatingStyles}
            {...getFloatingProps()}
          >
            {label}
          </div>
        </FloatingPortal>
      )}
    </>
  );
}
