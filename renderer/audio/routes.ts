import type { InstrumentKind, SoundId } from "@quavrelle/model";
import type { PedalChain } from "../contracts/index.ts";
import type { PluckOverrides } from "./kernel/index.ts";

/**
 * What a track's sound goes through: its pedals, and in front of them the pickup or the body of the instrument.
 * Two routes are the same when they hold the very same chain list and the same instrument.
 */
export interface TrackRoute {
  readonly chain: PedalChain;
  readonly instrument: InstrumentKind;
}

/** Which strings a track is played on. */
export interface InstrumentProfile {
  readonly instrument: InstrumentKind;
  readonly sound?: SoundId;
  readonly pluckOverrides?: PluckOverrides;
}
