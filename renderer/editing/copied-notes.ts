import {
  type BeatModel,
  compact,
  type GraceNoteModel,
  graceStepsOf,
  isBassTrack,
  isSameList,
  keyOf,
  mapGraceStepNotes,
  type NoteModel,
  type PercussionArticulation,
  type PitchedNoteModel,
  pitchClass,
  pitchOfKey,
  type TrackModel,
  trackKind,
  withField,
} from "@quavrelle/model";
import type { BeatClipboardPayload, CopiedBar, SourceArticulation } from "./clipboard-payload.ts";
import { isValidPitch } from "./notes-that-fit.ts";
import { toRestBeat } from "./rests.ts";

/*
 * What of copied beats a track can hold: each string, key and drum finds its own there.
 */

/**
 * The copied bars as the track can hold them, grace notes included: without notes on strings that it lacks, on keys that sound
 * the same, and with its own kit's drums. Chord names stay behind where notes are written at another pitch. Null when the notes
 * are of another kind or a drum is missing.
 */
export function copyForTrack(copy: BeatClipboardPayload, track: TrackModel): readonly CopiedBar[] | null {
  const held = beatFitter(copy, track);
  const fitted = new Map(beatsOf(copy).map((beat) => [beat, held(beat)]));
  if ([...fitted.values()].includes(null)) return null;
  const isWrittenAlike =
    pitchClass(copy.sourceDisplayTransposition ?? 0) === pitchClass(track.displayTransposition ?? 0);
  const inTrack = (beats: readonly BeatModel[]) =>
    beats.map((beat) => (isWrittenAlike ? fitted.get(beat)! : withField(fitted.get(beat)!, "chord", null)));
  return barsOf(copy).map((bar) => ({ ...bar, voices: bar.voices.map(inTrack) }));
}

/** Beats that don't begin with a bar are together a part of one. */
const barsOf = ({ beats, bars = [{ voices: [beats] }] }: BeatClipboardPayload): readonly CopiedBar[] => bars;

const beatsOf = (copy: BeatClipboardPayload): readonly BeatModel[] =>
  barsOf(copy).flatMap(({ voices }) => voices.flat());

/** What becomes of a copied beat on the track; null when that cannot hold it. */
function beatFitter(
  { sourceArticulations, sourceTuning, sourceTransposition: transposition = 0 }: BeatClipboardPayload,
  track: TrackModel,
): (beat: BeatModel) => BeatModel | null {
  const kind = trackKind(track);
  if (kind === "percussion") {
    const indexOf = drumFinder(sourceArticulations, track.percussionArticulations ?? []);
    return (beat) => withDrums(beat, indexOf);
  }
  const [key, noteOn] =
    kind === "strings"
      ? (["string", noteOnString(stringFinder(track.tuning!, sourceTuning))] as const)
      : (["octave", noteOnSameKey({ transposition }, track)] as const);
  return (beat) => (notesOf(beat).every((note) => key in note) ? withNotes(beat, noteOn) : null);
}

const notesOf = ({ notes, grace }: BeatModel): readonly AnyNote[] => [
  ...notes,
  ...graceStepsOf(grace).flat(),
];

type AnyNote = NoteModel | GraceNoteModel;

/** The beat with other notes, or without those that become none; a rest when none is left. The very same one when all stay. */
function withNotes(beat: BeatModel, change: <Note extends AnyNote>(note: Note) => Note | null): BeatModel {
  const changed = <Note extends AnyNote>(notes: readonly Note[]) => {
    const kept = notes.flatMap((note) => change(note) ?? []);
    return isSameList(kept, notes) ? notes : kept;
  };
  const notes = changed(beat.notes);
  if (notes.length === 0 && beat.notes.length > 0) return toRestBeat(beat);
  const grace = beat.grace && mapGraceStepNotes(beat.grace, changed);
  return notes === beat.notes && grace === beat.grace ? beat : compact<BeatModel>({ ...beat, notes, grace });
}

/*
 * Strings and keys.
 */

