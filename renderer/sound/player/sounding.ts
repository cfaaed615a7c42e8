import {
  compact,
  getBeat,
  graceIndexOf,
  graceStepNotes,
  graceStepsOf,
  groupMemberIndexes,
  isSameValue,
  isStringNote,
  keyOf,
  leadingCount,
  leadsToNext,
  type NoteModel,
  nextBeat,
  notesOfBar,
  prevBeat,
  type SongModel,
  type StringNoteModel,
  type TrackModel,
  trackKind,
} from "@quavrelle/model";
import {
  midiVelocity,
  type SequenceDocument,
  type SequenceSource,
  type SoundingAddress,
} from "@quavrelle/sequence";
import { scoreStore } from "../../editing/index.ts";
import {
  type DrumHit,
  drumHitStore,
  type FretboardSoundingFields,
  fretboardSoundingStore,
  type PianoKey,
  pianoKeyStore,
  type SoundingBarre,
  type SoundingNote,
} from "../../state/index.ts";

/** Shows on the boards what the track under the cursor sounds. To be called at every step of the playback. */
export function createSequenceSoundingFeed(): (
  document: SequenceDocument,
  song: SongModel,
  seconds: number,
) => void {
  let heard: SequenceDocument | null = null;
  let tracks = new Map<number, TrackSounds>();

  return (document, song, seconds) => {
    if (document !== heard) tracks = new Map();
    heard = document;
    const beatsOf = (trackIndex: number) => {
      const track = tracks.get(trackIndex) ?? new TrackSounds(document, trackIndex);
      tracks.set(trackIndex, track);
      return track.beatsAt(seconds);
    };
    show(soundingStateOf(song, scoreStore.getState().selection.focus.trackIndex, beatsOf));
  };
}

/** A board hears of it only when something changes there. */
function show({ hits, keys, ...neck }: SoundingState): void {
  const { soundingNotes, barres, whammy, barNotes, beatWindow } = neck;
  if (!isSameValue(neck, fretboardSoundingStore.getState()))
    fretboardSoundingStore.setSounding(soundingNotes, barres, whammy, barNotes, beatWindow);
  if (!isSameValue(hits, drumHitStore.getState().hits)) drumHitStore.setHits(hits);
  if (!isSameValue(keys, pianoKeyStore.getState().keys)) pianoKeyStore.setKeys(keys);
}

/** What neck, drum pads and piano keys show. Only the track's own instrument shows anything. */
export interface SoundingState extends FretboardSoundingFields {
  readonly hits: readonly DrumHit[];
  readonly keys: readonly PianoKey[];
}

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
type BeatsOf = (trackIndex: number) => readonly SoundingBeat[];

/** All staves of a keyboard light the keys of their one instrument. */
export function soundingStateOf(song: SongModel, trackIndex: number, beatsOf: BeatsOf): SoundingState {
  const track = song.tracks[trackIndex];
  if (!track) return SILENCE;
  switch (trackKind(track)) {
    case "percussion":
      return { ...SILENCE, hits: hitsOf(song, beatsOf(trackIndex)) };
    case "pitched":
      return { ...SILENCE, keys: keysOf(song, groupMemberIndexes(song, trackIndex).flatMap(beatsOf)) };
    case "strings":
      return { ...SILENCE, ...stringsOf(song, beatsOf(trackIndex)) };
  }
}

const hitsOf = (song: SongModel, beats: readonly SoundingBeat[]): readonly DrumHit[] =>
  loudest(song, beats, (note) => note.articulation).map(([articulation, velocity]) => ({
    articulation,
    velocity,
  }));

const keysOf = (song: SongModel, beats: readonly SoundingBeat[]): readonly PianoKey[] =>
  loudest(song, beats, keyOf).map(([midi, velocity]) => ({ midi, velocity }));

/** The loudest of each value, in the order in which the values first came. */
function loudest(
  song: SongModel,
  beats: readonly SoundingBeat[],
  numberOf: (note: NoteModel, track: TrackModel) => number | undefined,
): readonly (readonly [value: number, velocity: number])[] {
  const loudness = new Map<number, number>();
  for (const { address, velocity } of beats) {
    for (const note of notesAt(song, address)) {
      const value = numberOf(note, song.tracks[address.trackIndex]!);
      if (value !== undefined) loudness.set(value, Math.max(velocity, loudness.get(value) ?? 0));
    }
  }
  return [...loudness];
}

