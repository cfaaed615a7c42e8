import { type BeatAddress, getBeat, type SongModel, voiceAt } from "@quavrelle/model";
import type { SongPerformance } from "../performance/song-performance.ts";
import { beatTicks } from "../time/lengths.ts";
import { createTickToSeconds } from "../time/tempo.ts";
import { tripletFeelPlacement } from "../time/triplet-feel.ts";

/** Says when a beat is first played, in seconds; null when it doesn't exist or is never played. */
export function createBeatTimes(
  song: SongModel,
  { instances, tempos, tickShift }: SongPerformance,
): (address: BeatAddress) => { readonly start: number; readonly end: number } | null {
  const toSeconds = createTickToSeconds(tempos, tickShift);
  return (address) => {
    const beat = getBeat(song, address);
    const instance = instances.find(({ barIndex }) => barIndex === address.barIndex);
    if (!beat || !instance) return null;
    const before = voiceAt(song, address)!.beats.slice(0, address.beatIndex);
    const offset = before.reduce((ticks, earlier) => ticks + beatTicks(earlier), 0);
    const feel = beat.isRest ? undefined : song.masterBars[address.barIndex]?.tripletFeel;
    const { onsetTick, playTicks } = tripletFeelPlacement(feel, offset, beatTicks(beat));
    const start = instance.startTick + onsetTick;
    return { start: toSeconds(start), end: toSeconds(start + playTicks) };
  };
}
