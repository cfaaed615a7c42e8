import { CENTRE_BALANCE, clamp, type SongModel, soundOf, staffGroups, UNITY_VOLUME } from "@quavrelle/model";

/** How loud one track is, and where it stands. */
export interface ChannelMixerState {
  /** 1 is unity. */
  readonly gain: number;
  /** -1 (left) to 1 (right). */
  readonly pan: number;
  readonly muted: boolean;
}

/**
 * The state of every track's channel. The staves of one instrument share the values of its first, and what is muted or
 * soloed on one of them counts for all.
 */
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

/**
 * The General MIDI program of every track's channel; null for plucked strings and drums, which have sounds of their own.
 * `played` are those that tracks have changed to inside the song.
 */
export const trackProgramAssignments = (
  song: SongModel,
  played: ReadonlyMap<number, number> = new Map(),
): readonly { readonly trackIndex: number; readonly program: number | null }[] =>
  staffGroups(song).flatMap((group) => {
    const head = song.tracks[group[0]!]!;
    return group.map((trackIndex) => {
      const midiProgram = played.get(trackIndex) ?? head.midiProgram;
      const isSynthesized = soundOf({ ...head, midiProgram }) === "synthesized";
      return { trackIndex, program: isSynthesized ? midiProgram : null };
    });
  });

/** The top of a track's tone knob, where it stands at first and nothing is filtered. */
const TONE_KNOB_MAX = 100;
const LOWEST_CUTOFF_HZ = 600;
const HIGHEST_CUTOFF_HZ = 20_000;

/** A track's volume as a gain. */
export const gainFromVolume = (volume = UNITY_VOLUME): number => Math.max(0, volume) / UNITY_VOLUME;

export const panFromBalance = (balance = CENTRE_BALANCE): number =>
  clamp((balance - CENTRE_BALANCE) / CENTRE_BALANCE, -1, 1);

export const toneKnobOf = (toneKnobs: Readonly<Record<number, number>>, trackIndex: number): number =>
  toneKnobs[trackIndex] ?? TONE_KNOB_MAX;

/** Above which frequency a track's tone knob takes the sound away; null for no filter. */
export function toneCutoffHzFromKnob(knob: number): number | null {
  if (!Number.isFinite(knob) || knob >= TONE_KNOB_MAX) return null;
  return LOWEST_CUTOFF_HZ * (HIGHEST_CUTOFF_HZ / LOWEST_CUTOFF_HZ) ** (Math.max(0, knob) / TONE_KNOB_MAX);
}
