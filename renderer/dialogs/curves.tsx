import {
  BEND_TYPES,
  type Bend,
  type BendPoint,
  type BendType,
  CURVE_END,
  clamp,
  isSameValue,
  WHAMMY_TYPES,
  type Whammy,
  type WhammyPoint,
  type WhammyType,
} from "@quavrelle/model";
import { type MouseEvent, type MouseEventHandler, useState } from "react";
import { DialogShell, EditButtons, Select, StepperInput } from "../controls/index.ts";
import {
  bendEditorTarget,
  type CurveTarget,
  setBend,
  setGraceBend,
  setWhammy,
  whammyEditorTarget,
} from "../editing/index.ts";
import { closeDialog, useT } from "../state/index.ts";
import { Edited } from "./edited.tsx";

/** Edits the bends of the selected notes. */
export const BendEditorDialog = () => (
  <Edited find={bendEditorTarget}>
    {(target, finish, { focus }) => (
      <BendEditor
        target={target}
        onFinish={(bend) => finish(focus.isGrace ? setGraceBend(bend) : setBend(bend))}
      />
    )}
  </Edited>
);

interface CurveEditorProps<Curve> {
  /** What it begins with; later changes of it are ignored. */
  target: CurveTarget<Curve>;
  /** Null takes the curves away. */
  onFinish: (curve: Curve | null) => void;
}

function BendEditor({ target, onFinish }: CurveEditorProps<Bend>) {
  const { t } = useT();
  const [{ type, points }, setCurve] = useState(target.common ?? FULL_BEND);

  const crossingUnder = ({ currentTarget, clientX, clientY }: MouseEvent) => {
    const { left, top } = currentTarget.getBoundingClientRect();
    return crossingAt(BEND_PAPER, clientX - left, clientY - top);
  };
  return (
    <DialogShell
      title={t("dialog.bend.title")}
      helpTopic="bend"
      width={460}
      onClose={closeDialog}
      onSubmit={() => onFinish({ type, points })}
      footer={
        <EditButtons
          clear={target.hasAny ? { label: t("dialog.bend.clear"), onClick: () => onFinish(null) } : null}
        />
      }
    >
      <div className="curve-choice">
        {Object.entries(BEND_PRESETS).map(([name, preset]) => (
          <button
            key={name}
            type="button"
            className="btn"
            aria-pressed={isSameValue({ type, points }, preset)}
            onClick={() => setCurve(preset)}
          >
            {name}
          </button>
        ))}
      </div>
      <div className="curve-choice">
        <span>{t("dialog.bend.kind")}</span>
        <Select
          ariaLabel={t("dialog.bend.kindA11y")}
          value={type}
          options={BEND_TYPES.map((value) => ({ value, label: t(`dialog.bend.type.${value}`) }))}
          onChange={(type: BendType) => setCurve({ type, points })}
        />
      </div>
      <CurveDrawing
        paper={BEND_PAPER}
        points={points.map(({ offset, quarterTones }) => ({ offset, value: quarterTones }))}
        label={t("dialog.bend.gridA11y")}
        onClick={(event) => setCurve({ type: "custom", points: withPoint(points, crossingUnder(event)) })}
        onDoubleClick={(event) =>
          setCurve({ type: "custom", points: withoutColumn(points, crossingUnder(event).offset) })
        }
      />
      <p className="hint">{t("dialog.bend.hint")}</p>
      {target.count > 1 && <p className="hint">{t("dialog.bend.count", { count: target.count })}</p>}
    </DialogShell>
  );
}

/** What a new bend starts as. */
const FULL_BEND = bend("bend", [0, 0], [60, 4]);

/** Bends at one click; their names are the same in every language. */
const BEND_PRESETS: Readonly<Record<string, Bend>> = {
  half: bend("bend", [0, 0], [60, 2]),
  full: FULL_BEND,
  "1.5": bend("bend", [0, 0], [60, 6]),
  release: bend("bendRelease", [0, 0], [30, 4], [60, 0]),
  prebend: bend("prebend", [0, 4], [60, 4]),
};

function bend(type: BendType, ...points: readonly [offset: number, quarterTones: number][]): Bend {
  return { type, points: points.map(([offset, quarterTones]) => ({ offset, quarterTones })) };
}

/** The curve with this as the only point of its column. */
const withPoint = (points: readonly BendPoint[], { offset, value }: CurvePoint): readonly BendPoint[] =>
  [...points.filter((point) => !isInColumn(point, offset)), { offset, quarterTones: value }].sort(
    (a, b) => a.offset - b.offset,
  );

/** The curve without the points of a column; the very same one when fewer than two would remain. */
function withoutColumn(points: readonly BendPoint[], offset: number): readonly BendPoint[] {
  const others = points.filter((point) => !isInColumn(point, offset));
  return others.length < 2 ? points : others;
}

/** Imported points may lie between the columns: each belongs to the nearest. */
const isInColumn = (point: BendPoint, offset: number): boolean =>
  Math.round(point.offset / COLUMN) * COLUMN === offset;

/** Edits what the whammy bar does at the selected beats. */
export const WhammyEditorDialog = () => (
  <Edited find={whammyEditorTarget}>
    {(target, finish) => <WhammyEditor target={target} onFinish={(whammy) => finish(setWhammy(whammy))} />}
  </Edited>
);

