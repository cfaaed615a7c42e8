import {
  type BarModel,
  type BeatModel,
  LINK_REACH_BARS,
  leadsToNext,
  mapList,
  type NoteModel,
  type PlaceInTrack,
  type SongModel,
  withField,
} from "@quavrelle/model";
import { leadingLike } from "../fit-beats.ts";
import { withVoiceBeats } from "../steps.ts";
import { withSlideOut } from "../techniques.ts";
import {
  beatAt,
  beatsBefore,
  beatsBehind,
  type Edited,
  firstBeat,
  keepBeats,
  type TrackChange,
} from "../track-change.ts";

/*
 * Hammer-ons and slides lead to the next note on their string.
 */

/**
 * Ends those whose other note an edit took away, or before which it put a rest: they would lead to a later one. One that
 * leads nowhere yet waits while the next beat is written, but not longer. Where the same note behind it was tied to it, that
 * one leads on. The very same song when all lead where they did, or to a note that came between.
 */
export const keepLinks = (before: SongModel, edited: Edited): SongModel =>
  keepBeats(before, edited, LINK_REACH_BARS, (beat, place, bars, change) =>
    mapList(beat, "notes", (note) => {
      if (isLinked(note)) {
        const next = firstBeat(beatsBehind(bars, place), anyBeat);
        const isHeld = next && beforeTie(note.string, next.place, bars, change);
        return isHeld || isOver(note, beat, place, bars, change) ? withoutLink(note) : note;
      }
      const struck = beforeTie(note.string, place, bars, change);
      if (!struck || struck.fret !== note.fret) return note;
      const last = firstBeat(beatsBefore(bars, place), anyBeat);
      const linked = last?.beat.notes.find((other) => other.string === note.string && isLinked(other));
      return linked ? leadingLike(linked, note) : note;
    }),
  );

const anyBeat = () => true;

/** The note on the string as it was struck before the edit tied it; undefined when it did not. */
function beforeTie(
  string: number | undefined,
  place: PlaceInTrack,
  bars: readonly BarModel[],
  { arrived, before, changedFrom }: TrackChange,
): NoteModel | undefined {
  const noteIn = (beat: BeatModel | undefined) => beat?.notes.find((note) => note.string === string);
  const beat = beatAt(bars, place);
  if (!beat || !arrived.has(beat) || !noteIn(beat)?.tiedToPrevious) return undefined;
  const oldPlace = changedFrom(place);
  const old = oldPlace && noteIn(beatAt(before.track.bars, oldPlace));
  return old?.tiedToPrevious ? undefined : old;
}

/** Ends the links of a pasted beat that would lead across silence to a later note. Without one they wait for what follows. */
export function withoutStrayLinks(bars: readonly BarModel[], place: PlaceInTrack): readonly BarModel[] {
  const { barIndex, voiceIndex, beatIndex } = place;
  const beat = beatAt(bars, place);
  if (!beat) return bars;
  const isStray = ({ string }: NoteModel) =>
    !nextOnString(bars, place, string) &&
    [...beatsBehind(bars, place)].some((behind) => isOnString(behind.beat, string));
  const kept = mapList(beat, "notes", (note) => (isLinked(note) && isStray(note) ? withoutLink(note) : note));
  if (kept === beat) return bars;
  const bar = bars[barIndex]!;
  const beats = bar.voices[voiceIndex]!.beats.with(beatIndex, kept);
  return bars.with(barIndex, withVoiceBeats(bar, voiceIndex, beats));
}

const isLinked = ({ hammerPullToNext, slide }: NoteModel): boolean =>
  hammerPullToNext === true || leadsToNext(slide?.out);

function withoutLink(note: NoteModel): NoteModel {
  const unslid = leadsToNext(note.slide?.out) ? withSlideOut(note, null) : note;
  return withField(unslid, "hammerPullToNext", null);
}

/** Whether the link led to a note to which it leads no more, or waits for one behind which the music already goes on. */
function isOver(
  { string }: NoteModel,
  beat: BeatModel,
  place: PlaceInTrack,
  bars: readonly BarModel[],
  change: TrackChange,
): boolean {
  const { before, arrived, oldPlaceOf, changedFrom } = change;
  const oldPlace = oldPlaceOf(beat, place) ?? changedFrom(place);
  if (!oldPlace) return false;
  const oldTarget = nextOnString(before.track.bars, oldPlace, string);
  const target = nextOnString(bars, place, string);
  // Imported songs may hold links that lead nowhere: they stay until somebody writes right behind them.
  if (!oldTarget) return !target && isSecondWritten(place, bars, change);
  return target !== oldTarget && !(target && arrived.has(target));
}

/** Whether the edit brought notes into the second beat with notes behind the place. */
function isSecondWritten(
  place: PlaceInTrack,
  bars: readonly BarModel[],
  { before, arrived, changedFrom }: TrackChange,
): boolean {
  const [, second] = [...beatsBehind(bars, place)].filter(({ beat }) => beat.notes.length > 0);
  if (!second || !arrived.has(second.beat)) return false;
  const oldPlace = changedFrom(second.place);
  return !(oldPlace && beatAt(before.track.bars, oldPlace)?.notes.length);
}

/** The next note on the string, and its beat; null when the voice is silent before. */
function nextOnString(
  bars: readonly BarModel[],
  { barIndex, voiceIndex, beatIndex }: PlaceInTrack,
  string: number | undefined,
): BeatModel | null {
  for (let index = barIndex; index <= barIndex + LINK_REACH_BARS; index += 1) {
    const beats = bars[index]?.voices[voiceIndex]?.beats ?? [];
    if (beats.length === 0) return null;
    for (const beat of index === barIndex ? beats.slice(beatIndex + 1) : beats) {
      if (beat.isRest) return null;
      if (isOnString(beat, string)) return beat;
    }
  }
  return null;
}

const isOnString = ({ notes }: BeatModel, string: number | undefined): boolean =>
  notes.some((other) => other.string === string || other.isTapping);
