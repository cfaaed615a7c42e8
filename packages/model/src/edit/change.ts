import type { BeatAddress, Selection, VoiceAddress } from "../addresses.ts";
import type { BarModel } from "../records/bar.ts";
import type { SongModel } from "../records/song.ts";
import type { WrittenLength } from "../time/durations.ts";

/**
 * An edit of the song. Gives null when it does not apply, never a result that changes nothing, unless its deed takes back
 * the last edit, and shares every record it leaves alone with the song it was given.
 */
export type EditCommand = (state: EditState) => CommandResult | null;

/** What an edit starts from. */
export interface EditState {
  readonly model: SongModel;
  readonly selection: Selection;
  /**
   * How long the next entered note is; a quarter where it isn't told. After an edit that returns none it is that of the note
   * to which the cursor came, or stays.
   */
  readonly inputLength?: WrittenLength;
  /** The deed that would take back the edit which led here. */
  readonly opposite?: Deed;
  /** Told by an edit that chooses note lengths: the song with these, and with nothing that follows from them. */
  readonly lengths?: SongModel;
  /** Where others were chosen right before, one after the other: the state before all of them, with the last `lengths`. */
  readonly tried?: EditState;
}

/** What an edit leads to. */
export interface CommandResult extends EditState {
  /** The message that names the edit in the history. */
  readonly label: `command.${string}`;
  /** Edits of the same key that follow each other closely make one step of the history. */
  readonly coalesceKey?: string;
  /** Told by every edit that moves tracks, bars or beats, or puts others in their place. */
  readonly change?: SongChange;
  /** Told by an edit whose bars are as long as they should be, whatever their metre: reflow leaves them alone. */
  readonly keepsBars?: boolean;
  /** Told by every edit that may take back the one before it. */
  readonly deed?: Deed;
}

/**
 * What an edit does, and where, in plain values: equal ones mean the same. An edit whose deed is the `opposite` of the last
 * one takes that back.
 */
export interface Deed {
  readonly at: Selection;
  readonly does: unknown;
  /**
   * Where it ends, also when it takes one back; the cursor then goes where the result says. Without it, both go to where the
   * last edit was made.
   */
  readonly leaves?: Selection;
}

/**
 * What an edit moved. All that it doesn't name stands where it stood, whether the edit changed it or not. Whoever
 * holds a place in the song takes it along with `placeAfter`, and needs to search nothing.
 */
export interface SongChange {
  /** The tracks in their new order, each by its old index; −1 is a new one. */
  readonly tracks?: readonly number[];
  readonly bars?: Splice;
  /** One after the other, each with its track and bar as before the edit. A voice may occur more than once. */
  readonly beats?: readonly BeatSplice[];
}

/** Entries that an edit took out of a list, and how many it put there. What follows moves by the difference. */
interface Splice {
  readonly at: number;
  readonly removed: number;
  readonly added: number;
}

export type BeatSplice = VoiceAddress & Splice;

/**
 * Where a beat stands after the edit. One that is gone has the index −1, as has its bar or track if that is gone, too;
 * the rest of its place is still known.
 */
export function placeAfter<Place extends BeatAddress>(change: SongChange, place: Place): Place {
  const voice = voiceAfter(change, place);
  if (voice.trackIndex < 0 || voice.barIndex < 0) return { ...voice, beatIndex: -1 };
  const beatIndex = (change.beats ?? []).reduce(
    (index, splice) => (isSameVoice(splice, place) ? indexAfter(splice, index) : index),
    place.beatIndex,
  );
  return { ...voice, beatIndex };
}

const voiceAfter = <Place extends VoiceAddress>(change: SongChange, place: Place): Place => ({
  ...place,
  trackIndex: trackAfter(change, place.trackIndex),
  barIndex: change.bars ? indexAfter(change.bars, place.barIndex) : place.barIndex,
});

/** Where a track stands after the edit; −1 when it is gone. */
export const trackAfter = ({ tracks }: SongChange, trackIndex: number): number =>
  tracks && trackIndex >= 0 ? tracks.indexOf(trackIndex) : trackIndex;

/** `placeAfter` for both ends, after several edits; where only one end is left, the selection is that. */
export function selectionAfter(changes: readonly SongChange[], { anchor, focus }: Selection): Selection {
  const follow = <Place extends BeatAddress>(place: Place) =>
    changes.reduce((at, change) => placeAfter(change, at), place);
  const [start, end] = [follow(anchor), follow(focus)];
  return { anchor: start.beatIndex < 0 ? end : start, focus: end };
}

export const isSameVoice = (a: VoiceAddress, b: VoiceAddress): boolean =>
  a.trackIndex === b.trackIndex && a.barIndex === b.barIndex && a.voiceIndex === b.voiceIndex;

function indexAfter({ at, removed, added }: Splice, index: number): number {
  if (index < at) return index;
  return index < at + removed ? -1 : index + added - removed;
}

/** What taking the edits back moves. `trackCount` is how many tracks the song had before them. */
export function inverseOf(changes: readonly SongChange[], trackCount: number): readonly SongChange[] {
  let count = trackCount;
  return changes
    .map((change): SongChange => {
      const { tracks, bars, beats } = change;
      const formerly = Array.from({ length: count }, (_, index) => index);
      count = tracks?.length ?? count;
      return {
        ...(tracks && { tracks: formerly.map((index) => tracks.indexOf(index)) }),
        ...(bars && { bars: backwards(bars) }),
        ...(beats && { beats: beats.map((splice) => voiceAfter(change, backwards(splice))).reverse() }),
      };
    })
    .reverse();
}

const backwards = <Entry extends Splice>(splice: Entry): Entry => ({
  ...splice,
  removed: splice.added,
  added: splice.removed,
});

/** A bar of one track that is not the record that it was. */
export interface EditedBar {
  readonly barIndex: number;
  readonly bar: BarModel;
  /** As it was; undefined when the edit brought the bar. */
  readonly old: BarModel | undefined;
}

/** The bars of a track that an edit changed or added, in their order. The track's index is that after the edit. */
export function editedBars(
  before: SongModel,
  after: SongModel,
  change: SongChange,
  trackIndex: number,
): readonly EditedBar[] {
  const track = after.tracks[trackIndex];
  const oldTrack = before.tracks[change.tracks ? change.tracks[trackIndex]! : trackIndex];
  if (!track || track === oldTrack) return [];
  const toOld = change.bars && backwards(change.bars);
  const edited: EditedBar[] = [];
  track.bars.forEach((bar, barIndex) => {
    const old = oldTrack?.bars[toOld ? indexAfter(toOld, barIndex) : barIndex];
    if (old !== bar) edited.push({ barIndex, bar, old });
  });
  return edited;
}
