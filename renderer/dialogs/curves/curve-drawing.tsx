import { CURVE_END } from "@quavrelle/model";
import type { MouseEventHandler } from "react";
import { useT } from "../../i18n/index.ts";
import { COLUMN, type CurvePoint, type Paper, paperSize, toX, toY } from "./paper.ts";

const STRONG_COLUMN = 15;
const QUARTER_TONES_IN_TONE = 4;

interface CurveDrawingProps {
  paper: Paper;
  points: readonly CurvePoint[];
  label: string;
  onClick?: MouseEventHandler;
  onDoubleClick?: MouseEventHandler;
}

/** A pitch curve on its paper, captioned in whole tones. */
export function CurveDrawing({ paper, points, label, ...handlers }: CurveDrawingProps) {
  const dots = points.map(({ offset, value }) => ({ x: toX(paper, offset), y: toY(paper, value) }));
  const curve = dots.map(({ x, y }) => `${x} ${y}`).join("L");
  const base = toY(paper, 0);
  return (
    <svg className="curve" role="img" aria-label={label} {...paperSize(paper)} {...handlers}>
      <Ruling paper={paper} />
      {dots.length > 0 && (
        <>
          <path className="curve-area" d={`M${dots[0]!.x} ${base}L${curve}L${dots.at(-1)!.x} ${base}z`} />
          <path className="curve-line" d={`M${curve}`} />
        </>
      )}
      {dots.map(({ x, y }, i) => (
        <circle key={i} cx={x} cy={y} r={5} />
      ))}
    </svg>
  );
}

function Ruling({ paper }: { paper: Paper }) {
  const { format } = useT();
  const { top, bottom, line, strong, caption } = paper;
  const across = `H${toX(paper, CURVE_END)}`;
  const down = `V${toY(paper, bottom)}`;
  const lines = [
    ...steps(0, CURVE_END, COLUMN).map((offset) => ({
      d: `M${toX(paper, offset) + 0.5} ${toY(paper, top)}${down}`,
      isStrong: offset % STRONG_COLUMN === 0,
    })),
    ...steps(bottom, top, line).map((value) => ({
      d: `M${toX(paper, 0)} ${toY(paper, value) + 0.5}${across}`,
      isStrong: value % strong === 0,
    })),
  ];
  const pathOf = (isStrong: boolean) =>
    lines
      .filter((line) => line.isStrong === isStrong)
      .map(({ d }) => d)
      .join("");
  return (
    <>
      <path d={pathOf(false)} />
      <path className="is-strong" d={pathOf(true)} />
      {steps(bottom, top, caption).map((value) => (
        <text key={value} x={toX(paper, 0) - 8} y={toY(paper, value) + 4}>
          {format.number(value / QUARTER_TONES_IN_TONE).replace("-", "−")}
        </text>
      ))}
    </>
  );
}

const steps = (from: number, to: number, step: number): readonly number[] =>
  Array.from({ length: (to - from) / step + 1 }, (_, i) => from + i * step);
