/** Which channels a track plays on, counted from 0. */
export interface ChannelAllocation {
  readonly primary: number;
  /** For the notes that are bent, so that the wheel leaves the others alone. Absent: they share the primary. */
  readonly secondary?: number;
}

/** General MIDI plays drums on this channel and on no other. */
const DRUM_CHANNEL = 9;
const MELODIC_CHANNELS = Array.from({ length: 16 }, (_, channel) => channel).filter(
  (channel) => channel !== DRUM_CHANNEL,
);

/**
 * Gives every track its channel first, and then a second one to those that bend, as long as there are any left.
 * With more tracks than channels they are shared.
 */
export function allocateChannels(
  tracks: readonly { readonly isPercussion: boolean; readonly needsSecondary: boolean }[],
): readonly ChannelAllocation[] {
  let taken = 0;
  const take = (): number => {
    taken += 1;
    return MELODIC_CHANNELS[(taken - 1) % MELODIC_CHANNELS.length]!;
  };
  const primaries = tracks.map(({ isPercussion }) => (isPercussion ? DRUM_CHANNEL : take()));
  return tracks.map(({ isPercussion, needsSecondary }, index) => {
    const primary = primaries[index]!;
    const isGiven = needsSecondary && !isPercussion && taken < MELODIC_CHANNELS.length;
    return isGiven ? { primary, secondary: take() } : { primary };
  });
}
