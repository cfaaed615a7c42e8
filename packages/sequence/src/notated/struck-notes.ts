/*
 * Turns one written note, or a slap across the muted strings, into the notes that sound. A struck
 * note is first worked out as one plain strike; where an effect replaces it, that strike is
 * expanded, and each result gets the same lane, source and articulation. A slap skips the strikes
 * and takes its keys from the track's tuning.
 */
import type { TrackModel } from "@quavrelle/model";
import { articulationOf } from "../techniques/articulation.ts";
import { expandedStrikes, hasReplacingEffect, type Strike } from "../techniques/strikes.ts";
import { noteVelocity } from "../techniques/velocity.ts";
import type { NotatedNote } from "./notated-bar.ts";
import { trillKeyOf } from "./note-key.ts";
import type { PlacedBeat } from "./placed-beat.ts";
import type { PlacedNote } from "./placed-note.ts";
import type { SoundingEnds } from "./sounding-ends.ts";

const DEAD_SLAP = { ticks: 60, velocity: 95 } as const;

/** A struck note as the strikes that it is played as: mostly one. */
export function struckNotes(
  track: TrackModel,
  { note, placed, isHammerTarget, isPitchControlled }: PlacedNote,
  { tied, ringing }: SoundingEnds,
  { lane, start, key }: Pick<NotatedNote, "lane" | "start" | "key">,
): readonly NotatedNote[] {
  const { beat, address, playTicks } = placed;
  const { string, fret } = note;
  const once = { start, length: ringing - start, key, velocity: noteVelocity(beat, note, isHammerTarget) };
  // The expansion starts from the plain strike's values, but its repeats are bounded by the tied
  // end, not by the ringing end that set the length.
  const strikes: readonly Strike[] = hasReplacingEffect(beat, note)
    ? expandedStrikes({ ...once, beat, note, playTicks, repeatEnd: tied, trillKey: trillKeyOf(track, note) })
    : [once];
  // The fret is kept only together with a string; string 0 would still count as one.
  const source = string === undefined ? { address } : { address, string, fret };
  const articulation = articulationOf(beat, note, track.autoLetRing === true);
  // If ringing equals start, the length of 0 becomes 1 tick. Later strikes never centre the wheel.
  return strikes.map((strike, index) => ({
    start: strike.start,
    length: Math.max(1, strike.length),
    key: strike.key,
    velocity: strike.velocity,
    lane,
    source,
    articulation,
    isPitchControlled,
    centresWheel: index === 0 && !note.bend,
  }));
}

/** A slap on the muted strings: all of them at once, whatever notes the beat holds. */
export function deadSlap(
  track: TrackModel,
  { beat, address, startTick }: PlacedBeat,
): readonly NotatedNote[] {
  const articulation = articulationOf(beat, undefined, track.autoLetRing === true);
  // Without a tuning the result is empty. Key 40 in voice 0 gets the lane "0:slap40", apart from
  // other keys.
  return (track.tuning ?? []).map((key) => ({
    start: startTick,
    length: DEAD_SLAP.ticks,
    key,
    velocity: DEAD_SLAP.velocity,
    lane: `${address.voiceIndex}:slap${key}`,
    source: { address },
    articulation,
    isPitchControlled: false,
    centresWheel: false,
  }));
}
