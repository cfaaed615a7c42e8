import type { KeySignature, MasterBarModel, TimeSignature } from "../records/master-bar.ts";

/** In force until a master bar sets another. */
export const DEFAULT_TIME_SIGNATURE: TimeSignature = Object.freeze({ numerator: 4, denominator: 4 });
export const DEFAULT_KEY_SIGNATURE: KeySignature = Object.freeze({ accidentals: 0, mode: "major" });

function inherited<Value>(values: readonly (Value | undefined)[], initial: Value): readonly Value[] {
  let current = initial;
  return values.map((value) => {
    current = value ?? current;
    return current;
  });
}

/** The time signature in force at every bar. */
export const resolveTimeSignatures = (masterBars: readonly MasterBarModel[]): readonly TimeSignature[] =>
  inherited(
    masterBars.map((masterBar) => masterBar.timeSignature),
    DEFAULT_TIME_SIGNATURE,
  );

/** The song's key signature in force at every bar. */
export const resolveKeySignatures = (masterBars: readonly MasterBarModel[]): readonly KeySignature[] =>
  inherited(
    masterBars.map((masterBar) => masterBar.keySignature),
    DEFAULT_KEY_SIGNATURE,
  );

/** The time signature in force at one bar; null when the song has no such bar. */
export function timeSignatureAt(
  masterBars: readonly MasterBarModel[],
  barIndex: number,
): TimeSignature | null {
  if (masterBars[barIndex] === undefined) return null;
  for (let index = barIndex; index >= 0; index -= 1) {
    const own = masterBars[index]?.timeSignature;
    if (own) return own;
  }
  return DEFAULT_TIME_SIGNATURE;
}
