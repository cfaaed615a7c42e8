import type { BeatAddress } from "../addresses.ts";
import type { KeySignature, MasterBarModel, TimeSignature } from "../records/master-bar.ts";
import type { SongModel } from "../records/song.ts";
import type { TrackModel } from "../records/track.ts";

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

/** The key in which a track is written at every bar: the song's until the track has one of its own. */
export function resolveTrackKeys(
  masterBars: readonly MasterBarModel[],
  { bars }: Pick<TrackModel, "bars">,
): readonly KeySignature[] {
  let own: KeySignature | undefined;
  return resolveKeySignatures(masterBars).map((key, barIndex) => {
    own = bars[barIndex]?.keySignature ?? own;
    return own ?? key;
  });
}

/** The key in which a track is written at one bar; null when the song has no such bar. */
export function staffKeyAt(
  { masterBars, tracks }: Pick<SongModel, "masterBars" | "tracks">,
  { trackIndex, barIndex }: Pick<BeatAddress, "trackIndex" | "barIndex">,
): KeySignature | null {
  if (masterBars[barIndex] === undefined) return null;
  const own = tracks[trackIndex]?.bars.slice(0, barIndex + 1).findLast((bar) => bar.keySignature);
  const setting = own ?? masterBars.slice(0, barIndex + 1).findLast((bar) => bar.keySignature);
  return setting?.keySignature ?? DEFAULT_KEY_SIGNATURE;
}

/**
 * The accidentals with which a staff writes a key when its notes sound `index` semitones above where they are written,
 * 0 to 11: the tonic lies so many semitones lower, and of the two ways to spell it the one nearer to the written key counts.
 */
export function transposeKey(accidentals: number, index: number): number {
  // F major would become B major, the only flat key to leave its flats for more than five sharps.
  if (index === 6 && accidentals === -1) return -MOST_ACCIDENTALS;
  const fifths = (5 * index) % 12;
  const written = accidentals + (fifths > 6 ? fifths - 12 : fifths);
  if (written > MOST_ACCIDENTALS) return written - 12;
  return written < -MOST_ACCIDENTALS ? written + 12 : written;
}

/** Sharps or flats in a key signature. */
export const MOST_ACCIDENTALS = 7;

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
