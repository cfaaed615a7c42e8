import type { Chord, TrackModel } from "@quavrelle/model";

/** Chords are one when they have the same name and the same frets. */
const chordKey = ({ name, firstFret, strings }: Chord) => JSON.stringify([name, firstFret ?? 1, strings]);

type ChordsByKey = ReadonlyMap<string, Chord>;

const chordsOf = new WeakMap<TrackModel, ChordsByKey>();

/** The first of each chord of a track, remembered for as long as the track record stays the same. */
function trackChords(track: TrackModel): ChordsByKey {
  const known = chordsOf.get(track);
  if (known) return known;
  const chords = new Map<string, Chord>();
  const add = (chord: Chord) => {
    const key = chordKey(chord);
    if (!chords.has(key)) chords.set(key, chord);
  };
  track.chords?.forEach(add);
  for (const bar of track.bars) {
    for (const voice of bar.voices) {
      for (const beat of voice.beats) if (beat.chord) add(beat.chord);
    }
  }
  chordsOf.set(track, chords);
  return chords;
}

/** Every chord of the tracks once, as it first comes, without those that hide their diagram there. */
export function collectChords(tracks: readonly TrackModel[]): readonly Chord[] {
  const chords = new Map<string, Chord>();
  for (const track of tracks) {
    for (const [key, chord] of trackChords(track)) if (!chords.has(key)) chords.set(key, chord);
  }
  return [...chords.values()].filter((chord) => chord.showDiagram !== false);
}
