import { childText } from "../../gpif/index.ts";
import { GRACE_WORDS } from "../../tables/index.ts";
import type { Row } from "./draft.ts";

/** Where the rows of a beat stand in their voice. */
export interface BeatPlaces {
  readonly graces: readonly number[];
  readonly main: number;
}

/** The beats of a voice as the song counts them: the file's grace beats belong to the beat that they lead to. */
export function beatPlaces(voice: Row | null | undefined): readonly BeatPlaces[] {
  const places: BeatPlaces[] = [];
  let graces: number[] = [];
  voice?.parts.forEach((beat, index) => {
    if (GRACE_WORDS.read(childText(beat!.element, "GraceNotes"))) {
      graces.push(index);
      return;
    }
    places.push({ graces, main: index });
    graces = [];
  });
  return places;
}
