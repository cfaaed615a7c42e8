import { type SongModel, staffGroups, trackKind } from "@quavrelle/model";
import { type ChannelMixerState, gainFromVolume, panFromBalance } from "./channel-values.ts";

/*
 * The engine has one channel for each track. The staves of one instrument share the values of its first.
 */

/** The state of every track's channel. What is muted or soloed on one staff counts for the instrument. */
export function trackMixerAssignments(
  song: SongModel,
  mutedTracks: readonly number[],
  soloTracks: readonly number[],
): readonly { readonly trackIndex: number; readonly state: ChannelMixerState }[] {
  return staffGroups(song).flatMap((group) => {
    const head = song.tracks[group[0]!];
    const isIn = (trackIndex: number) => group.includes(trackIndex);
    const state = {
      gain: gainFromVolume(head?.volume),
      pan: panFromBalance(head?.balance),
      muted: mutedTracks.some(isIn) || (soloTracks.length > 0 && !soloTracks.some(isIn)),
    };
    return group.map((trackIndex) => ({ trackIndex, state }));
  });
}

/** The General MIDI program of every track's channel; null for strings and drums, which have sounds of their own. */
export function trackProgramAssignments(
  song: SongModel,
): readonly { readonly trackIndex: number; readonly program: number | null }[] {
  return staffGroups(song).flatMap((group) => {
    const head = song.tracks[group[0]!];
    const program = head && trackKind(head) === "pitched" ? head.midiProgram : null;
    return group.map((trackIndex) => ({ trackIndex, program }));
  });
}
