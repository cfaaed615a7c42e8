import {
  type BarModel,
  type BeatModel,
  isSameValue,
  LINK_REACH_BARS,
  leadsToNext,
  mapList,
  type NoteModel,
  type SongModel,
  withField,
} from "@quavrelle/model";
import { withSlideOut } from "../techniques.ts";
import { type Edited, keepBeats, type PlaceInTrack, type TrackChange } from "./track-change.ts";

/*
 * Hammer-ons and slides lead to the next note on their string.
 */

/**
 * Ends those whose other note an edit took away, or before which it put a rest: they would lead to a later one. When the
 * same note follows again, they are back. The very same song when all lead where they did, or to a note that came between.
 */
export const keepLinks = (before: SongModel, edited: Edited): SongModel =>
  keepBeats(before, edited, LINK_REACH_BARS, (beat, place, bars, change) =>
    mapList(beat, "notes", (note) => {
      const ended = endedLinks.get(note);
      if (ended) {
        const next = nextOnString(bars, place, note.string)?.note;
        const isBack = next === ended.target || (ended.isGone && isSameValue(next, ended.target));
        return isBack ? ended.linked : note;
      }
      const target = isLinked(note) && lostTarget(note, beat, place, bars, change);
      return target ? withoutLink(note, target.note, change.gone.has(target.beat)) : note;
    }),
  );

/** What the notes were whose link ended, and where it led. */
const endedLinks = new WeakMap<NoteModel, EndedLink>();

interface EndedLink {
  readonly linked: NoteModel;
  readonly target: NoteModel;
  /** Then an equal one will do. */
  readonly isGone: boolean;
}

const isLinked = ({ hammerPullToNext, slide }: NoteModel): boolean =>
  hammerPullToNext === true || leadsToNext(slide?.out);

function withoutLink(linked: NoteModel, target: NoteModel, isGone: boolean): NoteModel {
  const unslid = leadsToNext(linked.slide?.out) ? withSlideOut(linked, null) : linked;
  const ended = withField(unslid, "hammerPullToNext", null);
  endedLinks.set(ended, { linked, target, isGone });
  return ended;
}

/** The note to which the link led, when it leads there no more. */
function lostTarget(
  { string }: NoteModel,
  beat: BeatModel,
  place: PlaceInTrack,
  bars: readonly BarModel[],
  { old, arrived, oldPlaceOf, changedFrom }: TrackChange,
): LinkEnd | undefined {
  const oldPlace = oldPlaceOf(beat, place) ?? changedFrom(place);
  const oldTarget = oldPlace && nextOnString(old, oldPlace, string);
  // Imported songs may hold links that lead nowhere.
  if (!oldTarget) return undefined;
  const now = nextOnString(bars, place, string)?.beat;
  return now === oldTarget.beat || (now && arrived.has(now)) ? undefined : oldTarget;
}

/** The next note on the string, and its beat; null when the voice is silent before. */
function nextOnString(
  bars: readonly BarModel[],
  { barIndex, voiceIndex, beatIndex }: PlaceInTrack,
  string: number | undefined,
): LinkEnd | null {
  for (let index = barIndex; index <= barIndex + LINK_REACH_BARS; index += 1) {
    const beats = bars[index]?.voices[voiceIndex]?.beats ?? [];
    if (beats.length === 0) return null;
    for (const beat of index === barIndex ? beats.slice(beatIndex + 1) : beats) {
      if (beat.isRest) return null;
      const note = beat.notes.find((other) => other.string === string || other.isTapping);
      if (note) return { beat, note };
    }
  }
  return null;
}

interface LinkEnd {
  readonly beat: BeatModel;
  readonly note: NoteModel;
}
