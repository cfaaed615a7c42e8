import type { SongModel, TrackModel } from "@quavrelle/model";
import { articulationOf } from "../techniques/articulation.ts";
import { expandedStrikes, hasReplacingEffect, type Strike } from "../techniques/strikes.ts";
import { brushOffsets, NO_OFFSETS, offsetOf } from "../techniques/strum.ts";
import { noteVelocity } from "../techniques/velocity.ts";
import type { BarGeometry } from "../time/bar-geometry.ts";
import type { NotatedBar, NotatedNote, PitchCurve, SlideEnd } from "./notated-bar.ts";
import { noteKey, trillKeyOf } from "./note-key.ts";
import { bendCurve, whammyCurve } from "./pitch-curves.ts";
import { type PlacedBeat, placeVoiceLine } from "./placed-beat.ts";
import { linkNotes, type PlacedNote } from "./placed-note.ts";
import { createSoundingEnds, type SoundingEnds } from "./sounding-ends.ts";

type TempoAt = (tick: number) => number;

interface OpenBar extends NotatedBar {
  readonly notes: NotatedNote[];
  readonly curves: PitchCurve[];
  readonly slides: SlideEnd[];
}

const DEAD_SLAP = { ticks: 60, velocity: 95 } as const;

/** What every bar of a track sounds. */
export function notatedTrack(
  song: SongModel,
  trackIndex: number,
  geometry: BarGeometry,
  tempoAt: TempoAt,
): readonly NotatedBar[] {
  const track = song.tracks[trackIndex]!;
  const bars = track.bars.map((): OpenBar => ({ notes: [], curves: [], slides: [] }));
  const voiceCount = track.bars.reduce((count, { voices }) => Math.max(count, voices.length), 0);
  for (let voiceIndex = 0; voiceIndex < voiceCount; voiceIndex += 1) {
    writeVoice(bars, track, placeVoiceLine(song, trackIndex, voiceIndex, geometry), tempoAt);
  }
  return bars;
}

function writeVoice(
  bars: readonly OpenBar[],
  track: TrackModel,
  line: readonly PlacedBeat[],
  tempoAt: TempoAt,
): void {
  const notes = linkNotes(line);
  const endsOf = createSoundingEnds(line, notes, tempoAt, track.autoLetRing === true);
  line.forEach((placed, index) => {
    const bar = bars[placed.address.barIndex]!;
    if (placed.beat.deadSlapped) {
      bar.notes.push(...deadSlap(track, placed));
      return;
    }
    const offsets = placed.beat.rasgueado ? NO_OFFSETS : brushOffsets(placed.beat);
    notes[index]!.forEach((placedNote, noteIndex) => {
      const { note, struck, identity } = placedNote;
      const start = placed.onsetTick + offsetOf(offsets, note);
      const ends = endsOf(index, placedNote);
      const isStruck = struck === placedNote;
      const sound = { line: `${placed.address.voiceIndex}:${identity}`, start, key: noteKey(track, note) };
      const firstStrike = bar.notes.length;
      if (isStruck) bar.notes.push(...strikesOf(track, placedNote, ends, sound));
      else if (!note.tiedToPrevious) bar.slides.push({ line: sound.line, tick: start, key: sound.key });

      if (!note.bend && !placed.beat.whammy) return;
      const played = { start, ownTicks: Math.max(0, ends.own - start), bpm: tempoAt(placed.rawStartTick) };
      const isDrawn = !hasReplacingEffect(placed.beat, note);
      const curve = { line: sound.line, noteIndex: firstStrike < bar.notes.length ? firstStrike : null };
      const bend = bendCurve(placedNote, isDrawn, played);
      if (bend) bar.curves.push({ ...curve, isWhammy: false, points: bend });
      if (noteIndex > 0) return;
      const whammy = whammyCurve(placed.beat, line[index - 1], isDrawn && !bend, played);
      if (whammy) bar.curves.push({ ...curve, isWhammy: true, points: whammy });
    });
  });
}

/** All open strings at once, whatever notes the beat holds. */
function deadSlap(track: TrackModel, { beat, address, onsetTick }: PlacedBeat): readonly NotatedNote[] {
  const articulation = articulationOf(beat, undefined, track.autoLetRing === true);
  return (track.tuning ?? []).map((key) => ({
    start: onsetTick,
    length: DEAD_SLAP.ticks,
    key,
    velocity: DEAD_SLAP.velocity,
    line: `${address.voiceIndex}:slap${key}`,
    source: { address },
    articulation,
    isPitchControlled: false,
    centresWheel: false,
  }));
}

/** A struck note as the strikes that it is played as: mostly one. */
function strikesOf(
  track: TrackModel,
  { note, placed, isHammerTarget, isPitchControlled }: PlacedNote,
  { tied, ringing }: SoundingEnds,
  { line, start, key }: Pick<NotatedNote, "line" | "start" | "key">,
): readonly NotatedNote[] {
  const { beat, address, playTicks } = placed;
  const { string, fret } = note;
  const once = { start, length: ringing - start, key, velocity: noteVelocity(beat, note, isHammerTarget) };
  const strikes: readonly Strike[] = hasReplacingEffect(beat, note)
    ? expandedStrikes({ ...once, beat, note, playTicks, repeatEnd: tied, trillKey: trillKeyOf(track, note) })
    : [once];
  const source = string === undefined ? { address } : { address, string, fret };
  const articulation = articulationOf(beat, note, track.autoLetRing === true);
  return strikes.map((strike, index) => ({
    start: strike.start,
    length: Math.max(1, strike.length),
    key: strike.key,
    velocity: strike.velocity,
    line,
    source,
    articulation,
    isPitchControlled,
    centresWheel: index === 0 && !note.bend,
  }));
}
