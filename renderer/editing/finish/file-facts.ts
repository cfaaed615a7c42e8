import {
  type BarModel,
  type BeatModel,
  createRestBeat,
  invalidateBeamDirection,
  isSameList,
  mapBeats,
  mapList,
  type NoteModel,
  pitchClass,
  resolveTrackKeys,
  type SongModel,
  type TrackModel,
  withField,
  writtenPitch,
} from "@quavrelle/model";
import type { Edited } from "../track-change.ts";

/*
 * Spellings and stem directions that a file chose. They speak of the key, the clef and the other voices as well as of
 * the notes themselves.
 */

/** Drops those from the edited song that speak of something which is otherwise now. The very same song when all hold. */
export function dropFileFacts(before: SongModel, { model, change = {} }: Edited): SongModel {
  // Bars that come and go leave the others their keys.
  if (change.bars) return model;
  return mapList(model, "tracks", (track, trackIndex) => {
    const old = before.tracks[change.tracks ? change.tracks[trackIndex]! : trackIndex];
    if (!old || (old === track && before.masterBars === model.masterBars)) return track;
    const isMoved = isWrittenElsewhere(old, track);
    const [oldKeys, keys] = [keysOf(before, old), keysOf(model, track)];
    return mapList(track, "bars", (bar, barIndex) => {
      const oldBar = old.bars[barIndex];
      const hasNewKey = oldKeys[barIndex] !== keys[barIndex];
      if (!oldBar || !(isMoved || hasNewKey || hasOtherStems(oldBar, bar))) return bar;
      const isSpeltAnew = (note: NoteModel) =>
        hasNewKey || pitchClass(writtenPitch(note, old) ?? 0) !== pitchClass(writtenPitch(note, track) ?? 0);
      return mapBeats(bar, (beat) =>
        withoutStems(
          mapList(beat, "notes", (note) =>
            note.accidental && isSpeltAnew(note) ? withField(note, "accidental", null) : note,
          ),
        ),
      );
    });
  });
}

/** Whether the same notes stand at other places on the staff. */
export const isWrittenElsewhere = (old: TrackModel, track: TrackModel): boolean =>
  !isSameList(old.tuning, track.tuning) ||
  old.capo !== track.capo ||
  old.transposition !== track.transposition ||
  old.displayTransposition !== track.displayTransposition;

const hasOtherStems = (old: BarModel, bar: BarModel): boolean =>
  old.clef !== bar.clef || old.clefOttava !== bar.clefOttava || old.voices.length !== bar.voices.length;

/** How many sharps or flats each bar of the track is written with. */
const keysOf = ({ masterBars }: SongModel, track: TrackModel): readonly number[] =>
  resolveTrackKeys(masterBars, track).map(({ accidentals }) => accidentals);

/** No direction holds for notes that weren't there. */
const withoutStems = (beat: BeatModel): BeatModel => invalidateBeamDirection(createRestBeat("whole"), beat);
