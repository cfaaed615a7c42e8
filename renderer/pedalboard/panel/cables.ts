/** Where a pedal stands in its row. */
export interface Box {
  readonly left: number;
  readonly top: number;
  readonly width: number;
  readonly height: number;
}

export interface Jack {
  readonly x: number;
  readonly y: number;
}

export interface CableSegment {
  readonly path: string;
  readonly from: Jack;
  readonly to: Jack;
}

/** How far down its side a pedal has its jacks. */
const JACK_HEIGHT = 0.34;
const MAX_SAG = 26;

/** The cables from each pedal to the next, from left to right. Hidden pedals get none. */
export function cableSegments(boxes: readonly Box[]): readonly CableSegment[] {
  const row = boxes.filter(({ width, height }) => width > 0 && height > 0).sort((a, b) => a.left - b.left);
  return row.slice(1).map((box, index) => {
    const from = jackOf(row[index]!, "out");
    const to = jackOf(box, "in");
    return { path: pathBetween(from, to), from, to };
  });
}

const roundCoord = (v: number): number => Math.round(v * 10) / 10;

const jackOf = ({ left, top, width, height }: Box, side: "in" | "out"): Jack => ({
  x: roundCoord(side === "out" ? left + width : left),
  y: roundCoord(top + JACK_HEIGHT * height),
});

/** A cable hangs below the line between its jacks, deeper the longer it is. */
function pathBetween(from: Jack, to: Jack): string {
  const dx = Math.abs(to.x - from.x);
  const sag = Math.min(MAX_SAG, 6 + 0.35 * dx);
  const bend = (x: number, y: number) => `${roundCoord(x)} ${roundCoord(y + sag)}`;
  return `M ${from.x} ${from.y} C ${bend(from.x + 0.3 * dx, from.y)}, ${bend(to.x - 0.3 * dx, to.y)}, ${to.x} ${to.y}`;
}
