import type { Placement } from "@floating-ui/react";
import {
  cloneElement,
  type FocusEvent,
  type HTMLProps,
  isValidElement,
  lazy,
  type ReactNode,
  Suspense,
  type SyntheticEvent,
  useRef,
  useState,
} from "react";

interface TooltipProps {
  /** Shows nothing while it is absent or empty. Text also names a child that has no name of its own. */
  label?: ReactNode;
  children: ReactNode;
  /** The shortcut that does the same, shown beside the text. */
  keys?: string | undefined;
  placement?: Placement;
  /** Milliseconds from the pointer's arrival to the hint. */
  delay?: number;
  disabled?: boolean;
  /** For a child whose visible text already names it. */
  describeOnly?: boolean;
}

/**
 * The hint of one element, on hover and on keyboard focus, until a key is pressed. Anything but one element is shown unchanged.
 * Nearly every control wears one and all but one show nothing, so what floats exists only while it shows.
 */
export function Tooltip({
  label,
  children: child,
  keys,
  placement = "top",
  delay = 400,
  disabled = false,
  describeOnly = false,
}: TooltipProps) {
  /** What the hint stands beside while it is open. */
  const [anchor, setAnchor] = useState<Element | null>(null);
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  /** Whether the pointer has moved here. One that only rests where a menu has closed asks for nothing. */
  const isPointedAt = useRef(false);
  const hadFocusInAnotherWindow = useRef(false);
  if (disabled && anchor) setAnchor(null);
  if (!isValidElement<HTMLProps<Element>>(child)) return child;

  function show(next: Element | null, after = 0) {
    clearTimeout(timer.current);
    if (after > 0) timer.current = setTimeout(setAnchor, after, next);
    else setAnchor(next);
  }

  const { props } = child;
  const isNamed = Boolean(props["aria-label"] || props["aria-labelledby"]);
  const name = !describeOnly && !isNamed && typeof label === "string" && label ? label : null;
  return (
    <>
      {cloneElement(child, {
        onPointerMove: both(props.onPointerMove, (event) => {
          if (isPointedAt.current || disabled) return;
          isPointedAt.current = true;
          show(event.currentTarget, delay);
        }),
        onPointerLeave: both(props.onPointerLeave, () => {
          isPointedAt.current = false;
          show(null, CLOSE_DELAY);
        }),
        onFocus: both(props.onFocus, (event: FocusEvent) => {
          const isNews = !hadFocusInAnotherWindow.current && event.target.matches(":focus-visible");
          if (!disabled && isNews) show(event.currentTarget);
        }),
        onBlur: both(props.onBlur, (event: FocusEvent) => {
          hadFocusInAnotherWindow.current = document.activeElement === event.target;
          show(null);
        }),
        ...(name && { "aria-label": name }),
      })}
      {anchor && label && (
        <Suspense fallback={null}>
          <Hint anchor={anchor} placement={placement} onClose={() => show(null)}>
            {label}
            {keys && <kbd>{keys}</kbd>}
          </Hint>
        </Suspense>
      )}
    </>
  );
}

/** Loaded with the first one that shows: the start screen is drawn without what floats. */
const Hint = lazy(async () => ({ default: (await import("./hint.tsx")).Hint }));

/** Milliseconds for which the hint outlives the pointer, so that a slip off the edge does not close it. */
const CLOSE_DELAY = 80;

/** The child's own handler, if it has one, and then the tooltip's. */
function both<E extends SyntheticEvent>(own: ((event: E) => void) | undefined, added: (event: E) => void) {
  if (!own) return added;
  return (event: E) => {
    own(event);
    added(event);
  };
}
