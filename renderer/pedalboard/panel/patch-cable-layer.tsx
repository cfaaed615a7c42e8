/*
 * Measures the pedal elements that stand beside it in the row and draws a cable for each segment
 * that cableSegments makes of their boxes. The effect measures once after the elements are in
 * place, then again whenever the row or a pedal changes size, and the state it sets redraws the
 * svg.
 */
import { useLayoutEffect, useRef, useState } from "react";
import { type CableSegment, cableSegments } from "./cables.ts";

interface PatchCableLayerProps {
  /** Differs whenever the row holds other pedals or another order. */
  readonly chainKey: string;
  readonly dimmed: boolean;
}

/** Draws the cables between the pedals of the row that it stands in. */
export function PatchCableLayer({ chainKey, dimmed }: PatchCableLayerProps) {
  const layer = useRef<SVGSVGElement>(null);
  const [segments, setSegments] = useState<readonly CableSegment[]>([]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: other pedals hang on other cables
  useLayoutEffect(() => {
    // The svg has to be a direct child of the scrolling row, because its parent is taken as both
    // the origin and the place to look for pedals.
    const row = layer.current?.parentElement;
    if (!row) return;
    // This list is fixed for one run of the effect, so a changed chainKey is what brings in added,
    // removed or reordered pedals.
    const pedals = [...row.querySelectorAll(".pedal")];
    const measure = () => {
      const origin = row.getBoundingClientRect();
      const boxes = pedals.map((pedal) => {
        const { left, top, width, height } = pedal.getBoundingClientRect();
        // Window coordinates become coordinates in the row's content: a pedal at 250 in a row at
        // 50 that is scrolled by 100 gets left 300, and scrolling does not shift its cables.
        return {
          left: left - origin.left + row.scrollLeft,
          top: top - origin.top + row.scrollTop,
          width,
          height,
        };
      });
      setSegments(cableSegments(boxes));
    };
    measure();
    const observer = new ResizeObserver(measure);
    // The pedals are watched as well as the row, since one can change its size while the row keeps
    // its own.
    for (const element of [row, ...pedals]) observer.observe(element);
    return () => observer.disconnect();
  }, [chainKey]);

  return (
    <svg ref={layer} className={dimmed ? "patch-cables is-dimmed" : "patch-cables"} aria-hidden="true">
      {segments.map(({ path, from, to }) => (
        <g key={path}>
          <path className="cable-shadow" d={path} />
          <path className="cable" d={path} />
          <path className="cable-sheen" d={path} />
          <circle cx={from.x} cy={from.y} r={3.2} />
          <circle cx={to.x} cy={to.y} r={3.2} />
        </g>
      ))}
    </svg>
  );
}
