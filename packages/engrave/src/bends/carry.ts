import type { BarModel } from "@quavrelle/model";
import type { BendCarry } from "../types/bends.ts";

export const EMPTY_BEND_CARRY: BendCarry = { voices: [] };

/** What bends and whammies run on after a bar. Gives a new carry and leaves the old one as it is. */
export function advanceBendCarryBar(carry: BendCarry, _bar: BarModel): BendCarry {
  return carry;
}

export const isEmptyBendCarry = (carry: BendCarry): boolean =>
  carry.voices.every((voice) => voice.notes.size === 0 && voice.whammy === 0);

/** A text that is equal for two carries exactly when they carry the same; empty for an empty one. */
export function bendCarryDigest(carry: BendCarry): string {
  if (isEmptyBendCarry(carry)) return "";
  return carry.voices
    .map((voice, index) => {
      const notes = [...voice.notes].map(([key, value]) => `${key}=${value}`).sort();
      return `${index}:${notes.join(",")};w${voice.whammy}`;
    })
    .join("/");
}
