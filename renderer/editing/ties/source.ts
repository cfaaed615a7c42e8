import {
  type BarModel,
  type BeatModel,
  type GraceNoteModel,
  graceStepsOf,
  isPitchedNote,
  isStringNote,
  type NoteModel,
  noteIdentityKey,
} from "@quavrelle/model";

/** A note in one voice of a track. */
export interface TieEnd {
  readonly beat: BeatModel;
  readonly note: NoteModel | GraceNoteModel;
}

export interface PlaceInTrack {
  readonly barIndex: number;
  readonly voiceIndex: number;
  readonly beatIndex: number;
}

/** How many bars back a tie finds its other end; playback looks no further either. */
export const TIE_REACH_BARS = 3;

export const beatAt = (
  bars: readonly BarModel[],
  { barIndex, voiceIndex, beatIndex }: PlaceInTrack,
): BeatModel | undefined => bars[barIndex]?.voices[voiceIndex]?.beats[beatIndex];

/** The beats of the voice before the place, the nearest first, as far as a tie can reach. */
function* beatsBefore(bars: readonly BarModel[], { barIndex, voiceIndex, beatIndex }: PlaceInTrack) {
  for (let bar = barIndex; bar >= Math.max(0, barIndex - TIE_REACH_BARS); bar -= 1) {
    const beats = bars[bar]?.voices[voiceIndex]?.beats ?? [];
    const last = bar === barIndex ? beatIndex - 1 : beats.length - 1;
    for (let beat = last; beat >= 0; beat -= 1) yield beats[beat]!;
  }
}

/**
 * What a tie of the note would continue: the last note on its string, of its pitch or drum. That may be a grace note
 * of its own beat, which is mostly bent then; one that sounds something else is only passed.
 */
export function tieSource(
  bars: readonly BarModel[],
  place: PlaceInTrack,
  note: NoteModel,
): TieEnd | undefined {
  const identity = noteIdentityKey(note);
  const own = beatAt(bars, place);
  const grace = graceStepsOf(own?.grace)
    .flat()
    .findLast((other) => noteIdentityKey(other) === identity);
  if (own && grace && withSoundOf(note, grace) === note) return { beat: own, note: grace };
  for (const beat of beatsBefore(bars, place)) {
    const source = beat.notes.find((other) => noteIdentityKey(other) === identity);
    if (source) return { beat, note: source };
  }
  return undefined;
}

/** The last beat with notes before the place. */
export function soundingBeatBefore(bars: readonly BarModel[], place: PlaceInTrack): BeatModel | undefined {
  for (const beat of beatsBefore(bars, place)) if (beat.notes.length > 0) return beat;
  return undefined;
}

/** The note with the fret or pitch of the other, and its own techniques; the very same when they agree. */
export function withSoundOf(note: NoteModel, { fret, octave, tone }: NoteModel): NoteModel {
  if (isStringNote(note) && fret !== undefined) return note.fret === fret ? note : { ...note, fret };
  if (!isPitchedNote(note) || octave === undefined || tone === undefined) return note;
  return note.octave === octave && note.tone === tone ? note : { ...note, octave, tone };
}
