import { type Chord, remember, type TrackModel } from "@quavrelle/model";

/** Chords are one when they have the same name and the same frets. */
const chordKey = ({ name, firstFret, strings }: Chord) => JSON.stringify([name, firstFret ?? 1, strings]);

/** The first of each chord of a track. */
const trackChords = remember((track: TrackModel): ReadonlyMap<string, Chord> => {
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
  return chords;
});

/** Every chord of the tracks once, as it first comes, without those that hide their diagram there. */
export function collectChords(tracks: readonly TrackModel[]): readonly Chord[] {
  const chords = new Map<string, Chord>();
  for (const track of tracks) {
    for (const [key, chord] of trackChords(track)) if (!chords.has(key)) chords.set(key, chord);
  }
  return [...chords.values()].filter((chord) => chord.showDiagram !== false);
}
