import { pitchClass } from "./pitch.ts";
import type { Chord } from "./records/beat.ts";
import type { SongModel } from "./records/song.ts";
import type { TrackModel } from "./records/track.ts";
import { isSameList, remember } from "./values.ts";

/** A diagram that plays no string says nothing: files have one for a chord of which only the name was typed. */
export const showsDiagram = ({ showDiagram, strings }: Chord): boolean =>
  showDiagram !== false && strings?.some((fret) => fret >= 0) === true;

/**
 * The outer strings that a finger across the neck stops at a fret: as many as possible without one that sounds lower.
 * The same string twice where there is no barre.
 */
export function barredStrings(strings: readonly number[], fret: number): readonly [number, number] {
  let widest: readonly [number, number] = [0, 0];
  for (const [start, from] of strings.entries()) {
    if (from !== fret) continue;
    const lower = strings.findIndex((other, index) => index > start && other >= 0 && other < fret);
    const end = strings.slice(0, lower < 0 ? undefined : lower).lastIndexOf(fret);
    if (end - start > widest[1] - widest[0]) widest = [start, end];
  }
  return widest;
}

/**
 * The first of each chord of a track, by a key that chords of other tracks share when they have the same name and the
 * same frets.
 */
export const trackChords = remember((track: TrackModel): ReadonlyMap<string, Chord> => {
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

const chordKey = ({ name, firstFret, strings }: Chord) => JSON.stringify([name, firstFret ?? 1, strings]);

/** A chord of that name with a diagram, from the track or another one with the same strings and capo. */
export function findDiagram({ tracks }: SongModel, trackIndex: number, name: string): Chord | undefined {
  const { tuning, capo = 0 } = tracks[trackIndex] ?? {};
  if (!tuning) return;
  const alike = tracks.filter((track) => isSameList(track.tuning, tuning) && (track.capo ?? 0) === capo);
  return [tracks[trackIndex]!, ...alike]
    .flatMap((track) => [...trackChords(track).values()])
    .find((chord) => showsDiagram(chord) && isSameChordName(chord.name, name));
}

/** Whether two names say the same chord: "F#m7", "F♯min7" and "G♭m7". */
export const isSameChordName = (a: string, b: string): boolean => plainChordName(a) === plainChordName(b);

/** The name with its notes as pitch classes, and with each kind of chord written in one way. */
function plainChordName(name: string): string {
  const plain = name.replace(/\s/g, "").replaceAll("♯", "#").replaceAll("♭", "b");
  const [, root, kind = "", bass = root] = /^\(?([A-G][#b]?)(.*?)(?:\/([A-G][#b]?))?\)?$/.exec(plain) ?? [];
  if (!root || !bass) return plain;
  // In "A(b5)" they keep the sign from the root.
  const plainKind = kind
    .replace(/[()]/g, "")
    .replace(/^(maj|Maj|M|Δ)(?=7|9|11|13)/, "maj")
    .replace(/^(min|mi|-(?!5))/, "m");
  return `${pitchClassOf(root)}${plainKind}/${pitchClassOf(bass)}`;
}

const pitchClassOf = ([letter, sign]: string): number =>
  pitchClass("C D EF G A B".indexOf(letter!) + (sign === "#" ? 1 : sign ? -1 : 0));
