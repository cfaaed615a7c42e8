import { clamp } from "@quavrelle/model";
import type { Ref } from "react";

/** A tremolo bridge, seen from the side. The group tilts while the whammy bar moves the strings. */
export function TremoloDevice({
  deflection = 0,
  groupRef,
}: {
  deflection?: number;
  groupRef?: Ref<SVGGElement>;
}) {
  return (
    <svg className="tremolo" width={104} height={30} viewBox="0 0 190 54" aria-hidden>
      <path className="tremolo-body" d="M8 31H184" />
      <rect className="tremolo-cavity" x={150} y={31} width={34} height={15} />
      {SPRINGS.map((y) => (
        <path key={y} className="tremolo-spring" d={springPath(y)} />
      ))}
      <rect className="tremolo-plate" x={180} y={33} width={3} height={12} />
      <g ref={groupRef} transform={tremoloTilt(deflection)}>
        <rect className="tremolo-block" x={142} y={25} width={7} height={19} />
        <path className="tremolo-plate" d="M106 24 154 23 156 29.5 106 30z" />
        {SADDLES.map((x) => (
          <rect key={x} className="tremolo-saddle" x={x} y={20} width={5} height={4} />
        ))}
        {SCREWS.map((screw) => (
          <circle key={screw.cx} className="tremolo-block" r={1.7} {...screw} />
        ))}
        <path className="tremolo-arm" d="M120 25 34 9" />
        <circle className="tremolo-saddle" cx={120} cy={25} r={2.4} />
        <rect
          className="tremolo-block"
          x={20}
          y={5}
          width={16}
          height={7.4}
          rx={3.7}
          transform="rotate(10.3 28 8.7)"
        />
      </g>
    </svg>
  );
}

/** The transform that tilts the bridge; deflection from −1, pressed down, to 1. */
export const tremoloTilt = (deflection: number): string =>
  `rotate(${tremoloAngle(deflection).toFixed(2)} 108 31)`;

/** Degrees. */
export const tremoloAngle = (deflection: number): number => deflection * (deflection >= 0 ? 6 : 7);

/** −1 with the arm pressed down, 1 with it pulled up. */
export const whammyDeflection = (semitones: number): number => clamp(semitones / WHAMMY_SEMITONES, -1, 1);

/** The whammy bar reaches so far either way. */
const WHAMMY_SEMITONES = 3;

/** A spring of the tremolo, drawn as a zigzag. */
export function springPath(y: number): string {
  const turns = Array.from({ length: 6 }, (_, i) => `L ${153 + 4 * i} ${y + (i % 2 === 0 ? 2 : -2)}`);
  return ["M 150", y, ...turns, `L 180 ${y}`].join(" ");
}

const SADDLES = [112, 119, 126, 133, 140, 147];
const SCREWS = [
  { cx: 109, cy: 27.5 },
  { cx: 116, cy: 27 },
  { cx: 123, cy: 26.7 },
];
const SPRINGS = [37, 41, 45];
