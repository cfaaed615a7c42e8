import type { BeatAddress, VoiceAddress } from "../addresses.ts";
import { type BarModel, MAX_VOICES, type VoiceModel } from "../records/bar.ts";
import type { BeatModel, GraceModel, GraceStepModel } from "../records/beat.ts";
import type { MasterBarModel } from "../records/master-bar.ts";
import {
  type GraceNoteModel,
  isStringNote,
  MAX_FRET,
  type NoteModel,
  type StringNoteModel,
} from "../records/note.ts";
import type { SongModel } from "../records/song.ts";
import type { TrackModel } from "../records/track.ts";
import { clamp, compact, isIntegerInRange, removeAt, replaceAt, withField } from "../values.ts";

/*
 * Every edit reaches its record through these functions. They promise the identity that history, reflow,
 * checks and engraving rely on: when the target does not exist, or the update gives back the record it
 * got, the very same song comes back; otherwise only the records on the way down to it are new.
 */

export const updateMasterBar = (
  song: SongModel,
  barIndex: number,
  update: (masterBar: MasterBarModel) => MasterBarModel,
): SongModel => updateEntry(song, "masterBars", barIndex, update);

export const updateTrack = (
  song: SongModel,
  trackIndex: number,
  update: (track: TrackModel) => TrackModel,
): SongModel => updateEntry(song, "tracks", trackIndex, update);

export const updateBar = (
  song: SongModel,
  { trackIndex, barIndex }: BarAddress,
  update: (bar: BarModel) => BarModel,
): SongModel => updateTrack(song, trackIndex, (track) => updateEntry(track, "bars", barIndex, update));

/** A voice that its bar lacks is one without beats, and is there from its first beat on. */
export const updateVoice = (
  song: SongModel,
  address: VoiceAddress,
  update: (voice: VoiceModel) => VoiceModel,
): SongModel =>
  updateBar(song, address, (bar) => {
    const { voiceIndex } = address;
    const missing = isIntegerInRange(voiceIndex, bar.voices.length, MAX_VOICES - 1);
    if (!missing) return updateEntry(bar, "voices", voiceIndex, update);
    const begun = update({ beats: [] });
    if (begun.beats.length === 0) return bar;
    const between = Array.from({ length: voiceIndex - bar.voices.length }, () => ({ beats: [] }));
    return { ...bar, voices: [...bar.voices, ...between, begun] };
  });

/** Also makes true again what notes with other pitches say: `withTrueNotes`. */
export const updateBeat = (
  song: SongModel,
  address: BeatAddress,
  update: (beat: BeatModel) => BeatModel,
): SongModel =>
  updateVoice(song, address, (voice) =>
    updateEntry(voice, "beats", address.beatIndex, (beat) => {
      const after = update(beat);
      return after === beat ? beat : withTrueNotes(beat, after);
    }),
  );

/**
 * Changes the beat's note on a string, or removes it when the update gives undefined; making the emptied beat a rest is
 * the caller's.
 */
export const updateNote = (
  song: SongModel,
  address: BeatAddress,
  string: number,
  update: (note: StringNoteModel) => NoteModel | undefined,
): SongModel =>
  updateBeat(song, address, (beat) => {
    const index = beat.notes.findIndex((note) => note.string === string);
    const before = beat.notes[index];
    const after = before && isStringNote(before) ? update(before) : before;
    if (after === before) return beat;
    const notes = after ? replaceAt(beat.notes, index, after) : removeAt(beat.notes, index);
    return { ...beat, notes };
  });

function updateEntry<Name extends string, Owner extends Readonly<Record<Name, readonly unknown[]>>>(
  owner: Owner,
  name: Name,
  index: number,
  update: (entry: Owner[Name][number]) => Owner[Name][number],
): Owner {
  const before = owner[name][index];
  if (before === undefined) return owner;
  const after = update(before);
  return after === before ? owner : { ...owner, [name]: replaceAt(owner[name], index, after) };
}

type BarAddress = Pick<BeatAddress, "trackIndex" | "barIndex">;

/**
 * The record with the entries of one of its lists changed; the very same record when all of them come back
 * unchanged: `mapList(song, "tracks", change)`.
 */
export function mapList<Name extends string, Owner extends Readonly<Record<Name, readonly unknown[]>>>(
  owner: Owner,
  name: Name,
  change: (item: Owner[Name][number], index: number) => Owner[Name][number],
): Owner {
  const list = mapRecords(owner[name], change);
  return list === owner[name] ? owner : { ...owner, [name]: list };
}

