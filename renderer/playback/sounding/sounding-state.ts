/*
 * Turns the sounding beats of a track into the state of the three boards. The kind of track picks
 * one path: hits for percussion, keys for pitched tracks, neck fields for strings, and the rest
 * stays empty. Beats carry only addresses, velocities and slide counts, so the notes are looked up
 * in the song, which must be the one that the addresses belong to.
 */
import {
  getBeat,
  groupMemberIndexes,
  isPitchedNote,
  isStringNote,
  midiNumberOf,
  type NoteModel,
  type SongModel,
  trackKind,
} from "@quavrelle/model";
import type {
  DrumHit,
  FretboardSoundingFields,
  PianoKey,
  SoundingBarre,
  SoundingNote,
} from "../../contracts/index.ts";
import type { SoundingBeat } from "./sounding-beats.ts";
import { soundingNote } from "./sounding-note.ts";
import { type FrettedPlace, nextOnString, notesAt } from "./string-chain.ts";

/** What neck, drum pads and piano keys show. Only the track's own instrument shows anything. */
export interface SoundingState extends FretboardSoundingFields {
  readonly hits: readonly DrumHit[];
  readonly keys: readonly PianoKey[];
}

/**
 * Spread under each result, so that switching to another kind of track also clears the boards of
 * the previous one.
 */
const SILENCE: SoundingState = {
  soundingNotes: [],
  barres: [],
  whammy: [],
  barNotes: [],
  beatWindow: null,
  hits: [],
  keys: [],
};

/** The beats that sound on a track. */
export type BeatsOf = (trackIndex: number) => readonly SoundingBeat[];

/** All staves of a keyboard light the keys of their one instrument. */
export function soundingStateOf(song: SongModel, trackIndex: number, beatsOf: BeatsOf): SoundingState {
  const track = song.tracks[trackIndex];
  if (!track) return SILENCE;
  switch (trackKind(track)) {
    case "percussion":
      return { ...SILENCE, hits: hitsOf(song, beatsOf(trackIndex)) };
    case "pitched":
      // The members' beats are put together first, so a key that two staves sound is lit once, at
      // the louder velocity.
      return { ...SILENCE, keys: keysOf(song, groupMemberIndexes(song, trackIndex).flatMap(beatsOf)) };
    case "strings":
      return { ...SILENCE, ...stringsOf(song, beatsOf(trackIndex)) };
  }
}

/** The loudest of each value, in the order in which the values first came. */
function loudest(
  song: SongModel,
  beats: readonly SoundingBeat[],
  numberOf: (note: NoteModel) => number | undefined,
): readonly (readonly [value: number, velocity: number])[] {
  // A map keeps a key's first position when its value is replaced. Values 60 at velocity 50, 64 at
  // 70 and 60 at 90 give [60, 90], [64, 70]. The velocity is that of the whole beat, so a beat's
  // notes all count as equally loud.
  const loudness = new Map<number, number>();
  for (const { address, velocity } of beats) {
    for (const note of notesAt(song, address)) {
      const value = numberOf(note);
      if (value !== undefined) loudness.set(value, Math.max(velocity, loudness.get(value) ?? 0));
    }
  }
  return [...loudness];
}

const hitsOf = (song: SongModel, beats: readonly SoundingBeat[]): readonly DrumHit[] =>
  loudest(song, beats, (note) => note.articulation).map(([articulation, velocity]) => ({
    articulation,
    velocity,
  }));

const keysOf = (song: SongModel, beats: readonly SoundingBeat[]): readonly PianoKey[] =>
  loudest(song, beats, (note) => (isPitchedNote(note) ? midiNumberOf(note) : undefined)).map(
    ([midi, velocity]) => ({ midi, velocity }),
  );

function stringsOf(song: SongModel, beats: readonly SoundingBeat[]): FretboardSoundingFields {
  // Notes, barres and bar notes come from every sounding beat; the whammy and the time window come
  // from the current ones, and there from the first that has one.
  const current = beats.filter(({ isCurrent }) => isCurrent);
  const whammies = current.flatMap(({ address }) =>
    address.isGrace ? [] : (getBeat(song, address)?.whammy ?? []),
  );
  const soundingNotes = frettedNotes(song, beats);
  return {
    soundingNotes,
    barres: beats.flatMap(({ address }): readonly SoundingBarre[] => {
      const barre = getBeat(song, address)?.barre;
      return barre ? [{ fret: barre.fret, shape: barre.shape ?? "full" }] : [];
    }),
    whammy: whammies[0]?.points ?? [],
    barNotes: silentNotes(song, beats, soundingNotes),
    beatWindow: current[0] ? { start: current[0].startedAt, end: current[0].endsAt } : null,
  };
}

const placeKey = ({ string, fret }: { readonly string: number; readonly fret: number }) =>
  `${string}:${fret}`;

/** The notes as they stand now: those that have slid on at the fret that they have reached. */
function frettedNotes(song: SongModel, beats: readonly SoundingBeat[]): readonly SoundingNote[] {
  const notes = new Map<string, SoundingNote>();
  for (const { address, isCurrent, slides } of beats) {
    for (const note of notesAt(song, address).filter(isStringNote)) {
      let place: FrettedPlace = { address, note };
      // Moves on one note of the string per slide so far: with frets 3, 5 and 7 and a count of 2,
      // the note shows at 7. Where no next note is found, it stays at the last place.
      for (let slide = slides.get(note.string) ?? 0; slide > 0; slide -= 1) {
        place = nextOnString(song, place) ?? place;
      }
      const key = placeKey(place.note);
      // The key is that of the place reached, not of the note struck. On the same place a current
      // beat replaces an older one, since only its note carries the motion.
      if (isCurrent || !notes.has(key)) notes.set(key, soundingNote(song, place, isCurrent));
    }
  }
  return [...notes.values()];
}

/** The other notes of the bars that sound, each place once. */
function silentNotes(
  { tracks }: SongModel,
  beats: readonly SoundingBeat[],
  soundingNotes: readonly SoundingNote[],
): FretboardSoundingFields["barNotes"] {
  const sounding = new Set(soundingNotes.map(placeKey));
  // Beats of several voices in one bar yield the same bar object, which the set keeps once.
  const bars = new Set(beats.map(({ address }) => tracks[address.trackIndex]!.bars[address.barIndex]!));
  const notes = [...bars]
    .flatMap(({ voices }) => voices.flatMap((voice) => voice.beats.flatMap((beat) => beat.notes)))
    .filter(isStringNote)
    .map(({ string, fret }) => ({ string, fret }));
  const places = new Map(notes.map((note) => [placeKey(note), note]));
  // After a slide from fret 3 to 5, the place at 5 is left out as sounding, while the one at 3 is
  // listed again.
  return [...places].flatMap(([key, note]) => (sounding.has(key) ? [] : [note]));
}
