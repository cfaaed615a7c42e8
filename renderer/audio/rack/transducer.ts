import type { InstrumentKind } from "@quavrelle/model";
import type { BodyKind } from "../effects/index.ts";
import type { MasterSection } from "../master/master-section.ts";

/** How the pickup of an electric instrument colours its strings. */
export interface PickupResonance {
  readonly frequencyHz: number;
  /** The height of the peak. */
  readonly qDb: number;
  /** Where it sits, as a share of the string's length from the bridge. The string kernel listens there. */
  readonly position: number;
}

export type PickupResonanceFor = (instrument: InstrumentKind) => PickupResonance | null;

const PICKUPS: Readonly<Partial<Record<InstrumentKind, PickupResonance>>> = {
  electricGuitar: { frequencyHz: 3200, qDb: 8, position: 0.17 },
  electricBass: { frequencyHz: 1600, qDb: 6, position: 0.12 },
};

const BODIES: Readonly<Partial<Record<InstrumentKind, BodyKind>>> = {
  steelGuitar: "steel",
  pluckedOther: "steel",
  nylonGuitar: "nylon",
  acousticBass: "bass",
};

export const pickupResonanceOf: PickupResonanceFor = (instrument) => PICKUPS[instrument] ?? null;

/** What stands between the strings and the pedals: a pickup, the instrument's body, or nothing to hear. */
export function createTransducer(
  context: BaseAudioContext,
  instrument: InstrumentKind,
  bodyIrs: MasterSection["bodyIrs"],
  pickupResonanceFor: PickupResonanceFor,
): AudioNode {
  const pickup = pickupResonanceFor(instrument);
  if (pickup)
    return new BiquadFilterNode(context, {
      type: "lowpass",
      frequency: pickup.frequencyHz,
      Q: pickup.qDb,
    });
  const body = BODIES[instrument];
  if (body) return new ConvolverNode(context, { buffer: bodyIrs[body], disableNormalization: true });
  return new GainNode(context);
}
