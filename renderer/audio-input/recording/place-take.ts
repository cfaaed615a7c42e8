import { type CursorPosition, isStringsTrack, type SongModel } from "@quavrelle/model";
import { choosePosition, type FretPosition, previousFretOf } from "../strings/positions.ts";
import type { StringStiffness } from "../strings/stiffness.ts";
import type { TakeOnset } from "./take-recorder.ts";

export type TakePlacer = (note: Pick<TakeOnset, "midi" | "measuredB">) => FretPosition | null;

/**
 * Says where on the neck each note of a take was played, asked in their order: the hand stays where it was. Null for
 * notes that the instrument doesn't have.
 */
export function createTakePlacer(
  song: SongModel,
  cursor: CursorPosition,
  stiffness: StringStiffness,
): TakePlacer {
  const track = song.tracks[cursor.trackIndex];
  let { string } = cursor;
  let previousFret = previousFretOf(song, cursor);
  return ({ midi, measuredB }) => {
    if (!track || !isStringsTrack(track)) return null;
    const place = choosePosition(midi, track, { string, previousFret, stiffness, measuredB });
    if (place) ({ string, fret: previousFret } = place);
    return place;
  };
}
