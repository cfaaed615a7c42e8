import type { TrackKind, TrackModel } from "../records/track.ts";

type Strung = Pick<TrackModel, "isPercussion" | "tuning">;

/** What kind of notes the track holds. */
export function trackKind(track: Strung): TrackKind {
  if (track.isPercussion) return "percussion";
  return track.tuning?.length ? "strings" : "pitched";
}

export const isStringsTrack = (track: Strung): boolean => trackKind(track) === "strings";

/** Whether the track has a string of that number, counted from 1, the highest. */
export const isPlayableString = (track: Strung, string: number): boolean =>
  isStringsTrack(track) && Number.isInteger(string) && string >= 1 && string <= (track.tuning?.length ?? 0);

/** A string track with a bass program, or with no open string above D3. */
export function isBassTrack(track: Strung & Pick<TrackModel, "midiProgram">): boolean {
  if (!isStringsTrack(track)) return false;
  return (track.midiProgram >= 32 && track.midiProgram <= 39) || Math.max(...(track.tuning ?? [])) <= 50;
}