const noteOnString =
  (stringOn: StringFinder) =>
  <Note extends AnyNote>(note: Note): Note | null => {
    const string = stringOn(note.string!);
    return string === null ? null : withField(note, "string", string);
  };

const noteOnSameKey =
  (source: Pick<TrackModel, "transposition">, track: TrackModel) =>
  <Note extends AnyNote>(note: Note): Note | null => {
    const { octave, tone } = pitchOfKey(keyOf(note, source)!, track);
    if (octave === note.octave && tone === note.tone) return note;
    // A file's spelling was for the old pitch.
    const moved = withField({ ...(note as PitchedNoteModel), octave, tone }, "accidental", null);
    return isValidPitch(octave, tone) ? (moved as Note) : null;
  };

/** How many of the copied notes are on strings that the track lacks. */
export function notesWithoutString(copy: BeatClipboardPayload, track?: TrackModel): "none" | "some" | "all" {
  const stringOn = stringFinder(track?.tuning ?? [], copy.sourceTuning);
  const strings = beatsOf(copy)
    .flatMap(notesOf)
    .map(({ string }) => string);
  const lacking = strings.filter((string) => string !== undefined && stringOn(string) === null);
  if (lacking.length === 0) return "none";
  return lacking.length < strings.length ? "some" : "all";
}

/**
 * Where the track has a copied string; null when it lacks it. Strings count from the highest. But where an instrument has
 * more or fewer, and most of them elsewhere, each goes to its namesake: a riff on a guitar's low strings to the same ones
 * of a bass, also when only one of the two is tuned down.
 */
function stringFinder(tuning: readonly number[], source = tuning): StringFinder {
  const from = source.map(pitchClass).reverse();
  const to = tuning.map(pitchClass).reverse();
  const sharedAt = (shift: number) => from.filter((note, index) => note === to[index + shift]).length;
  const shifts = [...to.keys(), ...from.map((_, index) => -index)];
  const isShared = (shift: number) => 2 * sharedAt(shift) > Math.min(from.length, to.length);
  const usualShift = lackedOnTop(source) - lackedOnTop(tuning);
  const shift = from.length === to.length ? 0 : (shifts.find(isShared) ?? usualShift);
  return (string) => (to[string - 1 + shift] === undefined ? null : string + shift);
}

type StringFinder = (string: number) => number | null;

/** How many of a guitar's highest strings the instrument lacks, however it is tuned. */
const lackedOnTop = (tuning: readonly number[]) => (isBassTrack({ tuning, midiProgram: 0 }) ? 2 : 0);

/*
 * Drums.
 */

/** Null when one is missing, or two would be the same. */
function withDrums(beat: BeatModel, indexOf: (articulation: number) => number): BeatModel | null {
  const found = withNotes(beat, (note) => ({ ...note, articulation: indexOf(note.articulation ?? -1) }));
  const drums = new Set(found.notes.map((note) => note.articulation));
  const isMissing = notesOf(found).some((note) => note.articulation === -1);
  return isMissing || drums.size < found.notes.length ? null : found;
}

/**
 * Where the track's kit has the drum that a copied index means, or −1. Drums are the same by id, the last
 * one where a kit repeats it; within one kit every index means itself.
 */
function drumFinder(
  source: readonly SourceArticulation[] | undefined,
  kit: readonly PercussionArticulation[],
): (articulation: number) => number {
  if (!source || isSameKit(source, kit)) return (articulation) => (kit[articulation] ? articulation : -1);
  const lastWinsIndexById = new Map(kit.map(({ id }, index) => [id, index]));
  return (articulation) => lastWinsIndexById.get(source[articulation]?.id ?? Number.NaN) ?? -1;
}

const isSameKit = (a: readonly SourceArticulation[], b: readonly SourceArticulation[]): boolean =>
  a.length === b.length &&
  a.every(({ id, outputMidiNumber }, at) => {
    const other = b[at];
    return id === other?.id && outputMidiNumber === other.outputMidiNumber;
  });
