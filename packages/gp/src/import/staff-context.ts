import type { BeatAddress, Chord, TrackKind, WarningCollector } from "@quavrelle/model";
import type { ArticulationResolver } from "./articulations.ts";

/** What the beats and notes of one staff are read against. */
export interface StaffContext {
  readonly kind: TrackKind;
  /** The file's open strings, lowest first. A keyboard's strings are made up, but its notes lie on them. */
  readonly tuning: readonly number[];
  readonly capo: number;
  readonly articulations: ArticulationResolver;
  /** By the id that beats name. */
  readonly chords: ReadonlyMap<string, Chord>;
  readonly trackIndex: number;
  readonly warnings: WarningCollector;
}

/** Adds a warning about the beat that is being read. */
export type WarnAt = (
  category: Parameters<WarningCollector["add"]>[0],
  code: string,
  params?: Parameters<WarningCollector["add"]>[2],
) => void;

export const warnAt =
  (warnings: WarningCollector, location: BeatAddress): WarnAt =>
  (category, code, params) =>
    warnings.add(category, code, params, location);
