import type { SongModel, TrackModel } from "@quavrelle/model";
import { brushOffsets, NO_OFFSETS, offsetOf } from "../techniques/strum.ts";
import type { BarGeometry } from "../time/bar-geometry.ts";
import type { NotatedBar, NotatedNote, PitchCurve, SlideEnd, TiedNote } from "./notated-bar.ts";
import { noteKey } from "./note-key.ts";
import { curvesOf } from "./pitch-curves.ts";
import { type PlacedBeat, placeVoiceLine } from "./placed-beat.ts";
import { isSlideEnd, linkNotes } from "./placed-note.ts";
import { createSoundingEnds } from "./sounding-ends.ts";
import { deadSlap, struckNotes } from "./struck-notes.ts";

type TempoAt = (tick: number) => number;

interface OpenBar extends NotatedBar {
  readonly notes: NotatedNote[];
  readonly curves: PitchCurve[];
  readonly slides: SlideEnd[];
  readonly ties: TiedNote[];
}

/** What every bar of a track sounds. */
export function notatedTrack(
  song: SongModel,
  trackIndex: number,
  geometry: BarGeometry,
  tempoAt: TempoAt,
): readonly NotatedBar[] {
  const track = song.tracks[trackIndex]!;
  const bars = track.bars.map((): OpenBar => ({ notes: [], curves: [], slides: [], ties: [] }));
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
    const { address, beat, startTick } = placed;
    const bar = bars[address.barIndex]!;
    if (beat.deadSlapped) {
      bar.notes.push(...deadSlap(track, placed));
      return;
    }
    const offsets = beat.rasgueado ? NO_OFFSETS : brushOffsets(beat);
    notes[index]!.forEach((placedNote, place) => {
      const { note, origin, identity } = placedNote;
      const ends = endsOf(index, placedNote);
      const start = startTick + offsetOf(offsets, note);
      const lane = `${address.voiceIndex}:${identity}`;
      const key = noteKey(track, note);

      const strikes = origin ? [] : struckNotes(track, placedNote, ends, { lane, start, key });
      const noteIndex = strikes.length > 0 ? bar.notes.length : null;
      for (const strike of strikes) bar.notes.push(strike);
      if (isSlideEnd(placedNote)) bar.slides.push({ lane, tick: start, key });
      const isFirst = address.beatIndex === 0 && !address.isGrace;
      if (isFirst && origin && note.tiedToPrevious) bar.ties.push({ lane, end: ends.tied });

      // The whammy bar moves the whole track: it comes once, with the first note.
      const whammy = place === 0 ? { before: line[index - 1]?.beat.whammy, own: beat.whammy } : {};
      const heard = { start, end: ends.own, tempoAt };
      for (const curve of curvesOf(placedNote, whammy, heard)) bar.curves.push({ ...curve, lane, noteIndex });
    });
  });
}
