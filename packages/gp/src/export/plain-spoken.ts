import {
  DEFAULT_KEY_SIGNATURE,
  DEFAULT_TIME_SIGNATURE,
  type MasterBarModel,
  mapRecords,
  type SongModel,
  trackKind,
} from "@quavrelle/model";
import { withoutCommonLetRing } from "../import/bars.ts";
import { isSameValue } from "./diff.ts";

/**
 * The same music in the words that a song from a file has: no signature is said again while it is in force, and a
 * track all of whose notes ring says so once. Only what still differs then is a difference.
 */
export function plainSpoken(song: SongModel): SongModel {
  const masterBars = withoutRepeated(
    withoutRepeated(song.masterBars, "timeSignature", DEFAULT_TIME_SIGNATURE),
    "keySignature",
    DEFAULT_KEY_SIGNATURE,
  );
  const tracks = mapRecords(song.tracks, (track) => {
    const bars = trackKind(track) === "strings" ? withoutCommonLetRing(track.bars) : undefined;
    return {
      ...track,
      ...(track.color && { color: track.color.toLowerCase() }),
      ...(bars && { autoLetRing: true as const, bars }),
    };
  });
  return { ...song, masterBars, tracks };
}

function withoutRepeated<Field extends "timeSignature" | "keySignature">(
  masterBars: readonly MasterBarModel[],
  field: Field,
  initial: NonNullable<MasterBarModel[Field]>,
): readonly MasterBarModel[] {
  let current: MasterBarModel[Field] = initial;
  return masterBars.map((masterBar) => {
    const own = masterBar[field];
    if (!own) return masterBar;
    if (!isSameValue(own, current)) {
      current = own;
      return masterBar;
    }
    const { [field]: _, ...others } = masterBar;
    return others;
  });
}
