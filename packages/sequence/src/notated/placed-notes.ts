import {
  type BeatModel,
  createRestBeat,
  type GraceModel,
  graceStepNotes,
  isPercussionNote,
  LINK_REACH_BARS,
  type NoteModel,
  noteIdentityKey,
  overtoneOf,
  type PlaceInTrack,
  type PlayedTrack,
  realValue,
  type SongModel,
  type TrackModel,
  tieSource,
} from "@quavrelle/model";
import type { SoundingAddress } from "../sequence-document.ts";
import { type BarGeometry, graceGroupTicksOf, playedPlaces } from "../time.ts";
import { hasReplacingEffect, isRepeated } from "./strikes.ts";

/** A beat, or one step of its grace notes, on the time axis of the song as it is written. */
export interface PlacedBeat {
  /** For a step of grace notes a beat of its own; for an empty voice a whole rest. */
  readonly beat: BeatModel;
  /** Its beat index is −1 for the rest of an empty voice. */
  readonly address: SoundingAddress;
  /** Where and how long it is played: with the bar's triplet feel, and without the time of grace notes. */
  readonly startTick: number;
  readonly playTicks: number;
  /** How long its bar is, or the whole one that a pickup ends. */
  readonly wholeBarTicks: number;
}

/** All beats of one voice of a track, with their grace notes, in the order of time. */
export function placeVoiceLine(
  { masterBars, tracks }: SongModel,
  trackIndex: number,
  voiceIndex: number,
  geometry: BarGeometry,
): readonly PlacedBeat[] {
  const line: PlacedBeat[] = [];
  tracks[trackIndex]!.bars.forEach(({ voices }, barIndex) => {
    const barStart = geometry.startTicks[barIndex]!;
    const missingTicks = geometry.missingTicks[barIndex]!;
    const wholeBarTicks = missingTicks + geometry.durationTicks[barIndex]!;
    const beats = voices[voiceIndex]?.beats ?? [];
    if (beats.length === 0) {
      line.push({
        beat: createRestBeat("whole"),
        address: { trackIndex, barIndex, voiceIndex, beatIndex: -1 },
        startTick: barStart,
        playTicks: geometry.durationTicks[barIndex]!,
        wholeBarTicks,
      });
    }
    const places = playedPlaces(beats, masterBars[barIndex]!.tripletFeel, missingTicks);
    beats.forEach((written, beatIndex) => {
      const beat = asStruck(written);
      const { onsetTick, playTicks } = places[beatIndex]!;
      const placed: PlacedBeat = {
        beat,
        address: { trackIndex, barIndex, voiceIndex, beatIndex },
        startTick: barStart + onsetTick,
        playTicks,
        wholeBarTicks,
      };
      if (beat.grace) placeWithGrace(line, placed, beat.grace);
      else line.push(placed);
    });
  });
  return line;
}

/**
 * The beat with its palm mute, staccato and accent at every note that is struck: they are written for the whole chord, and
 * one hand plays it. Each drum is struck for itself.
 */
function asStruck(beat: BeatModel): BeatModel {
  const { notes } = beat;
  const isPalmMute = notes.some((note) => note.isPalmMute);
  const isStaccato = notes.some((note) => note.isStaccato);
  const accent = notes.find((note) => note.accent)?.accent;
  if (!(isPalmMute || isStaccato || accent) || notes.some(isPercussionNote)) return beat;
  const signs = {
    ...(isPalmMute && { isPalmMute }),
    ...(isStaccato && { isStaccato }),
    ...(accent && { accent }),
  };
  return { ...beat, notes: notes.map((note) => (note.tiedToPrevious ? note : { ...note, ...signs })) };
}

