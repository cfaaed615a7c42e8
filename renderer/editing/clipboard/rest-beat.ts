import { type BeatModel, compact } from "@quavrelle/model";

/** A rest as long and as loud as the beat, with nothing else of it. */
export const toRestBeat = ({ duration, dots, tuplet, dynamics }: BeatModel): BeatModel =>
  compact<BeatModel>({ duration, dots, tuplet, dynamics, isRest: true, notes: [] });
