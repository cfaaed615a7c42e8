import { memo } from "react";
import {
  type FretboardGeometry,
  fretCenterX,
  fretWireX,
  inlayFrets,
  numberedFrets,
  rowGap,
  stringsOf,
  stringY,
} from "./neck-geometry.ts";

/** The board that carries the frets. It stays where it is while they scroll. */
export const Wood = memo(function Wood({ id, geometry }: { id: string; geometry: FretboardGeometry }) {
  const { fbLeft, fbTop, fbRight, fbBottom } = geometry;
  const width = fbRight - fbLeft;
  const screws = [fbTop + 7, fbBottom - 7].flatMap((y) => [fbLeft + 7, fbRight - 7].map((x) => ({ x, y })));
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

interface FittingsProps {
  readonly id: string;
  readonly geometry: FretboardGeometry;
  readonly tuning: readonly number[];
}

/** Frets, nut, inlays, strings and numbers: all that scrolls and never changes while a song is written. */
export const Fittings = memo(function Fittings({ id, geometry, tuning }: FittingsProps) {
  const isBass = Math.max(...tuning) <= HIGHEST_BASS_PITCH;
  return (
    <>
      <Frets id={id} geometry={geometry} />
      <Inlays geometry={geometry} />
      {stringsOf(geometry).map((string) => (
        <NeckString
          key={string}
          geometry={geometry}
          string={string}
          isWound={isBass || string > PLAIN_STRINGS}
        />
      ))}
      {numberedFrets(geometry.totalFrets).map((fret) => (
        <text key={fret} className="fret-number" x={fretCenterX(geometry, fret)} y={geometry.numberY}>
          {fret}
        </text>
      ))}
    </>
  );
});

function Frets({ id, geometry }: { id: string; geometry: FretboardGeometry }) {
  const { nutX, stringsTop, stringsBottom, totalFrets } = geometry;
  const height = stringsBottom - stringsTop;
  return (
    <>
      <linearGradient id={`${id}metal`} x2="0" y2="1">
        <stop className="metal-dark" />
        <stop className="metal-light" offset="0.22" />
        <stop className="metal" offset="0.6" />
        <stop className="metal-dark" offset="1" />
      </linearGradient>
      {Array.from({ length: totalFrets }, (_, index) => {
        const x = Math.round(fretWireX(geometry, index + 1));
        return (
          <g key={x}>
            <rect className="fret-shade" x={x + 1} y={stringsTop - 3} width={1.5} height={height + 6} />
            <rect
              x={x - 1}
              y={stringsTop - 3}
              width={2}
              height={height + 6}
              rx={1}
              fill={`url(#${id}metal)`}
            />
          </g>
        );
      })}
      <rect className="fret-shade" x={nutX + 1} y={stringsTop - 4} width={2} height={height + 8} />
      <rect className="neck-nut" x={nutX - 3} y={stringsTop - 4} width={4} height={height + 8} rx={1.5} />
    </>
  );
}

function Inlays({ geometry }: { geometry: FretboardGeometry }) {
  const middle = (geometry.stringsTop + geometry.stringsBottom) / 2;
  const aside = 0.9 * rowGap(geometry);
  return inlayFrets(geometry.totalFrets).flatMap((fret) => {
    const x = fretCenterX(geometry, fret);
    const dots = fret % 12 === 0 ? [middle - aside, middle + aside] : [middle];
    return dots.map((y) => (
      <circle key={`${fret} ${y}`} className="neck-inlay" cx={x} cy={y} r={dots.length > 1 ? 3 : 3.2} />
    ));
  });
}

function NeckString({
  geometry,
  string,
  isWound,
}: {
  geometry: FretboardGeometry;
  string: number;
  isWound: boolean;
}) {
  const width = stringWidth(geometry, string);
  const y = sharp(stringY(geometry, string), width);
  const along = (at: number) => `M${geometry.nutX - 1} ${at}H${geometry.stringRightX}`;
  return (
    <g className={isWound ? "string is-wound" : "string"}>
      <path className="string-shade" d={along(y + width / 2 + 1.6)} />
      <path className="string-wire" d={along(y)} strokeWidth={width} />
      {isWound && <path className="string-winding" d={along(y)} strokeWidth={width} />}
      <path className="string-sheen" d={along(y - 0.35 * width)} strokeWidth={Math.max(0.4, width * 0.25)} />
    </g>
  );
}

/** Each string is thicker than the one above it, but the lowest of twelve no more than that of eight. */
const stringWidth = ({ stringCount }: FretboardGeometry, string: number): number =>
  0.8 + (string - 1) * Math.min(0.34, 2.4 / (stringCount - 1));

/** The nearest centre at which the edges of a line fall on whole pixels. */
const sharp = (center: number, width: number): number =>
  Math.round(width) % 2 === 0 ? Math.round(center) : Math.floor(center) + 0.5;

/** Guitars have three strings of plain wire, basses none. */
const PLAIN_STRINGS = 3;
const HIGHEST_BASS_PITCH = 50;

export const Grain = memo(function Grain({ geometry: { fbTop, fbBottom } }: { geometry: FretboardGeometry }) {
  return (
    <g className="neck-grain" transform={`translate(0 ${fbTop + 2}) scale(1 ${fbBottom - fbTop - 4})`}>
      {GRAIN.map(({ path, opacity }) => (
        <path key={path} d={path} opacity={opacity} />
      ))}
    </g>
  );
});

/** The grain is made of long slivers, in pixels along the neck and in shares of its height across. */
const GRAIN_LENGTH = 3600;
const GRAIN_ROWS = 34;

/** The same numbers at every start, from 0 to 1. */
function* scatter(): Generator<number, never> {
  let state = 7;
  for (;;) {
    state = (state * 48271) % 2147483647;
    yield state / 2147483647;
  }
}

const GRAIN = (() => {
  const numbers = scatter();
  const next = (from: number, to: number) => from + (to - from) * numbers.next().value;
  const slivers: { readonly path: string; readonly opacity: number }[] = [];
  for (let row = 0; row < GRAIN_ROWS; row += 1) {
    let x = next(-300, 100);
    while (x < GRAIN_LENGTH) {
      const length = next(300, 1000);
      const y = (row + next(0.1, 0.9)) / GRAIN_ROWS;
      const thickness = next(0.002, 0.009);
      const [first, second] = [next(-0.012, 0.012), next(-0.012, 0.012)];
      const tip = `${(x + length).toFixed(1)} ${(y + next(-0.008, 0.008)).toFixed(4)}`;
      const bow = (part: number, dy: number) => `${(x + length * part).toFixed(1)} ${(y + dy).toFixed(4)}`;
      const there = `${bow(0.3, first - thickness)} ${bow(0.7, second - thickness)} ${tip}`;
      const back = `${bow(0.7, second + thickness)} ${bow(0.3, first + thickness)} ${bow(0, 0)}`;
      slivers.push({ path: `M${bow(0, 0)}C${there} ${back}`, opacity: next(0.05, 0.24) });
      x += length + next(20, 200);
    }
  }
  return slivers;
})();
