import { CURVE_END, clamp } from "@quavrelle/model";

/** A point of a pitch curve: where in its beat, 0 to 60, and how many quarter tones up or down. */
export interface CurvePoint {
  readonly offset: number;
  readonly value: number;
}

/** The ruled paper of a curve: sizes in pixels, pitches in quarter tones. */
export interface Paper {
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

const WIDTH = 288;

/** A beat has a column at each multiple of this. */
export const COLUMN = 5;

export const BEND_PAPER: Paper = {
  margin: 28,
  height: 288,
  top: 12,
  bottom: 0,
  line: 1,
  strong: 4,
  caption: 2,
};

export const WHAMMY_PAPER: Paper = {
  margin: 30,
  height: 144,
  top: 12,
  bottom: -12,
  line: 2,
  strong: 24,
  caption: 4,
};

export const paperSize = ({ margin, height }: Paper) => ({
  width: WIDTH + 2 * margin,
  height: height + 2 * margin,
});

export const toX = ({ margin }: Paper, offset: number): number => margin + (offset / CURVE_END) * WIDTH;

/** Pitches beyond the paper lie on its edge. */
export const toY = ({ margin, height, top, bottom }: Paper, value: number): number =>
  margin + ((top - clamp(value, bottom, top)) / (top - bottom)) * height;

/** The crossing of lines that is nearest to a place on the paper. */
export function crossingAt(paper: Paper, x: number, y: number): CurvePoint {
  const { margin, height, top, bottom, line } = paper;
  const rows = (top - bottom) / line;
  const column = Math.round(((x - margin) / WIDTH) * (CURVE_END / COLUMN));
  const row = Math.round(((y - margin) / height) * rows);
  return {
    offset: clamp(column * COLUMN, 0, CURVE_END),
    value: clamp(top - row * line, bottom, top),
  };
}
