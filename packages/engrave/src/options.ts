import { DEFAULT_ENGRAVE_METRICS, type EngraveMetrics } from "./metrics.ts";
import type { BarRange } from "./types/plans.ts";

/**
 * "page": systems as wide as `width`, one below the other; "horizontal": one endless system;
 * "print": like "page", then cut into pages of `pageHeight`.
 */
export type LayoutMode = "page" | "horizontal" | "print";

/** "auto" fills systems greedily; "model" takes the song's stored bar counts. */
type SystemsLayoutMode = "auto" | "model";

/** Whether tablature shows a tied note's fret, in parentheses, at the head of a bar. */
export type TiedNoteDisplay = "barHead" | "hidden";

export interface EngraveOptions {
  /** Display size of the whole score. */
  readonly scale: number;
  readonly layoutMode: LayoutMode;
  readonly systemsLayoutMode: SystemsLayoutMode;
  readonly tiedNoteDisplay: TiedNoteDisplay;
  readonly metrics: EngraveMetrics;
  /** Of the page or view, in px. In "horizontal" mode it still sets the width of the score header. */
  readonly width: number;
  /** In px; needed in "print" mode alone. */
  readonly pageHeight?: number;
  /** The tracks to engrave, in this order. Absent: those not hidden from the multi-track view. */
  readonly visibleTracks?: readonly number[];
  /** The bars to lay out. Absent: all. */
  readonly barRange?: BarRange;
  /** Absent: true. */
  readonly includeScoreHeaderText?: boolean;
}

/** Complete options from the given fields, of which `width` must be one. */
export function defaultEngraveOptions(
  fields: Partial<EngraveOptions> & Pick<EngraveOptions, "width">,
): EngraveOptions {
  return {
    scale: 1,
    layoutMode: "page",
    systemsLayoutMode: "auto",
    tiedNoteDisplay: "barHead",
    metrics: DEFAULT_ENGRAVE_METRICS,
    ...fields,
  };
}

/** Pixels per staff space: every length becomes document pixels by it. */
export function pixelsPerSpace(options: Pick<EngraveOptions, "metrics" | "scale">): number {
  return options.metrics.staffSpace * options.scale;
}