/** As `map`, but the very same list when every entry comes back unchanged. */
export function mapRecords<Item>(
  list: readonly Item[],
  change: (item: Item, index: number) => Item,
): readonly Item[] {
  let changed: Item[] | undefined;
  list.forEach((item, index) => {
    const after = change(item, index);
    if (after === item) return;
    changed ??= [...list];
    changed[index] = after;
  });
  return changed ?? list;
}

/** The bar with the beats of all its voices changed; the very same bar when none is. */
export const mapBeats = (bar: BarModel, change: (beat: BeatModel) => BeatModel): BarModel =>
  mapList(bar, "voices", (voice) => mapList(voice, "beats", change));

/*
 * What beats and notes say of their pitches.
 */

/**
 * The edited beat with notes that say nothing of the fret or pitch that they had before: no spelling, no place where a
 * natural harmonic was touched, no stem direction of an imported file. A trill moves along.
 */
export const withTrueNotes = (before: BeatModel, after: BeatModel): BeatModel =>
  invalidateBeamDirection(
    before,
    before.notes === after.notes
      ? after
      : mapList(after, "notes", (note, index) => {
          const old = before.notes[index];
          const isRepitched = old && old.string === note.string && !before.notes.includes(note);
          return isRepitched && pitchShapeOf([old]) !== pitchShapeOf([note])
            ? withTruePitch(old, note)
            : note;
        }),
  );

/** A note that got another fret or pitch, without what it says of the old one. */
export function withTruePitch(old: NoteModel, note: NoteModel): NoteModel {
  const { accidental, harmonic, trill } = note;
  const spelt = accidental === old.accidental ? withField(note, "accidental", null) : note;
  const isTouched = harmonic?.type === "natural" && harmonic === old.harmonic;
  const touched = isTouched ? withField(spelt, "harmonic", { type: harmonic.type }) : spelt;
  if (!trill || trill !== old.trill) return touched;
  return withField(touched, "trill", { ...trill, fret: trillFret(note.fret!, trill.fret - old.fret!) });
}

/** As far from the note as the trill was, on the other side where the neck ends. */
const trillFret = (fret: number, distance: number): number =>
  isIntegerInRange(fret + distance, 0, MAX_FRET) ? fret + distance : clamp(fret - distance, 0, MAX_FRET);

/**
 * The edited beat without the stem directions of an imported file that no longer hold, because the
 * pitches they were computed for have changed. The very same beat when all of them still hold.
 */
export function invalidateBeamDirection(before: BeatModel, after: BeatModel): BeatModel {
  const isStemOutdated =
    isOutdated(before.notes, after) ||
    (before.ottava !== after.ottava && after.computedBeamDirection !== undefined);
  const grace = after.grace && invalidateGrace(before.grace, after.grace);
  if (!isStemOutdated && grace === after.grace) return after;
  return compact<BeatModel>({
    ...after,
    grace,
    computedBeamDirection: isStemOutdated ? undefined : after.computedBeamDirection,
  });
}

function invalidateGrace(before: GraceModel | undefined, after: GraceModel): GraceModel {
  const run =
    after.run &&
    mapRecords(after.run, (step, index) =>
      isOutdated(before?.run?.[index]?.notes ?? NO_NOTES, step)
        ? compact<GraceStepModel>({ ...step, computedBeamDirection: undefined })
        : step,
    );
  const isFirstOutdated = isOutdated(before?.notes ?? NO_NOTES, after);
  if (run === after.run && !isFirstOutdated) return after;
  return compact<GraceModel>({
    ...after,
    run,
    computedBeamDirection: isFirstOutdated ? undefined : after.computedBeamDirection,
  });
}

const isOutdated = (before: readonly (NoteModel | GraceNoteModel)[], after: Step | BeatModel): boolean =>
  after.computedBeamDirection !== undefined && pitchShapeOf(before) !== pitchShapeOf(after.notes);

/** A text that two lists of notes share exactly when they hold the same pitches in the same order. */
function pitchShapeOf(notes: readonly (NoteModel | GraceNoteModel)[]): string {
  return notes
    .map((note) => {
      if (note.string !== undefined) return `s${note.string}:${note.fret}`;
      if (note.octave !== undefined) return `p${note.octave}:${note.tone}`;
      return `a${note.articulation}`;
    })
    .join(",");
}

type Step = Pick<GraceStepModel, "notes" | "computedBeamDirection">;

const NO_NOTES: readonly GraceNoteModel[] = [];
