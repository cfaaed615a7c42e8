import {
  type EditCommand,
  isIntegerInRange,
  KEY_MODES,
  type KeySignature,
  type TimeSignature,
} from "@quavrelle/model";
import { setMasterBarField } from "./focused-master-bar.ts";
import { refillRestBars } from "./rest-bars.ts";

/** The note values that a time signature can count. */
export const TIME_DENOMINATORS: readonly number[] = [1, 2, 4, 8, 16, 32];

export const isValidTimeSignature = ({ numerator, denominator }: TimeSignature): boolean =>
  isIntegerInRange(numerator, 1, 32) && TIME_DENOMINATORS.includes(denominator);

export const isValidKeySignature = ({ accidentals, mode }: KeySignature): boolean =>
  isIntegerInRange(accidentals, -7, 7) && KEY_MODES.includes(mode);

/**
 * From the bar under the cursor on, where empty bars get rests of the new length. Also stored where the bar already
 * inherits the same signature.
 */
export const setTimeSignature = (signature: TimeSignature): EditCommand => {
  if (!isValidTimeSignature(signature)) return () => null;
  const { numerator, denominator } = signature;
  const write = setMasterBarField("timeSignature", { numerator, denominator }, "command.setTimeSignature");
  return (state) => {
    const result = write(state);
    return result && { ...result, model: refillRestBars(state.model, result.model) };
  };
};

/** From the bar under the cursor on. Also stored where the bar already inherits the same key. */
export const setKeySignature = (signature: KeySignature): EditCommand => {
  if (!isValidKeySignature(signature)) return () => null;
  const { accidentals, mode } = signature;
  return setMasterBarField("keySignature", { accidentals, mode }, "command.setKeySignature");
};
