import { type BarModel, type BeatModel, type Crescendo, type SongModel, withField } from "@quavrelle/model";
import {
  beatsBefore,
  beatsBehind,
  type Edited,
  keepBeats,
  type PlaceInTrack,
  type TrackChange,
} from "./track-change.ts";

/**
 * Lets a hairpin go on across the rests that an edit put into it, so that it stays one. The very same song when it put
 * none there.
 */
export const keepHairpins = (before: SongModel, edited: Edited): SongModel =>
  keepBeats(before, edited, 0, (beat, place, bars, change) =>
    isNewRest(beat, change) ? withField(beat, "crescendo", hairpinAround(bars, place, change)) : beat,
  );

const isNewRest = (beat: BeatModel, { arrived }: TrackChange): boolean =>
  beat.isRest === true && !beat.crescendo && arrived.has(beat);

/** The hairpin in which the beats on both sides of the rest were before. */
function hairpinAround(
  bars: readonly BarModel[],
  place: PlaceInTrack,
  change: TrackChange,
): Crescendo | undefined {
  const isOther = ({ beat }: { readonly beat: BeatModel }) => !isNewRest(beat, change);
  const first = [...beatsBefore(bars, place)].find(isOther);
  const last = [...beatsBehind(bars, place)].find(isOther)?.beat;
  const oldFirst = first && change.oldPlaceOf(first.beat, first.place);
  const { crescendo } = first?.beat ?? {};
  if (!oldFirst || !crescendo || crescendo !== last?.crescendo) return undefined;
  for (const { beat } of beatsBehind(change.old, oldFirst)) {
    if (beat.crescendo !== crescendo) return undefined;
    if (beat === last) return crescendo;
  }
  return undefined;
}
