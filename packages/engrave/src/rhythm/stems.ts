import type { BeatModel, StemDirection } from "@quavrelle/model";
import type { EngraveMetrics } from "../options.ts";
import type { BeamGroup, StemAuto, StemPlan, StemSource } from "../types/rhythm.ts";
import type { StaffBeat } from "../types/staff-beat.ts";

/** What the stem rule knows of a group of beats; undefined on tablature, which has no source. */
export function groupStemAuto(
  source: StemSource | undefined,
  _voiceIndex: number,
  _beatIndexes: readonly number[],
): StemAuto | undefined {
  return source && { ...source, range: undefined };
}

/** Which way the stems of a group of beats point. "down" on tablature. */
export function resolveStemDirection(
  _beats: readonly BeatModel[],
  _voiceIndex: number,
  _voiceCount: number,
  _auto: StemAuto | undefined,
): StemDirection {
  return "down";
}

/** Where the stems of every beam group begin and end. */
export function buildStemPlan(
  _groups: readonly BeamGroup[],
  _staffBeats: readonly StaffBeat[],
  _lineCount: number,
  _metrics: EngraveMetrics,
): StemPlan {
  return { tips: [], extents: [], candidates: [], feet: new Map() };
}
