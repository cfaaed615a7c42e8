/*
 * Draws the wood of the neck in two parts: a board that stays still and a grain that lies in the
 * scrolling layer. The grain is worked out once when the module loads, from a repeatable row of
 * numbers, and every neck shares it. Only its transform depends on the geometry.
 */
import { memo } from "react";
import type { FretboardGeometry } from "./geometry.ts";

/** The grain is made of long slivers, in pixels along the neck and in shares of its height across. */
const GRAIN_LENGTH = 3600;
const GRAIN_ROWS = 34;

/** The same numbers at every start, from 0 to 1. */
function* scatter(): Generator<number, never> {
  // The start must not be 0, or every number would be 0. From 7 the first state is 337897, which
  // gives about 0.00016. The products stay well below 2^53, so the arithmetic is exact.
  let state = 7;
  for (;;) {
    state = (state * 48271) % 2147483647;
    yield state / 2147483647;
  }
}

/**
 * The order of the calls to next decides the pattern: adding or moving one changes all slivers
 * after it.
 */
const GRAIN = (() => {
  const numbers = scatter();
  const next = (from: number, to: number) => from + (to - from) * numbers.next().value;
  const slivers: { readonly path: string; readonly opacity: number }[] = [];
  for (let row = 0; row < GRAIN_ROWS; row += 1) {
    let x = next(-300, 100);
    while (x < GRAIN_LENGTH) {
      const length = next(300, 1000);
      // Each sliver starts inside its own row: in row 0 between 0.1 / 34 and 0.9 / 34, about 0.003
      // to 0.026 of the height.
      const y = (row + next(0.1, 0.9)) / GRAIN_ROWS;
      const thickness = next(0.002, 0.009);
      const [first, second] = [next(-0.012, 0.012), next(-0.012, 0.012)];
      const tip = `${(x + length).toFixed(1)} ${(y + next(-0.008, 0.008)).toFixed(4)}`;
      const bow = (part: number, dy: number) => `${(x + length * part).toFixed(1)} ${(y + dy).toFixed(4)}`;
      // Out along the upper edge to the tip, then back along the lower one, so the sliver is
      // thickest between two pointed ends.
      const there = `${bow(0.3, first - thickness)} ${bow(0.7, second - thickness)} ${tip}`;
      const back = `${bow(0.7, second + thickness)} ${bow(0.3, first + thickness)} ${bow(0, 0)}`;
      slivers.push({ path: `M${bow(0, 0)}C${there} ${back}`, opacity: next(0.05, 0.24) });
      x += length + next(20, 200);
    }
  }
  return slivers;
})();

export const Grain = memo(function Grain({ geometry: { fbTop, fbBottom } }: { geometry: FretboardGeometry }) {
  // Only the height is scaled, with 2 pixels left free at both edges. With a top of 10 and a
  // bottom of 210, a share of 0.5 lands at 12 + 0.5 * 196 = 110.
  return (
    <g className="neck-grain" transform={`translate(0 ${fbTop + 2}) scale(1 ${fbBottom - fbTop - 4})`}>
      {GRAIN.map(({ path, opacity }) => (
        <path key={path} d={path} opacity={opacity} />
      ))}
    </g>
  );
});

/** The board that carries the frets. It stays where it is while they scroll. */
export const Wood = memo(function Wood({ id, geometry }: { id: string; geometry: FretboardGeometry }) {
  const { fbLeft, fbTop, fbRight, fbBottom } = geometry;
  const width = fbRight - fbLeft;
  const screws = [fbTop + 7, fbBottom - 7].flatMap((y) => [fbLeft + 7, fbRight - 7].map((x) => ({ x, y })));
  // The id in front of the gradient's name keeps several necks on one page apart.
  return (
    <>
      <linearGradient id={`${id}wood`} x2="0" y2="1">
        <stop className="wood-top" />
        <stop className="wood-middle" offset="0.5" />
        <stop className="wood-bottom" offset="1" />
      </linearGradient>
      <rect x={fbLeft} y={fbTop} width={width} height={fbBottom - fbTop} rx={6} fill={`url(#${id}wood)`} />
      <rect className="neck-sheen" x={fbLeft + 4} y={fbTop + 1} width={Math.max(0, width - 8)} height={1.5} />
      <rect
        className="neck-edge"
        x={fbLeft + 0.6}
        y={fbTop + 0.6}
        width={Math.max(0, width - 1.2)}
        height={Math.max(0, fbBottom - fbTop - 1.2)}
        rx={5.5}
      />
      {screws.map(({ x, y }) => (
        <g key={`${x} ${y}`}>
          <circle className="screw" cx={x} cy={y} r={2.4} />
          <circle className="screw-shine" cx={x - 0.6} cy={y - 0.6} r={0.9} />
        </g>
      ))}
    </>
  );
});
