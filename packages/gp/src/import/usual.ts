import {
  automaticStem,
  type BarModel,
  type BeatModel,
  compact,
  type GraceModel,
  type GraceStepModel,
  harmonicPosition,
  isSameValue,
  mapList,
  mapRecords,
  type NoteModel,
  overtoneOf,
  resolveSpelling,
  resolveTrackKeys,
  type SongModel,
  type StemDirection,
  type StepRange,
  staffSteps,
  type TrackModel,
  usualClef,
  writtenPitch,
} from "@quavrelle/model";
import { harmonicNode } from "../tables/properties.ts";

/**
 * The song without what it says and would be drawn and played as anyway. Files spell every note and give every stem a
 * direction: kept only where they say something, they can hardly turn false when the song is edited. The very same
 * records where there is nothing to leave out.
 */
export const withoutUsual = (song: SongModel): SongModel =>
  mapList(song, "tracks", (track) => {
    const keys = resolveTrackKeys(song.masterBars, track);
    return mapList(track, "bars", (bar, index) => plainBar(bar, track, keys[index]!.accidentals));
  });

/** What decides how the notes of a voice are drawn. */
interface Surroundings {
  readonly track: TrackModel;
  readonly bar: BarModel;
  /** Sharps of the key, or flats when negative. */
  readonly key: number;
  readonly voiceIndex: number;
}

function plainBar(bar: BarModel, track: TrackModel, key: number): BarModel {
  const plain = mapList(bar, "voices", (voice, voiceIndex) =>
    mapList(voice, "beats", (beat) => plainBeat(beat, { track, bar, key, voiceIndex })),
  );
  return bar.clef === usualClef(track) ? compact<BarModel>({ ...plain, clef: undefined }) : plain;
}

function plainBeat(beat: BeatModel, surroundings: Surroundings): BeatModel {
  const notes = mapRecords(beat.notes, (note) => plainNote(note, surroundings));
  const grace = beat.grace && plainGrace(beat.grace, surroundings);
  const plain =
    notes === beat.notes && grace === beat.grace ? beat : compact<BeatModel>({ ...beat, notes, grace });
  if (!beat.computedBeamDirection) return plain;
  return withoutStem(plain, beat.isRest ? beat.computedBeamDirection : stemOf(beat, surroundings));
}

/** Grace notes by themselves point up; beside another voice they follow their beat. */
function plainGrace(grace: GraceModel, { bar, voiceIndex }: Surroundings): GraceModel {
  const usual = automaticStem(voiceIndex, bar.voices.length, undefined, 0);
  const run = grace.run && mapRecords(grace.run, (step) => withoutStem<GraceStepModel>(step, usual));
  return withoutStem(run === grace.run ? grace : compact<GraceModel>({ ...grace, run }), usual);
}

/** Without the stem direction of the file, when that is the usual one. */
function withoutStem<Step extends GraceStepModel | GraceModel | BeatModel>(
  step: Step,
  usual: StemDirection,
): Step {
  const { computedBeamDirection: stem, ...plain } = step;
  return stem === usual ? (plain as Step) : step;
}

function plainNote(note: NoteModel, { key, track }: Surroundings): NoteModel {
  const { accidental, harmonic } = note;
  const isUsualSpelling = accidental !== undefined && isSameSpelling(note, track, key);
  const { artificialKey, ...usual } = harmonic ?? {};
  const isUsualPlace =
    artificialKey !== undefined &&
    harmonicNode(note) === undefined &&
    harmonicPosition({ ...note, harmonic: usual } as NoteModel) === artificialKey;
  if (!isUsualSpelling && !isUsualPlace) return note;
  return compact<object>({
    ...note,
    accidental: isUsualSpelling ? undefined : accidental,
    harmonic: isUsualPlace ? usual : harmonic,
  }) as NoteModel;
}

/** Whether the key spells the note as its accidental does. */
function isSameSpelling(note: NoteModel, track: TrackModel, key: number): boolean {
  const written = writtenPitch(note, track);
  return (
    written === null ||
    isSameValue(resolveSpelling(key, written, note.accidental), resolveSpelling(key, written))
  );
}

/** Which way the stem of a beat points by itself. */
function stemOf(beat: BeatModel, { bar, key, track, voiceIndex }: Surroundings): StemDirection {
  const clef = bar.clef ?? usualClef(track);
  const steps = beat.notes.flatMap((note) => {
    if (note.articulation !== undefined) {
      return track.percussionArticulations?.[note.articulation]?.staffLine ?? 0;
    }
    const written = writtenPitch(note, track, beat.ottava, bar.clefOttava);
    if (written === null) return [];
    const own = staffSteps(clef, resolveSpelling(key, written, note.accidental));
    const overtone = overtoneOf(note);
    return overtone > 0 ? [own, staffSteps(clef, resolveSpelling(key, written + overtone))] : own;
  });
  const range: StepRange | undefined =
    steps.length > 0 ? { min: Math.min(...steps), max: Math.max(...steps) } : undefined;
  const middle = Math.max(0, (track.standardNotationLineCount ?? 5) - 1);
  return automaticStem(voiceIndex, bar.voices.length, range, middle);
}