function stringsOf(song: SongModel, beats: readonly SoundingBeat[]): FretboardSoundingFields {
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

/** The notes as they stand now: those that have slid on at the fret that they have reached. */
function frettedNotes(song: SongModel, beats: readonly SoundingBeat[]): readonly SoundingNote[] {
  const notes = new Map<string, SoundingNote>();
  for (const { address, isCurrent, slides } of beats) {
    for (const note of notesAt(song, address).filter(isStringNote)) {
      let place: FrettedPlace = { address, note };
      for (let slide = slides.get(note.string) ?? 0; slide > 0; slide -= 1) {
        place = nextOnString(song, place) ?? place;
      }
      const key = placeKey(place.note);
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
  const bars = new Set(beats.map(({ address }) => tracks[address.trackIndex]!.bars[address.barIndex]!));
  const notes = [...bars]
    .flatMap(notesOfBar)
    .filter(isStringNote)
    .map(({ string, fret }) => ({ string, fret }));
  const places = new Map(notes.map((note) => [placeKey(note), note]));
  return [...places].flatMap(([key, note]) => (sounding.has(key) ? [] : [note]));
}

const placeKey = ({ string, fret }: { readonly string: number; readonly fret: number }) =>
  `${string}:${fret}`;

/** A fretted note as the neck shows it. How it moves is told only while its beat is the current one. */
function soundingNote(song: SongModel, place: FrettedPlace, isCurrent: boolean): SoundingNote {
  const { string, fret, fingering, harmonic, isDead, isGhost, isPalmMute, isTapping } = place.note;
  return compact<SoundingNote>({
    string,
    fret,
    finger: fingering?.left === "noneOrDead" ? undefined : fingering?.left,
    harmonic: harmonic && true,
    dead: isDead,
    ghost: isGhost,
    palmMute: isPalmMute,
    tapping: isTapping,
    ...(isCurrent && motionOf(song, place)),
  });
}

function motionOf(song: SongModel, place: FrettedPlace) {
  const { fret, slide, bend, vibrato } = place.note;
  const previous = previousOnString(song, place);
  return {
    slideToFret: leadsToNext(slide?.out) ? nextOnString(song, place)?.note.fret : undefined,
    hammer: previous?.hammerPullToNext && {
      fromFret: previous.fret,
      kind: fret > previous.fret ? ("hammer" as const) : ("pull" as const),
    },
    bend: bend?.points.length
      ? bend.points.map(({ offset, quarterTones }) => ({ offset, value: quarterTones }))
      : undefined,
    vibrato,
  };
}

/** A note on a string, and the beat or step of grace notes that it stands in. */
interface FrettedPlace {
  readonly address: SoundingAddress;
  readonly note: StringNoteModel;
}

/** The next note on the same string of the voice, also over bar lines; null when there is none. */
function nextOnString(song: SongModel, { address, note: { string } }: FrettedPlace): FrettedPlace | null {
  const { isGrace, graceIndex: _, ...main } = address;
  if (isGrace) {
    const steps = graceStepsOf(getBeat(song, main)?.grace);
    for (let graceIndex = graceIndexOf(address) + 1; graceIndex < steps.length; graceIndex += 1) {
      const note = onString(steps[graceIndex]!, string);
      if (note) return { address: { ...main, isGrace, graceIndex }, note };
    }
  }
  for (let place = isGrace ? main : nextBeat(song, main); place; place = nextBeat(song, place)) {
    const note = onString(getBeat(song, place)!.notes, string);
    if (note) return { address: place, note };
  }
  return null;
}

/** The note before it on the same string of the same bar; undefined when there is none. */
function previousOnString(
  song: SongModel,
  { address, note: { string } }: FrettedPlace,
): StringNoteModel | undefined {
  let place = prevBeat<SoundingAddress>(song, address);
  for (; place?.barIndex === address.barIndex; place = prevBeat(song, place)) {
    const note = onString(getBeat(song, place)!.notes, string);
    if (note) return note;
  }
  return undefined;
}

const onString = (notes: readonly NoteModel[], string: number): StringNoteModel | undefined =>
  notes.filter(isStringNote).find((note) => note.string === string);

/** The notes of a beat, or of one step of its grace notes. */
function notesAt(song: SongModel, address: SoundingAddress): readonly NoteModel[] {
  const beat = getBeat(song, address);
  if (!address.isGrace) return beat?.notes ?? [];
  return beat?.grace ? graceStepNotes(beat.grace, graceIndexOf(address)) : [];
}

/** Finds what a track sounds at any time. Made once for a document, since it is asked at every step. */
export class TrackSounds {
  /** Ascending by start. */
  readonly #sounds: readonly Sound[];
  /** The latest end of each sound and all before it, so that a search knows when to stop. */
  readonly #latestEnds: readonly number[];

  constructor(document: SequenceDocument, trackIndex: number) {
    this.#sounds = soundsOf(document, trackIndex);
    let latest = 0;
    this.#latestEnds = this.#sounds.map(({ end }) => {
      latest = Math.max(latest, end);
      return latest;
    });
  }

  /** In the order in which they started. A note sounds from its start until just before its end. */
  beatsAt(seconds: number): readonly SoundingBeat[] {
    const beats = new Map<string, SoundingBeat>();
    for (const sound of this.#soundingAt(seconds)) {
      const { address } = sound.source;
      const { trackIndex, barIndex, voiceIndex, beatIndex, isGrace = false } = address;
      const key = [trackIndex, barIndex, voiceIndex, beatIndex, isGrace].join(":");
      beats.set(key, joined(beats.get(key), sound, seconds));
    }
    const latest = Math.max(...[...beats.values()].map(({ startedAt }) => startedAt));
    return [...beats.values()].map((beat) => ({ ...beat, isCurrent: beat.startedAt === latest }));
  }

  #soundingAt(seconds: number): readonly Sound[] {
    const sounding: Sound[] = [];
    let index = leadingCount(this.#sounds, ({ start }) => start <= seconds) - 1;
    for (; index >= 0 && this.#latestEnds[index]! > seconds; index -= 1) {
      if (this.#sounds[index]!.end > seconds) sounding.push(this.#sounds[index]!);
    }
    return sounding.reverse();
  }
}

/** One sound of a track; times in seconds. */
interface Sound {
  readonly source: SequenceSource;
  readonly start: number;
  end: number;
  /** 1 to 127. */
  readonly velocity: number;
  /** When it slides on to the next note of its string. */
  readonly slides: number[];
}

/** A beat, or the grace notes of one, while any of its notes sounds. */
interface SoundingBeat {
  readonly address: SoundingAddress;
  readonly startedAt: number;
  readonly endsAt: number;
  /** No other beat started later; several can be current at once. */
  readonly isCurrent: boolean;
  /** That of its loudest note, 1 to 127. */
  readonly velocity: number;
  /** How many notes each string has slid on since the beat. */
  readonly slides: ReadonlyMap<number, number>;
}

function soundsOf({ events }: SequenceDocument, trackIndex: number): readonly Sound[] {
  const voices = new Map<string, Sound>();
  const sounds: Sound[] = [];
  for (const event of events) {
    if (event.kind === "noteOff") {
      const voice = voices.get(event.voiceId);
      if (voice) voice.end = event.at;
    } else if (event.kind === "reexcite") voices.get(event.voiceId)?.slides.push(event.at);
    else if ((event.kind === "noteOn" || event.kind === "drumHit") && event.trackIndex === trackIndex) {
      const end = event.kind === "drumHit" ? event.at + event.duration : Number.POSITIVE_INFINITY;
      const velocity = midiVelocity(event.velocity);
      const sound: Sound = { source: event.source, start: event.at, end, velocity, slides: [] };
      sounds.push(sound);
      if (event.kind === "noteOn") voices.set(event.voiceId, sound);
    }
  }
  return sounds;
}

function joined(beat: SoundingBeat | undefined, sound: Sound, seconds: number): SoundingBeat {
  const { source, start, end, velocity } = sound;
  const slides = new Map(beat?.slides);
  if (source.string !== undefined)
    slides.set(source.string, sound.slides.filter((at) => at <= seconds).length);
  return {
    address: beat?.address ?? source.address,
    startedAt: Math.min(start, beat?.startedAt ?? start),
    endsAt: Math.max(end, beat?.endsAt ?? end),
    isCurrent: false,
    velocity: Math.max(velocity, beat?.velocity ?? 0),
    slides,
  };
}
