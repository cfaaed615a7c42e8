/*
 * Checks in a real layout that the canvas matches whole device pixels and adds no scroll range of
 * its own.
 */
import { expect, test } from "vitest";
import { ScoreSurface } from "./score-surface.ts";

test.each([1, 1.1, 1.25, 1.5, 2])("at pixel ratio %d the canvas is shown in its own pixels", (ratio) => {
  const host = document.createElement("div");
  document.body.append(host);
  // At ratio 1.1, a width of 801 gives 881.1 device pixels, so the canvas takes 881 and is shown
  // slightly narrower than its host.
  for (const width of [801, 802, 803]) {
    Object.assign(host.style, { width: `${width}px`, height: "301px" });
    const surface = new ScoreSurface(host);
    expect(surface.syncBackingStore(ratio)).toBe(true);
    expect(surface.syncBackingStore(ratio)).toBe(false);
    const { canvas, container } = surface;
    expect(Number.parseFloat(canvas.style.width) * ratio).toBeCloseTo(canvas.width, 2);
    expect(Number.parseFloat(canvas.style.height) * ratio).toBeCloseTo(canvas.height, 2);
    expect(width * ratio - canvas.width).toBeLessThan(1);
    // Holds only while the canvas's negative bottom margin cancels its height.
    expect([container.scrollWidth, container.scrollHeight]).toEqual([width, 301]);
    surface.destroy();
  }
  host.remove();
});
