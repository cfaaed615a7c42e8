/*
 * Draws the fixed parts of the neck as SVG, all placed by the shared geometry. Later elements
 * paint over earlier ones, so the strings lie above the frets and inlays, and their order matters.
 * The tuning serves only to tell a bass from a guitar, which decides the strings that look wound.
 * Being memoized, the whole is redrawn only when the id, the geometry or the tuning array changes
 * identity.
 */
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
} from "./geometry.ts";

interface FittingsProps {
  /**
   * Prefix of the gradient's id. Such ids count for the whole page, so two necks shown at once
   * need different ones.
   */
  readonly id: string;
  readonly geometry: FretboardGeometry;
  readonly tuning: readonly number[];
}

/** Frets, nut, inlays, strings and numbers: all that scrolls and never changes while a song is written. */
export const Fittings = memo(function Fittings({ id, geometry, tuning }: FittingsProps) {
  // The highest string decides. An empty tuning gives -Infinity and so counts as a bass.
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
        // Whole pixels keep the wires crisp. The rounded place is also the key, so no two frets
        // may fall on the same pixel.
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
  // With rows 20 apart, the paired dots of frets 12 and 24 sit 18 above and below the middle.
  const aside = 0.9 * rowGap(geometry);
  return inlayFrets(geometry.totalFrets).flatMap((fret) => {
    const x = fretCenterX(geometry, fret);
    const dots = fret % 12 === 0 ? [middle - aside, middle + aside] : [middle];
    return dots.map((y) => (
      <circle key={`${fret} ${y}`} className="neck-inlay" cx={x} cy={y} r={dots.length > 1 ? 3 : 3.2} />
    ));
  });
}

/** Guitars have three strings of plain wire, basses none. */
const PLAIN_STRINGS = 3;
/**
 * In standard tuning a six-string bass reaches 48 and a guitar 64, so the limit parts the two.
 */
const HIGHEST_BASS_PITCH = 50;

/** Each string is thicker than the one above it, but the lowest of twelve no more than that of eight. */
const stringWidth = ({ stringCount }: FretboardGeometry, string: number): number =>
  0.8 + (string - 1) * Math.min(0.34, 2.4 / (stringCount - 1));

/** The nearest centre at which the edges of a line fall on whole pixels. */
const sharp = (center: number, width: number): number =>
  Math.round(width) % 2 === 0 ? Math.round(center) : Math.floor(center) + 0.5;

function NeckString({
  geometry,
  string,
  isWound,
}: {
  geometry: FretboardGeometry;
  string: number;
  isWound: boolean;
}) {
  // The first string is 0.8 wide. Six strings grow by 0.34 each, up to 2.5; twelve grow by about
  // 0.22, up to 3.2.
  const width = stringWidth(geometry, string);
  // A width of 0.8 rounds to 1, which is odd, so a centre of 57.2 moves to 57.5; a width of 1.82
  // rounds to 2 and moves it to 57.
  const y = sharp(stringY(geometry, string), width);
  // Shade, wire, winding and sheen share this line at different heights. It begins at the middle
  // of the nut, which spans from nutX - 3 to nutX + 1.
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
