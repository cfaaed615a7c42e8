import { describe, expect, test } from "vitest";
import {
  clampScroll,
  fretboardGeometry,
  fretWireX,
  inlayFrets,
  noteX,
  scrollToShow,
  stringY,
} from "./neck-geometry.ts";

const box = { width: 1000, height: 200 };

describe.each(["equal", "scale"] as const)("%s spacing", (mode) => {
  test("the visible frets fill the window, and the neck scrolls to its last one", () => {
    const neck = fretboardGeometry(box, 6, 12, 24, mode);
    expect(fretWireX(neck, 0)).toBeCloseTo(neck.nutX);
    expect(fretWireX(neck, 12)).toBeCloseTo(neck.clipRight);
    expect(fretWireX(neck, 24) - clampScroll(neck, 1e6)).toBeCloseTo(neck.clipRight);
  });

  test("a neck that fits does not scroll", () => {
    expect(fretboardGeometry(box, 6, 24, 12, mode).maxScrollX).toBeCloseTo(0);
  });
});

test("a box without room still has a fingerboard, one fret and its strings in order", () => {
  const neck = fretboardGeometry({ width: 0, height: 0 }, 6, 0, 0);
  expect(neck).toMatchObject({ visibleFrets: 1, totalFrets: 1 });
  expect(neck.fbRight).toBeGreaterThan(neck.fbLeft);
  expect(stringY(neck, 6)).toBeGreaterThan(stringY(neck, 1));
});

test("a sliding note moves without a jump, also from the open string", () => {
  const neck = fretboardGeometry(box, 6, 12, 24, "scale");
  for (let fret = 0; fret < 24; fret += 0.01) {
    const step = noteX(neck, fret + 0.01) - noteX(neck, fret);
    expect(step).toBeGreaterThan(0);
    expect(step).toBeLessThan(1.5);
  }
});

test("the neck scrolls only for frets out of sight, and then leaves room beside them", () => {
  const neck = fretboardGeometry(box, 6, 12, 24);
  expect(scrollToShow(neck, 0, 12, 12)).toBe(0);
  const right = scrollToShow(neck, 0, 15, 15);
  expect(fretWireX(neck, 17) - right).toBeCloseTo(neck.clipRight);
  expect(scrollToShow(neck, right, 6, 17)).toBe(right);
  expect(scrollToShow(neck, right, 3, 3)).toBe(0);
  expect(scrollToShow(neck, right, 1, 24)).toBe(0);
});

test("inlays repeat in the second octave", () => {
  expect(inlayFrets(24)).toEqual([3, 5, 7, 9, 12, 15, 17, 19, 21, 24]);
});