/** Grace notes take their time from the beat before, or from their own when they are played on the beat: half of it at most. */
function placeWithGrace(line: PlacedBeat[], placed: PlacedBeat, grace: GraceModel): void {
  const { startTick } = placed;
  const isBefore = grace.type === "beforeBeat";
  const giver = isBefore ? line.at(-1) : placed;
  const { size, total: wanted } = graceGroupTicksOf(grace);
  const total = giver && !giver.beat.isRest ? Math.min(wanted, giver.playTicks / 2) : wanted;
  if (isBefore && giver) line[line.length - 1] = shortenedBy(giver, total);

  const start = isBefore ? startTick - total : startTick;
  const perBeat = total / size;
  for (let step = 0; step < size; step += 1) {
    line.push(graceStep(placed, grace, step, start + step * perBeat, perBeat));
  }
  line.push(isBefore ? placed : { ...shortenedBy(placed, total), startTick: startTick + total });
}

const graceStep = (
  { beat, address, wholeBarTicks }: PlacedBeat,
  grace: GraceModel,
  step: number,
  startTick: number,
  playTicks: number,
): PlacedBeat => ({
  beat: {
    duration: grace.duration,
    notes: graceStepNotes(grace, step),
    ...(beat.dynamics && { dynamics: beat.dynamics }),
  },
  address: { ...address, isGrace: true, ...(step > 0 && { graceIndex: step }) },
  startTick,
  playTicks,
  wholeBarTicks,
});

const shortenedBy = (placed: PlacedBeat, ticks: number): PlacedBeat => ({
  ...placed,
  playTicks: Math.max(0, placed.playTicks - ticks),
});

/** A note of a voice, and the notes that it has to do with. */
export interface PlacedNote {
  readonly note: NoteModel;
  readonly placed: PlacedBeat;
  /** The string, pitch or drum that it is played on. */
  readonly identity: string;
  /** The notes before and after it with the same identity; the next one only when it is near. */
  readonly previous: PlacedNote | null;
  readonly next: PlacedNote | null;
  /** The first of the notes that are tied or slid together with it; null when it is struck itself. */
  readonly origin: PlacedNote | null;
  /** A trill or tremolo sounds here, perhaps on from the previous note. */
  readonly isRepeating: boolean;
  /** Reached by a hammer-on or pull-off. */
  readonly isHammerTarget: boolean;
  /** A bend, a slide, a vibrato or the whammy bar moves it, or a note that it sounds on into. */
  readonly isPitchControlled: boolean;
}

interface Linked extends PlacedNote {
  next: PlacedNote | null;
  readonly origin: Linked | null;
  isHammerTarget: boolean;
  isPitchControlled: boolean;
}

/** Whether a sound slides to this note, so that it is not struck. */
export const isSlideEnd = ({ note, origin }: PlacedNote): boolean => origin !== null && !note.tiedToPrevious;

const isNear = (from: PlacedBeat, to: PlacedBeat): boolean =>
  to.address.barIndex <= from.address.barIndex + LINK_REACH_BARS;

/** The notes of each beat of a line, in the order of the beats. Rests have none. */
export function linkNotes(
  line: readonly PlacedBeat[],
  played: PlayedTrack,
): readonly (readonly PlacedNote[])[] {
  const last = new Map<string, Linked>();
  const notes: (readonly Linked[])[] = [];
  for (const placed of line) {
    const linked = placed.beat.notes.map((note) => {
      const identity = noteIdentityKey(note);
      const source = note.tiedToPrevious && tieSource(played, placed.address, note);
      const previous = source ? linkedAt(source.place, identity) : last.get(identity);
      return linkedTo(previous, { identity, note, placed, isOverJump: source ? source.isOverJump : false });
    });
    for (const entry of linked) last.set(entry.identity, entry);
    notes.push(linked);
  }
  markHammerTargets(notes);
  return notes;

  /** The last note of a beat, which may be a grace note of the one that is being linked. */
  function linkedAt({ barIndex, beatIndex }: PlaceInTrack, identity: string): Linked | undefined {
    for (let index = notes.length - 1; index >= 0; index -= 1) {
      const { address } = line[index]!;
      if (address.barIndex !== barIndex || address.beatIndex !== beatIndex) continue;
      const linked = notes[index]!.find((entry) => entry.identity === identity);
      if (linked) return linked;
    }
    return undefined;
  }
}

