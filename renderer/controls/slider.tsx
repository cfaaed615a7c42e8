import { clamp } from "@quavrelle/model";
import { type KeyboardEvent, type PointerEvent, type ReactNode, useRef } from "react";
import { classes } from "./classes.ts";
import { useFocusedWheel } from "./use-focused-wheel.ts";

const PAGE = 10;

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
  const fraction = max > min ? clamp((value - min) / (max - min), 0, 1) : 0;

  function set(next: number, since = Date.now()) {
    const clamped = clamp(next, min, max);
    if (!disabled && clamped !== value) onChange(clamped, since);
  }

  function setFromPointer(event: PointerEvent<HTMLElement>) {
    const { left, width } = event.currentTarget.getBoundingClientRect();
    const distance = (width > 0 ? clamp((event.clientX - left) / width, 0, 1) : 0) * (max - min);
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
      PageUp: value + PAGE * keyStep,
      PageDown: value - PAGE * keyStep,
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
