import { clamp } from "@quavrelle/model";
import {
  type CSSProperties,
  type KeyboardEvent,
  type PointerEvent,
  type ReactNode,
  type RefObject,
  useEffect,
  useEffectEvent,
  useRef,
} from "react";
import { classes } from "./classes.ts";
import { Tooltip } from "./tooltip.tsx";

export interface SliderProps {
  value: number;
  min: number;
  max: number;
  /** The grid that a pointer snaps to and the distance of one key press; without it, a hundredth. */
  step?: number | undefined;
  /**
   * Called at once with each new value, also while dragging. `since` is when the drag or key press began:
   * edits handed to the score store with that time stay one step of undo, however slow the drag.
   */
  onChange: (value: number, since: number) => void;
  ariaLabel?: string | undefined;
  readout?: ReactNode;
  /** The value as it is spoken. */
  valueText?: string | undefined;
  disabled?: boolean | undefined;
  /** For values that swing around their middle. */
  center?: boolean;
  className?: string | undefined;
}

/** A value on a line. */
export function Slider({
  value,
  min,
  max,
  step,
  onChange,
  ariaLabel,
  readout,
  valueText,
  disabled = false,
  center = false,
  className,
}: SliderProps) {
  const line = useRef<HTMLDivElement>(null);
  const pressedAt = useRef(0);
  const keyStep = step ?? (max - min) / 100;
  const fraction = positionOf(value, min, max, "linear");

  function set(next: number, since = Date.now()) {
    const clamped = clamp(next, min, max);
    if (!disabled && clamped !== value) onChange(clamped, since);
  }

  function setFromPointer(event: PointerEvent<HTMLElement>) {
    const { left, width } = event.currentTarget.getBoundingClientRect();
    const distance = (width > 0 ? clamp01((event.clientX - left) / width) : 0) * (max - min);
    set(min + (step ? Math.round(distance / step) * step : distance), pressedAt.current);
  }

  function startDrag(event: PointerEvent<HTMLElement>) {
    if (disabled || event.button !== 0) return;
    event.currentTarget.setPointerCapture(event.pointerId);
    pressedAt.current = Date.now();
    setFromPointer(event);
  }

  function drag(event: PointerEvent<HTMLElement>) {
    if (event.currentTarget.hasPointerCapture(event.pointerId)) setFromPointer(event);
  }

  function handleKeyDown(event: KeyboardEvent) {
    const targets: Record<string, number> = {
      ArrowRight: value + keyStep,
      ArrowUp: value + keyStep,
      ArrowLeft: value - keyStep,
      ArrowDown: value - keyStep,
      PageUp: value + PAGE_STEPS * keyStep,
      PageDown: value - PAGE_STEPS * keyStep,
      Home: min,
      End: max,
    };
    const target = targets[event.key];
    if (target === undefined) return;
    event.preventDefault();
    set(target);
  }

  useFocusedWheel(line, (direction) => set(value + direction * keyStep));

  const at = `${fraction * 100}%`;
  const fill = center
    ? { left: `${Math.min(0.5, fraction) * 100}%`, width: `${Math.abs(fraction - 0.5) * 100}%` }
    : { left: 0, width: `calc(${at} + 4px)` };
  return (
    <>
      <div
        ref={line}
        role="slider"
        className={classes("slider", center && "is-center", className)}
        aria-label={ariaLabel}
        aria-valuemin={min}
        aria-valuemax={max}
        aria-valuenow={Math.round(value * 1e4) / 1e4}
        aria-valuetext={valueText}
        aria-disabled={disabled}
        tabIndex={disabled ? undefined : 0}
        onPointerDown={startDrag}
        onPointerMove={drag}
        onKeyDown={handleKeyDown}
      >
        <span className="slider-fill" style={fill} />
        <span className="slider-thumb" style={{ left: at }} />
      </div>
      {readout != null && <span className="readout">{readout}</span>}
    </>
  );
}

/** So many key steps are a page. */
const PAGE_STEPS = 10;

export interface RotaryKnobProps {
  value: number;
  min: number;
  max: number;
  curve?: KnobCurve;
  /** Called at once with each new value, also while turning; `since` as in `Slider`. */
  onChange: (value: number, since: number) => void;
  ariaLabel: string;
  /** The value in words; stands below the dial and in its hint. */
  valueText?: string | undefined;
  /** Pixels across. */
  size?: number;
  disabled?: boolean | undefined;
}

