/*
 * Drives the slider and the knob in a browser by keys, pointer and wheel, and checks which values
 * they report. The `slider` and `knob` builders put a control inside `Held` and pass the shared
 * `onChange` mock as its `onSet`. `TrackVolume` writes to the score store instead, because its
 * test counts undo steps.
 */
import { beforeEach, describe, expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { useStore } from "zustand";
import { scoreStore, setTrackVolume } from "../editing/index.ts";
import { RotaryKnob, type RotaryKnobProps, Slider, type SliderProps } from "./knobs.tsx";
import { show } from "./testing/controls-testing.tsx";
import { Held } from "./testing/held.tsx";

const onChange = vi.fn();
// Without this, calls from earlier tests would break the checks that nothing was reported.
beforeEach(() => onChange.mockClear());

const slider = (from: number, props: Partial<SliderProps> = {}) => (
  <div style={{ display: "flex", width: 208 }}>
    <Held from={from} onSet={onChange}>
      {(value, set) => <Slider ariaLabel="Level" min={0} max={1} value={value} onChange={set} {...props} />}
    </Held>
  </div>
);
/**
 * The padding leaves room above the dial for dragging 80 px up. The range spans a ratio of 1000,
 * so position p stands for 20 * 1000 ** p.
 */
const knob = (from: number, props: Partial<RotaryKnobProps> = {}) => (
  <div style={{ padding: 100 }}>
    <Held from={from} onSet={onChange}>
      {(value, set) => (
        <RotaryKnob
          ariaLabel="Cutoff"
          min={20}
          max={20000}
          curve="log"
          value={value}
          onChange={set}
          {...props}
        />
      )}
    </Held>
  </div>
);

function TrackVolume() {
  // Shows 15 when the score has no first track.
  const volume = useStore(scoreStore, (state) => state.model.tracks[0]?.volume ?? 15);
  const set = (next: number, since: number) => scoreStore.apply(setTrackVolume(0, next), since);
  return (
    <div style={{ width: 300 }}>
      <Slider ariaLabel="Volume" min={0} max={16} step={1} value={volume} onChange={set} />
    </div>
  );
}

const control = page.getByRole("slider");
const reported = () => onChange.mock.lastCall?.[0];
/**
 * The event must be cancelable, or `preventDefault` would leave no trace in the `defaultPrevented`
 * that callers read.
 */
const wheel = (deltaY: number) => {
  const event = new WheelEvent("wheel", { deltaY, bubbles: true, cancelable: true });
  control.element().dispatchEvent(event);
  return event;
};

describe("slider", () => {
  // Without a step, one key press moves 0.01 and a page ten times that. With step 0.25, PageDown
  // aims at 0.5 - 2.5 = -2, which is clamped to 0.
  test.each([
    ["{ArrowRight}", {}, 0.51],
    ["{ArrowDown}", {}, 0.49],
    ["{PageUp}", {}, 0.6],
    ["{PageDown}", { step: 0.25 }, 0],
    ["{Home}", {}, 0],
    ["{End}", {}, 1],
  ])("%s", async (key, props, expected) => {
    show(slider(0.5, props));
    await userEvent.tab();
    await userEvent.keyboard(key);
    expect(reported()).toBeCloseTo(expected);
  });

  test("a press jumps to the nearest step", async () => {
    show(slider(0, { step: 0.25 }));
    await control.click({ position: { x: 120, y: 10 } });
    expect(onChange).toHaveBeenCalledExactlyOnceWith(0.5);
  });

  test("without a range it stays at the left and reports nothing", async () => {
    show(slider(3, { min: 3, max: 3 }));
    await control.click({ position: { x: 120, y: 10 } });
    expect(onChange).not.toHaveBeenCalled();
    expect(document.querySelector<HTMLElement>(".slider-thumb")?.style.left).toBe("0%");
  });

  test("one drag of a track's volume is one step of undo, with a second between any two moves", async () => {
    show(<TrackVolume />);
    let now = Date.now();
    // Each reading of the clock is a second later than the last, so the moves can only count as
    // one edit through the `since` taken at the press.
    const clock = vi.spyOn(Date, "now").mockImplementation(() => (now += 1000));
    await userEvent.dragAndDrop(control, control, {
      sourcePosition: { x: 20, y: 10 },
      targetPosition: { x: 220, y: 10 },
      steps: 40,
    });
    clock.mockRestore();
    expect(Number(control.element().getAttribute("aria-valuenow"))).toBeGreaterThan(10);
    // The count is absolute: an edit already on the store's undo stack would fail it.
    expect(scoreStore.getState().undoStack).toHaveLength(1);
  });
});

describe("knob", () => {
  // An undefined result means no call: from position 1 the nudge is clamped back to 1 and dropped.
  test.each([
    ["Home is the lowest value", 700, "{Home}", 20],
    ["PageUp is a tenth of the turn", 20, "{PageUp}", 20 * 1000 ** 0.1],
    ["at the end there is no further", 20000, "{ArrowUp}", undefined],
  ])("%s", async (_, from, key, expected) => {
    show(knob(from));
    await userEvent.tab();
    await userEvent.keyboard(key);
    if (expected === undefined) expect(onChange).not.toHaveBeenCalled();
    else expect(reported()).toBeCloseTo(expected);
  });

  test("80 px up are half the way", async () => {
    show(knob(20));
    await userEvent.dragAndDrop(control, page.elementLocator(document.body), {
      sourcePosition: { x: 12, y: 12 },
      targetPosition: {
        x: control.element().getBoundingClientRect().x + 12,
        y: control.element().getBoundingClientRect().y + 12 - 80,
      },
    });
    // The drag spans 160 px, so 80 px give position 0.5 and 20 * 1000 ** 0.5 = 632.46.
    expect(reported()).toBeCloseTo(632.46, 0);
  });
});

test.each([
  ["slider", slider(0.5), 0.51],
  ["knob", knob(20), 20 * 1000 ** 0.02],
])("the wheel turns a %s only while it has the focus", async (_, element, expected) => {
  show(element);
  expect(wheel(-100).defaultPrevented).toBe(false);
  expect(onChange).not.toHaveBeenCalled();
  await userEvent.tab();
  expect(wheel(-100).defaultPrevented).toBe(true);
  expect(reported()).toBeCloseTo(expected);
});
