/*
 * Shows a value as a dial and turns drags, keys and the wheel into new values. All of them work on
 * a position from 0 to 1, which `knob-scale` converts from and to the value along the chosen
 * curve. The component keeps no value of its own: each change goes to `onChange`, and the dial
 * moves when the caller passes the new `value` back.
 */
import { type CSSProperties, type KeyboardEvent, type PointerEvent, useRef } from "react";
import * as scale from "./knob-scale.ts";
import { Tooltip } from "./tooltip.tsx";
import { useFocusedWheel } from "./use-focused-wheel.ts";

/** Pixels of a drag that cover the whole range. */
const DRAG_SPAN = 160;
/**
 * A share of the whole turn, not of the value: 50 steps cover the range, whatever the curve.
 */
const STEP = 0.02;
const PAGE = 0.1;

export interface RotaryKnobProps {
  value: number;
  min: number;
  max: number;
  curve?: scale.KnobCurve;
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
  // The start stays fixed for the whole drag, and so does `since`, by which the caller can tell
  // that many changes belong to one drag.
  const drag = useRef<{ startY: number; startPosition: number; since: number } | null>(null);
  const position = scale.positionOf(value, min, max, curve);

  // Every way of turning ends here, so this check also stops the keys, the wheel and a drag during
  // which the knob becomes disabled.
  function turnTo(target: number, since = Date.now()) {
    const next = scale.valueOf(target, min, max, curve);
    if (!disabled && next !== value) onChange(next, since);
  }

  function nudge(distance: number) {
    const target = scale.clamp01(position + distance);
    // At an end of the range the clamped target equals the position, and nothing is converted or
    // reported.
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
    // Screen coordinates grow downwards, so moving up gives a positive difference: from 0.5, 40
    // pixels up give 0.5 + 40 / 160 = 0.75. Past the end, the position stays at 1 until the
    // pointer is back within the range.
    turnTo(scale.clamp01(startPosition + (startY - event.clientY) / DRAG_SPAN), since);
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
    // Other keys, such as Tab, keep their usual effect.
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
            // Capture is lost after a release as well as after a cancelled pointer, so this one
            // place ends every drag.
            drag.current = null;
          }}
          onKeyDown={handleKeyDown}
        />
      </Tooltip>
      {valueText && <span className="knob-value">{valueText}</span>}
    </div>
  );
}