interface Linking extends Pick<PlacedNote, "identity" | "note" | "placed"> {
  /** Only a jump leads here from the previous note, which has another next one or none. */
  readonly isOverJump: boolean;
}

function linkedTo(previous: Linked | undefined, { identity, note, placed, isOverJump }: Linking): Linked {
  const near = previous && (isOverJump || isNear(previous.placed, placed)) ? previous : null;
  // Trills and tremolos don't jump.
  const source = near && soundsOn(near, note, placed) && !(isOverJump && near.isRepeating) ? near : null;
  const linked: Linked = {
    note,
    placed,
    identity,
    previous: previous ?? null,
    next: null,
    origin: source && (source.origin ?? source),
    isRepeating: source ? source.isRepeating : isRepeated(placed.beat, note),
    isHammerTarget: false,
    isPitchControlled: false,
  };
  if (near && !isOverJump) near.next = linked;
  if (note.bend || note.slide || note.vibrato || placed.beat.whammy)
    (linked.origin ?? linked).isPitchControlled = true;
  return linked;
}

/**
 * Notes that are played as strikes of their own are struck, unless a trill or tremolo already goes on there. So are those
 * that a slide leads to from a sound that has been stopped.
 */
function soundsOn(previous: PlacedNote, note: NoteModel, { beat }: PlacedBeat): boolean {
  if (note.tiedToPrevious) return previous.isRepeating || !hasReplacingEffect(beat, note);
  const isHeld = previous.note.slide?.out === "legato" && !previous.isRepeating && !isShort(previous.note);
  return isHeld && !hasReplacingEffect(beat, note);
}

const isShort = ({ isDead, isPalmMute, isStaccato }: NoteModel): boolean =>
  (isDead || isPalmMute || isStaccato) === true;

/** Whether the note is stopped early, whatever it is tied to. One of several strikes goes on: each of them is stopped. */
export const isDamped = ({ note, placed, isRepeating }: PlacedNote): boolean =>
  isShort(note) && !isRepeating && !hasReplacingEffect(placed.beat, note);

/** Hammer-ons lead to the next note on their string, or to a tapped one on the string beside it. */
function markHammerTargets(notes: readonly (readonly Linked[])[]): void {
  notes.forEach((beat, index) => {
    for (const { note, placed } of beat) {
      if (!note.hammerPullToNext) continue;
      let target: Linked | undefined;
      for (let later = index + 1; !target && later < notes.length; later += 1) {
        const [first] = notes[later]!;
        if (first && !isNear(placed, first.placed)) break;
        target = hammerTarget(note.string, notes[later]!);
      }
      if (target) target.isHammerTarget = true;
    }
  });
}

function hammerTarget(string: number, beat: readonly Linked[]): Linked | undefined {
  const own = beat.find(({ note }) => note.string === string);
  if (own) return own;
  const strung = beat
    .filter(({ note }) => note.string !== undefined)
    .sort((a, b) => a.note.string! - b.note.string!);
  const above = strung.findLast(({ note }) => note.string! < string);
  const below = strung.find(({ note }) => note.string! > string);
  return [above, below].find((neighbour) => neighbour?.note.isTapping);
}

/** The MIDI key that a note is played at; for drums the one of the kit's articulation. */
export function noteKey(track: TrackModel, note: NoteModel): number {
  const value = realValue(note, track);
  if (value === null) {
    const index = note.articulation!;
    return track.percussionArticulations?.[index]?.outputMidiNumber ?? index;
  }
  return value + overtoneOf(note) - (track.transposition ?? 0);
}

/** The MIDI key that a trill alternates with: as far from the note's own as the frets lie apart. Undefined without one. */
export const trillKeyOf = (track: TrackModel, note: NoteModel): number | undefined =>
  note.trill && noteKey(track, note) + note.trill.fret - note.fret;
