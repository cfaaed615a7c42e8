import type { SoundId } from "../tracks/sounds.ts";

/** One pedal as stored. Its type and model may name a pedal that this program does not know. */
export interface PedalSlotModel {
  readonly id: string;
  readonly type: string;
  readonly model: string;
  readonly bypass: boolean;
  readonly params: Readonly<Record<string, number>>;
}

/** A stored chain of pedals, from the instrument to the amplifier; ids are unique within it. */
export interface PedalboardModel {
  readonly chain: readonly PedalSlotModel[];
}

/** The song's own chain for each instrument sound that has one. */
export type PedalboardsBySound = Readonly<Partial<Record<SoundId, PedalboardModel>>>;