/** A knob, turned by dragging up and down. */
export function RotaryKnob({
  value,
  min,
  max,
  curve = "linear",
  onChange,
  ariaLabel,
  valueText,
  size = 24,
  disabled = false,
}: RotaryKnobProps) {
  const dial = useRef<HTMLDivElement>(null);
  const drag = useRef<{ startY: number; startPosition: number; since: number } | null>(null);
  const position = positionOf(value, min, max, curve);

  function turnTo(target: number, since = Date.now()) {
    const next = valueOf(target, min, max, curve);
    if (!disabled && next !== value) onChange(next, since);
  }

  function nudge(distance: number) {
    const target = clamp01(position + distance);
    if (target !== position) turnTo(target);
  }

  function startDrag(event: PointerEvent<HTMLElement>) {
    if (disabled) return;
    event.currentTarget.setPointerCapture(event.pointerId);
    drag.current = { startY: event.clientY, startPosition: position, since: Date.now() };
  }

  function turn(event: PointerEvent<HTMLElement>) {
    if (!drag.current) return;
    const { startY, startPosition, since } = drag.current;
    turnTo(clamp01(startPosition + (startY - event.clientY) / DRAG_SPAN), since);
  }

  function handleKeyDown(event: KeyboardEvent) {
    const moves: Record<string, () => void> = {
      ArrowUp: () => nudge(STEP),
      ArrowRight: () => nudge(STEP),
      ArrowDown: () => nudge(-STEP),
      ArrowLeft: () => nudge(-STEP),
      PageUp: () => nudge(PAGE),
      PageDown: () => nudge(-PAGE),
      Home: () => turnTo(0),
      End: () => turnTo(1),
    };
    if (!Object.hasOwn(moves, event.key)) return;
    event.preventDefault();
    moves[event.key]!();
  }

  useFocusedWheel(dial, (direction) => nudge(direction * STEP));

  return (
    <div className="knob" style={{ "--size": `${size}px`, "--turn": position } as CSSProperties}>
      <Tooltip label={valueText ? `${ariaLabel}: ${valueText}` : ariaLabel}>
        <div
          ref={dial}
          role="slider"
          className="knob-dial"
          aria-label={ariaLabel}
          aria-valuenow={Math.round(value * 100) / 100}
          aria-valuemin={min}
          aria-valuemax={max}
          aria-valuetext={valueText}
          aria-disabled={disabled}
          tabIndex={disabled ? undefined : 0}
          onPointerDown={startDrag}
          onPointerMove={turn}
          onLostPointerCapture={() => {
            drag.current = null;
          }}
          onKeyDown={handleKeyDown}
        />
      </Tooltip>
      {valueText && <span className="knob-value">{valueText}</span>}
    </div>
  );
}

/** Pixels of a drag that cover the whole range. */
const DRAG_SPAN = 160;
/** Shares of the way round, for one key. */
const STEP = 0.02;
const PAGE = 0.1;

/** How a knob's turn maps to its value: evenly, or by equal ratios as frequencies are heard. */
type KnobCurve = "linear" | "log";

/** Where on its way from 0 to 1 a knob stands. */
export function positionOf(value: number, min: number, max: number, curve: KnobCurve): number {
  if (max <= min) return 0;
  return curve === "log" && min > 0 && value > 0
    ? clamp01(Math.log(value / min) / Math.log(max / min))
    : clamp01((value - min) / (max - min));
}

/** The value at a position from 0 to 1. */
// biome-ignore lint/suspicious/noShadowRestrictedNames: the counterpart of positionOf
export function valueOf(position: number, min: number, max: number, curve: KnobCurve): number {
  const p = clamp01(position);
  return curve === "log" && min > 0 ? min * (max / min) ** p : min + (max - min) * p;
}

const clamp01 = (x: number): number => clamp(x, 0, 1);

/**
 * Calls `turn` with +1 for a wheel turn away from the user and −1 towards them, while the element has the focus or
 * the pointer stays on it after a press. Otherwise the wheel goes on scrolling the panel.
 */
function useFocusedWheel(ref: RefObject<HTMLElement | null>, turn: (direction: 1 | -1) => void): void {
  const isPressed = useRef(false);
  const handleWheel = useEffectEvent((event: WheelEvent) => {
    const isInUse = isPressed.current || document.activeElement === ref.current;
    if (!isInUse || event.deltaY === 0) return;
    event.preventDefault();
    turn(event.deltaY < 0 ? 1 : -1);
  });
  useEffect(() => {
    const element = ref.current;
    const listener = (event: WheelEvent) => handleWheel(event);
    // React listens passively, and then the panel would scroll along.
    element?.addEventListener("wheel", listener, { passive: false });
    const press = () => {
      isPressed.current = true;
    };
    const leave = () => {
      isPressed.current = false;
    };
    element?.addEventListener("pointerdown", press);
    element?.addEventListener("pointerleave", leave);
    return () => {
      element?.removeEventListener("wheel", listener);
      element?.removeEventListener("pointerdown", press);
      element?.removeEventListener("pointerleave", leave);
    };
  }, [ref]);
}
