import {
  type BarModel,
  type BeatModel,
  getBeat,
  isPitchedNote,
  mapList,
  type NoteModel,
  noteIdentityKey,
  type SongModel,
  updateBeat,
} from "@quavrelle/model";
import { withField } from "../steps/index.ts";
import {
  beatAt,
  type PlaceInTrack,
  soundingBeatBefore,
  TIE_REACH_BARS,
  tieSource,
  withSoundOf,
} from "./source.ts";

/**
 * Keeps ties true after an edit. A tied note goes with the note that it continues when that got another fret or
 * pitch. It is struck again when that note is gone, and when it got another fret itself. The very same song when
 * all ties hold.
 */
export function keepTies(before: SongModel, after: SongModel): SongModel {
  if (before.tracks === after.tracks) return after;
  return after.tracks.reduce((song, track, trackIndex) => {
    const old = before.tracks[trackIndex];
    return old && !before.tracks.includes(track) ? keepTiesOfTrack(song, trackIndex, old.bars) : song;
  }, after);
}

/** Goes through the edited bars, and through those behind them that ties reach. */
function keepTiesOfTrack(edited: SongModel, trackIndex: number, old: readonly BarModel[]): SongModel {
  let song = edited;
  const change = changeBetween(old, edited.tracks[trackIndex]!.bars);
  let end = change.end + TIE_REACH_BARS;
  for (let barIndex = change.start; barIndex < end; barIndex += 1) {
    for (const [voiceIndex, { beats }] of song.tracks[trackIndex]!.bars[barIndex]?.voices.entries() ?? []) {
      for (const [beatIndex, beat] of beats.entries()) {
        if (!beat.notes.some((note) => note.tiedToPrevious)) continue;
        const place = { barIndex, voiceIndex, beatIndex };
        const { bars } = song.tracks[trackIndex]!;
        const kept = mapList(beat, "notes", (note) =>
          note.tiedToPrevious ? heldOrStruck(note, beat, place, bars, change) : note,
        );
        if (kept === beat) continue;
        const address = { trackIndex, ...place };
        song = updateBeat(song, address, () => kept);
        change.gone.add(beat);
        change.arrived.add(getBeat(song, address)!);
        end = Math.max(end, barIndex + TIE_REACH_BARS + 1);
      }
    }
  }
  return song;
}

/** What an edit did to the bars of a track. */
interface Change {
  readonly old: readonly BarModel[];
  /** The edited bars as they are now; none when they are equal. */
  readonly start: number;
  readonly end: number;
  readonly gone: Set<BeatModel>;
  readonly arrived: Set<BeatModel>;
  /** Where a beat stood before; undefined for those that arrived. */
  oldPlaceOf(beat: BeatModel, place: PlaceInTrack): PlaceInTrack | undefined;
}

function changeBetween(old: readonly BarModel[], bars: readonly BarModel[]): Change {
  const shorter = Math.min(old.length, bars.length);
  let start = 0;
  while (start < shorter && old[start] === bars[start]) start += 1;
  let kept = 0;
  while (kept < shorter - start && old.at(-1 - kept) === bars.at(-1 - kept)) kept += 1;
  const end = bars.length - kept;

  const before = placesOf(old, start, old.length - kept);
  const now = placesOf(bars, start, end);
  return {
    old,
    start,
    end,
    gone: new Set([...before.keys()].filter((beat) => !now.has(beat))),
    arrived: new Set([...now.keys()].filter((beat) => !before.has(beat))),
    oldPlaceOf: (beat, place) =>
      place.barIndex < end
        ? before.get(beat)
        : { ...place, barIndex: place.barIndex + old.length - bars.length },
  };
}

function placesOf(
  bars: readonly BarModel[],
  start: number,
  end: number,
): ReadonlyMap<BeatModel, PlaceInTrack> {
  const places = new Map<BeatModel, PlaceInTrack>();
  for (let barIndex = start; barIndex < end; barIndex += 1) {
    for (const [voiceIndex, { beats }] of bars[barIndex]!.voices.entries()) {
      for (const [beatIndex, beat] of beats.entries()) places.set(beat, { barIndex, voiceIndex, beatIndex });
    }
  }
  return places;
}

/** The tied note as it goes on after the edit, or as a note of its own. */
function heldOrStruck(
  note: NoteModel,
  beat: BeatModel,
  place: PlaceInTrack,
  bars: readonly BarModel[],
  { old, gone, arrived, oldPlaceOf }: Change,
): NoteModel {
  const struck = withField(note, "tiedToPrevious", null);
  const source = tieSource(bars, place, note);
  const oldPlace = oldPlaceOf(beat, place);
  if (!oldPlace) {
    // The note itself was edited. A fret typed on it makes it a note of its own.
    const oldNote = beatAt(old, place)?.notes.find(
      (other) => noteIdentityKey(other) === noteIdentityKey(note),
    );
    const held = source && withSoundOf(note, source.note);
    if (held === note) return note;
    const wasHeld = oldNote?.tiedToPrevious && withSoundOf(note, oldNote) === note;
    // What held on to a grace note doesn't look for another note when that is gone.
    const heldGrace = oldNote && tieSource(old, place, oldNote)?.beat === beatAt(old, place);
    return held && wasHeld && !heldGrace ? held : struck;
  }
  const oldSource = tieSource(old, oldPlace, note);
  // Imported songs may hold ties that lead nowhere.
  if (!oldSource || source?.beat === oldSource.beat) return note;
  const isSourceNew = source !== undefined && arrived.has(source.beat);
  if (!gone.has(oldSource.beat))
    return isSourceNew && withSoundOf(note, source.note) === note ? note : struck;
  const successor = isSourceNew
    ? source.note
    : repitched(oldSource, soundingBeatBefore(bars, place), arrived);
  return successor ? withSoundOf(note, successor) : struck;
}

/** What became of a key that an edit replaced by another one in its beat. */
function repitched(
  { beat, note }: { readonly beat: BeatModel; readonly note: NoteModel },
  now: BeatModel | undefined,
  arrived: ReadonlySet<BeatModel>,
): NoteModel | undefined {
  if (!isPitchedNote(note) || !now || !arrived.has(now) || now.notes.length !== beat.notes.length)
    return undefined;
  return now.notes[beat.notes.indexOf(note)];
}
