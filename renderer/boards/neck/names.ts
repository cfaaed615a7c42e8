import { midiToneName, type TrackModel } from "@quavrelle/model";

/** A track, or a tuning alone. */
export type PitchSource = Pick<TrackModel, "tuning" | "capo">;

/** The MIDI number that sounds there, the capo counted as the staff counts it; undefined without such a string. */
function pitchAt({ tuning, capo = 0 }: PitchSource, string: number, fret: number): number | undefined {
  const open = tuning?.[tuning.length - string];
  return open === undefined ? undefined : open + capo + fret;
}

export function positionLabel(source: PitchSource, string: number, fret: number): string {
  const pitch = pitchAt(source, string, fret);
  return pitch === undefined ? "" : midiToneName(pitch);
}

export const openStringLabel = (source: PitchSource, string: number): string =>
  positionLabel(source, string, 0);
