import type { BeatAddress } from "../places/position.ts";
import type { BarModel, VoiceModel } from "../records/bar.ts";
import type { BeatModel } from "../records/beat.ts";
import type { MasterBarModel } from "../records/master-bar.ts";
import { isStringNote, type NoteModel, type StringNoteModel } from "../records/note.ts";
import type { SongModel } from "../records/song.ts";
import type { TrackModel } from "../records/track.ts";
import { removeAt, replaceAt } from "./lists.ts";
import { invalidateBeamDirection } from "./stems.ts";

/*
 * Every edit reaches its record through these functions. They promise the identity that history, reflow,
 * checks and engraving rely on: when the target does not exist, or the update gives back the record it
 * got, the very same song comes back; otherwise only the records on the way down to it are new.
 */

type BarAddress = Pick<BeatAddress, "trackIndex" | "barIndex">;
export type VoiceAddress = Omit<BeatAddress, "beatIndex">;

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

export const updateVoice = (
  song: SongModel,
  address: VoiceAddress,
  update: (voice: VoiceModel) => VoiceModel,
): SongModel => updateBar(song, address, (bar) => updateEntry(bar, "voices", address.voiceIndex, update));

/** Also drops the imported stem directions that a change of pitches made wrong. */
export const updateBeat = (
  song: SongModel,
  address: BeatAddress,
  update: (beat: BeatModel) => BeatModel,
): SongModel =>
  updateVoice(song, address, (voice) =>
    updateEntry(voice, "beats", address.beatIndex, (beat) => {
      const after = update(beat);
      return after === beat ? beat : invalidateBeamDirection(beat, after);
    }),
  );

function updateNoteOf(
  beat: BeatModel,
  noteIndex: number,
  update: (note: NoteModel) => NoteModel | undefined,
): BeatModel {
  const before = beat.notes[noteIndex];
  if (before === undefined) return beat;
  const after = update(before);
  if (after === before) return beat;
  const notes = after ? replaceAt(beat.notes, noteIndex, after) : removeAt(beat.notes, noteIndex);
  return { ...beat, notes };
}

/** Removes the note when the update gives undefined; making the emptied beat a rest is the caller's. */
export function updateNoteAt(
  song: SongModel,
  address: BeatAddress,
  noteIndex: number,
  update: (note: NoteModel) => NoteModel | undefined,
): SongModel {
  return updateBeat(song, address, (beat) => updateNoteOf(beat, noteIndex, update));
}

/** As `updateNoteAt`, for the beat's first note on a string. */
export function updateNote(
  song: SongModel,
  address: BeatAddress,
  string: number,
  update: (note: StringNoteModel) => NoteModel | undefined,
): SongModel {
  return updateBeat(song, address, (beat) =>
    updateNoteOf(
      beat,
      beat.notes.findIndex((note) => note.string === string),
      (note) => (isStringNote(note) ? update(note) : note),
    ),
  );
}
