/*
 * Translates a note of the song into what the neck draws, adding its motion if its beat is
 * current. For the motion it looks along the string both ways: forward for a slide's target, back
 * for a hammer-on or pull-off.
 */
import { compact, type SongModel } from "@quavrelle/model";
import type { SoundingNote } from "../../contracts/index.ts";
import { type FrettedPlace, nextOnString, previousOnString } from "./string-chain.ts";

/** A fretted note as the neck shows it. How it moves is told only while its beat is the current one. */
export function soundingNote(song: SongModel, place: FrettedPlace, isCurrent: boolean): SoundingNote {
  const { string, fret, fingering, harmonic, isDead, isGhost, isPalmMute, isTapping } = place.note;
  return compact<SoundingNote>({
    string,
    fret,
    finger: fingering?.left === "noneOrDead" ? undefined : fingering?.left,
    harmonic: harmonic && true,
    dead: isDead,
    ghost: isGhost,
    palmMute: isPalmMute,
    tapping: isTapping,
    ...(isCurrent && motionOf(song, place)),
  });
}

function motionOf(song: SongModel, place: FrettedPlace) {
  const { fret, slide, bend, vibrato } = place.note;
  // Only these two kinds of slide lead to the next note; others get no target fret.
  const slidesOn = slide?.out === "shift" || slide?.out === "legato";
  // The mark for a hammer-on or pull-off sits on the note before. If that is at fret 5 and this
  // one at 7, the result is a hammer from 5; from 7 to 5 it is a pull.
  const previous = previousOnString(song, place);
  return {
    slideToFret: slidesOn ? nextOnString(song, place)?.note.fret : undefined,
    hammer: previous?.hammerPullToNext && {
      fromFret: previous.fret,
      kind: fret > previous.fret ? ("hammer" as const) : ("pull" as const),
    },
    bend: bend?.points.length
      ? bend.points.map(({ offset, quarterTones }) => ({ offset, value: quarterTones }))
      : undefined,
    vibrato,
  };
}
