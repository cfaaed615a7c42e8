import type { TickColumn } from "./columns.ts";
import type { MeasuredBar } from "./measured-bar.ts";

/** A column of one staff on the grid. */
export interface GridColumn {
  readonly column: TickColumn;
  /** Index of its moment. */
  readonly moment: number;
  /** What it draws before and after its moment. */
  readonly before: number;
  readonly after: number;
}

/** The stretch from one moment to the next, and from the last to the end of the bar. */
export interface Gap {
  readonly ticks: number;
  /** The length of the shortest note that lasts through it. */
  shortest: number;
  /** The width below which something would touch, and the one that reads well. */
  least: number;
  ample: number;
}

/** One bar on several staves. */
export interface TimeGrid {
  /** By staff. */
  readonly columns: readonly (readonly GridColumn[])[];
  readonly gaps: readonly Gap[];
  /** The room before the first moment. */
  readonly lead: number;
  /** All that the notes need so as not to touch, and what they need to read well. */
  readonly least: number;
  readonly ample: number;
}

/** One bar on all staves, with what they need together. Lengths in staff spaces. */
export interface BarStack {
  readonly staves: readonly MeasuredBar[];
  /** Where the notes of several staves meet; a lone staff spreads its own. */
  readonly grid: TimeGrid | undefined;
  /** What stands before the first note and after the last. */
  readonly leftPad: number;
  readonly rightPad: number;
  /** The least width at which neither notes nor pads touch. */
  readonly width: number;
  /** What it needs on top when it opens a system, and when it closes one. */
  readonly leadWidth: number;
  readonly courtesyWidth: number;
  /** Its share of a system's spare width. */
  readonly weight: number;
  readonly displayScale: number | undefined;
}
