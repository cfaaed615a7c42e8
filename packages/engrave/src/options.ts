import { isSameList, type SongModel } from "@quavrelle/model";
import { DEFAULT_ENGRAVE_METRICS, type EngraveMetrics } from "./metrics.ts";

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
  /** What is printed gets smaller where it must to fit, but never to save paper. Absent: false. */
  readonly keepsScale?: boolean;
  /** The tracks to engrave, in this order. Absent: those not hidden from the multi-track view. */
  readonly visibleTracks?: readonly number[];
  /** The bars to lay out. Absent: all. */
  readonly barRange?: BarRange;
  /** Absent: true. */
  readonly includeScoreHeaderText?: boolean;
}

/** First and last bar, both included. */
export interface BarRange {
  readonly firstBar: number;
  readonly lastBar: number;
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

/** The engraving options that follow the user's view settings. */
export interface TabsEngraveSettings {
  readonly scale: number;
  readonly layoutMode: LayoutMode;
  readonly visibleTracks: readonly number[];
}

interface TabsViewSettings {
  readonly visibleTracks: "all" | readonly number[];
  readonly displayScale: number;
  readonly layoutMode: LayoutMode;
}

/** At a display scale of 1 the score is drawn this much larger than its plain size. */
const VIEW_SCALE = 1.2;

/** The chosen tracks that the song has, in their order; all when none is left. */
export function tabsVisibleTracks(
  song: SongModel,
  visibleTracks: TabsViewSettings["visibleTracks"],
): readonly number[] {
  const all = [...song.tracks.keys()];
  if (visibleTracks === "all") return all;
  const chosen = visibleTracks.filter((index) => all.includes(index));
  return chosen.length > 0 ? chosen : all;
}

export const tabsEngraveSettings = (song: SongModel, view: TabsViewSettings): TabsEngraveSettings => ({
  scale: view.displayScale * VIEW_SCALE,
  layoutMode: view.layoutMode,
  visibleTracks: tabsVisibleTracks(song, view.visibleTracks),
});

export function sameTabsEngraveSettings(
  a: Partial<TabsEngraveSettings>,
  b: Partial<TabsEngraveSettings>,
): boolean {
  return (
    a.scale === b.scale &&
    a.layoutMode === b.layoutMode &&
    isSameList(a.visibleTracks ?? [], b.visibleTracks ?? [])
  );
}
