import { isSameList, type SongModel } from "@quavrelle/model";
import type { LayoutMode } from "./options.ts";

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

/** The bars that an edit touched, as a view wants to be told. */
export function tabsEditHint(
  hint: { readonly editedBars: { readonly startBarIndex: number; readonly endBarIndex: number } } | undefined,
): { readonly editedBars: { readonly from: number; readonly to: number } } | undefined {
  return hint && { editedBars: { from: hint.editedBars.startBarIndex, to: hint.editedBars.endBarIndex } };
}
