import type { BeatAddress, Chord, IssueParams, TrackKind, WarningCollector } from "@quavrelle/model";
import { addWarning, type ImportWarningCode } from "../warnings.ts";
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
export type WarnAt = (code: ImportWarningCode, params?: IssueParams) => void;

export const warnAt =
  (warnings: WarningCollector, location: BeatAddress): WarnAt =>
  (code, params) =>
    addWarning(warnings, code, params, location);
