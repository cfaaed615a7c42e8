import { useLayoutEffect, useRef, useState } from "react";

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
    const row = layer.current?.parentElement;
    if (!row) return;
    const pedals = [...row.querySelectorAll(".pedal")];
    const measure = () => {
      const origin = row.getBoundingClientRect();
      const boxes = pedals.map((pedal) => {
        const { left, top, width, height } = pedal.getBoundingClientRect();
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

/** Where a pedal stands in its row. */
interface Box {
  readonly left: number;
  readonly top: number;
  readonly width: number;
  readonly height: number;
}

interface Jack {
  readonly x: number;
  readonly y: number;
}

interface CableSegment {
  readonly path: string;
  readonly from: Jack;
  readonly to: Jack;
}

/** The cables from each pedal to the next, from left to right. Hidden pedals get none. */
export function cableSegments(boxes: readonly Box[]): readonly CableSegment[] {
  const row = boxes.filter(({ width, height }) => width > 0 && height > 0).sort((a, b) => a.left - b.left);
  return row.slice(1).map((box, index) => {
    const from = jackOf(row[index]!, "out");
    const to = jackOf(box, "in");
    return { path: pathBetween(from, to), from, to };
  });
}

const jackOf = ({ left, top, width, height }: Box, side: "in" | "out"): Jack => ({
  x: roundCoord(side === "out" ? left + width : left),
  y: roundCoord(top + JACK_HEIGHT * height),
});

/** How far down its side a pedal has its jacks. */
const JACK_HEIGHT = 0.34;

/** A cable hangs below the line between its jacks, deeper the longer it is. */
function pathBetween(from: Jack, to: Jack): string {
  const dx = Math.abs(to.x - from.x);
  const sag = Math.min(MAX_SAG, 6 + 0.35 * dx);
  const bend = (x: number, y: number) => `${roundCoord(x)} ${roundCoord(y + sag)}`;
  return `M ${from.x} ${from.y} C ${bend(from.x + 0.3 * dx, from.y)}, ${bend(to.x - 0.3 * dx, to.y)}, ${to.x} ${to.y}`;
}

const MAX_SAG = 26;

const roundCoord = (v: number): number => Math.round(v * 10) / 10;