function WhammyEditor({ target, onFinish }: CurveEditorProps<Whammy>) {
  const { t } = useT();
  const [initial] = useState(target.common);
  const [type, setType] = useState(initial?.type ?? "dive");
  const [depth, setDepth] = useState(depthOf(initial));
  const points = curveFor(type, depth, initial);
  // A custom curve comes with an imported song; there is no way to draw one here.
  const types = WHAMMY_TYPES.filter((type) => type !== "custom" || initial?.type === "custom");

  return (
    <DialogShell
      title={t("dialog.whammy.title")}
      helpTopic="whammy"
      width={460}
      onClose={closeDialog}
      onSubmit={() => onFinish({ type, points })}
      footer={
        <EditButtons
          clear={target.hasAny ? { label: t("dialog.whammy.clear"), onClick: () => onFinish(null) } : null}
        />
      }
    >
      <div className="curve-choice">
        <span>{t("dialog.whammy.kind")}</span>
        <Select
          ariaLabel={t("dialog.whammy.kindA11y")}
          value={type}
          options={types.map((value) => ({ value, label: t(`dialog.whammy.type.${value}`) }))}
          onChange={setType}
        />
        {type !== "custom" && (
          <>
            <span className="push" />
            <span>{t("dialog.whammy.depth")}</span>
            <StepperInput
              ariaLabel={t("dialog.whammy.depthA11y")}
              min={1}
              max={MAX_DEPTH}
              value={depth}
              onCommit={setDepth}
            />
          </>
        )}
      </div>
      <CurveDrawing paper={WHAMMY_PAPER} points={points} label={t("dialog.whammy.previewA11y")} />
      <p className="hint">{t(type === "custom" ? "dialog.whammy.customHint" : "dialog.whammy.hint")}</p>
      {target.count > 1 && <p className="hint">{t("dialog.whammy.count", { count: target.count })}</p>}
    </DialogShell>
  );
}

/** How far the editor's shapes go down, in quarter tones. */
const MAX_DEPTH = 12;

/** The depth that the editor starts with. */
function depthOf(whammy: Whammy | null): number {
  if (!whammy || whammy.type === "custom") return 4;
  return clamp(Math.max(...whammy.points.map(({ value }) => Math.abs(value))), 1, MAX_DEPTH);
}

/**
 * The curve that the editor shows and applies. As long as type and depth are those of the whammy it began with,
 * that one's own points stay: imported ones are often no standard shape.
 */
const curveFor = (type: WhammyType, depth: number, initial: Whammy | null): readonly WhammyPoint[] =>
  initial?.type === type && (type === "custom" || depth === depthOf(initial))
    ? initial.points
    : shapeFor(type, depth);

/** The curve of a type that goes down by so many quarter tones. A custom curve has none but its own. */
const shapeFor = (type: WhammyType, depth: number): readonly WhammyPoint[] =>
  SHAPES[type](depth).map(([offset, value]) => ({ offset, value }));

const SHAPES: Readonly<Record<WhammyType, (depth: number) => Shape>> = {
  dive: (depth) => [
    [0, 0],
    [CURVE_END, -depth],
  ],
  dip: (depth) => [
    [0, 0],
    [CURVE_END / 2, -depth],
    [CURVE_END, 0],
  ],
  hold: held,
  predive: held,
  prediveDive: (depth) => [
    [0, -Math.max(1, Math.floor(depth / 2))],
    [CURVE_END, -depth],
  ],
  custom: () => [],
};

function held(depth: number): Shape {
  return [
    [0, -depth],
    [CURVE_END, -depth],
  ];
}

type Shape = readonly (readonly [offset: number, value: number])[];

/*
 * The ruled paper on which both are drawn.
 */

/** A point of a pitch curve: where in its beat, 0 to 60, and how many quarter tones up or down. */
interface CurvePoint {
  readonly offset: number;
  readonly value: number;
}

interface CurveDrawingProps {
  paper: Paper;
  points: readonly CurvePoint[];
  label: string;
  onClick?: MouseEventHandler;
  onDoubleClick?: MouseEventHandler;
}

/** A pitch curve on its paper, captioned in whole tones. */
function CurveDrawing({ paper, points, label, ...handlers }: CurveDrawingProps) {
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

const STRONG_COLUMN = 15;
const QUARTER_TONES_IN_TONE = 4;

/** The ruled paper of a curve: sizes in pixels, pitches in quarter tones. */
interface Paper {
  readonly margin: number;
  readonly height: number;
  /** The pitches at the upper and the lower edge. */
  readonly top: number;
  readonly bottom: number;
  /** From one line to the next, to the next strong one, and to the next with a caption. */
  readonly line: number;
  readonly strong: number;
  readonly caption: number;
}

const BEND_PAPER: Paper = {
  margin: 28,
  height: 288,
  top: 12,
  bottom: 0,
  line: 1,
  strong: 4,
  caption: 2,
};

const WHAMMY_PAPER: Paper = {
  margin: 30,
  height: 144,
  top: 12,
  bottom: -12,
  line: 2,
  strong: 24,
  caption: 4,
};

const WIDTH = 288;

/** A beat has a column at each multiple of this. */
const COLUMN = 5;

const paperSize = ({ margin, height }: Paper) => ({
  width: WIDTH + 2 * margin,
  height: height + 2 * margin,
});

const toX = ({ margin }: Paper, offset: number): number => margin + (offset / CURVE_END) * WIDTH;

/** Pitches beyond the paper lie on its edge. */
const toY = ({ margin, height, top, bottom }: Paper, value: number): number =>
  margin + ((top - clamp(value, bottom, top)) / (top - bottom)) * height;

/** The crossing of lines that is nearest to a place on the paper. */
function crossingAt(paper: Paper, x: number, y: number): CurvePoint {
  const { margin, height, top, bottom, line } = paper;
  const rows = (top - bottom) / line;
  const column = Math.round(((x - margin) / WIDTH) * (CURVE_END / COLUMN));
  const row = Math.round(((y - margin) / height) * rows);
  return {
    offset: clamp(column * COLUMN, 0, CURVE_END),
    value: clamp(top - row * line, bottom, top),
  };
}
