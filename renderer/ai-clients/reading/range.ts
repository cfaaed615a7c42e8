import type { SongModel } from "@quavrelle/model";

/** Bars of one track, both ends included; all indexes count from 0. */
export interface BarRange {
  readonly trackIndex: number;
  readonly fromBar: number;
  readonly toBar: number;
}

export const missingTrackText = ({ tracks }: SongModel, trackIndex: number): string =>
  `no track at index ${trackIndex} (valid: 0-${tracks.length - 1})`;
