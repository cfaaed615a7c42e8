import type { SongModel } from "../records/song.ts";
import type { TrackModel } from "../records/track.ts";
import { compact, isSameList } from "../values.ts";
import { mapList } from "./update.ts";

type Breaks = readonly number[] | undefined;

/** Whose list of system breaks counts: the song's, or that of the one staff group that is shown. */
export type SystemBreakScope =
  { readonly kind: "song" } | { readonly kind: "track"; readonly trackIndex: number };

const NO_BREAKS: readonly number[] = Object.freeze([]);

/** The scope for the shown tracks: one staff group alone has breaks of its own. */
export function systemBreakScope(song: SongModel, shownTracks: readonly number[]): SystemBreakScope {
  const shown = shownTracks.filter((trackIndex, at) => at === 0 || trackIndex !== shownTracks[at - 1]);
  const isOneGroup = shown.every((trackIndex, at) => at === 0 || song.tracks[trackIndex]?.staffOfPrevious);
  const first = shown[0];
  return isOneGroup && first !== undefined && song.tracks[first]
    ? { kind: "track", trackIndex: first }
    : { kind: "song" };
}

/** The bars at which the scope starts a new system; empty when it sets none. */
export const systemBreaksOf = (song: SongModel, scope: SystemBreakScope): readonly number[] =>
  (scope.kind === "song" ? song : song.tracks[scope.trackIndex])?.systemBreaks ?? NO_BREAKS;

export const hasSystemBreak = (song: SongModel, scope: SystemBreakScope, barIndex: number): boolean =>
  systemBreaksOf(song, scope).includes(barIndex);

/** The list as it is stored: ascending, without duplicates and bars that cannot break; never empty. */
export function normalizeSystemBreaks(breaks: readonly number[], barCount: number): Breaks {
  const kept = [...new Set(breaks)]
    .filter((bar) => Number.isInteger(bar) && bar >= 1 && bar < barCount)
    .sort((a, b) => a - b);
  return kept.length > 0 ? kept : undefined;
}

export const shiftSystemBreaksForInsert = (breaks: Breaks, insertedBar: number, barCount: number): Breaks =>
  breaks &&
  normalizeSystemBreaks(
    breaks.map((bar) => (bar >= insertedBar ? bar + 1 : bar)),
    barCount,
  );

/** A break at the deleted bar stays, now at the bar that followed it. */
export const shiftSystemBreaksForDelete = (breaks: Breaks, deletedBar: number, barCount: number): Breaks =>
  breaks &&
  normalizeSystemBreaks(
    breaks.map((bar) => (bar > deletedBar ? bar - 1 : bar)),
    barCount,
  );

/** Changes the song's list and every track's. Records whose list stays the same are kept. */
export function mapAllSystemBreaks(song: SongModel, change: (breaks: Breaks) => Breaks): SongModel {
  const changed = <Owner extends SongModel | TrackModel>(owner: Owner): Owner => {
    const systemBreaks = change(owner.systemBreaks);
    if (isSameList(systemBreaks, owner.systemBreaks)) return owner;
    return compact<Pick<SongModel, "systemBreaks">>({ ...owner, systemBreaks }) as Owner;
  };
  return changed(mapList(song, "tracks", changed));
}
