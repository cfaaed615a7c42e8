import { graceStepsOf, isSameValue, type TrackModel } from "@quavrelle/model";
import { parseTrackLyrics } from "../../import/lyrics.ts";
import {
  childElement,
  childElements,
  newElement,
  withChildElements,
  type XmlElement,
} from "../../xml/index.ts";
import { withChild, withText } from "../score/fields.ts";

/** Whether the lyrics stand with the track, as a text for each line that is spread over its beats. */
export const hasLyricsText = (track: XmlElement): boolean => {
  const lyrics = childElement(track, "Lyrics");
  return lyrics !== null && parseTrackLyrics(lyrics).some(({ text }) => text.trim() !== "");
};

interface SungBeat {
  readonly barIndex: number;
  readonly lyrics: readonly string[];
}

/** The beats that take a syllable: those that sound, and grace notes too, which sing nothing. */
const sungBeats = ({ bars }: TrackModel): readonly SungBeat[] =>
  bars.flatMap(({ voices }, barIndex) =>
    (voices[0]?.beats ?? []).flatMap(({ deadSlapped, grace, lyrics = [], notes }) => [
      ...graceStepsOf(grace).map(() => ({ barIndex, lyrics: [] })),
      ...(notes.length > 0 || deadSlapped ? [{ barIndex, lyrics }] : []),
    ]),
  );

/** The track with the texts that give its beats their lyrics, when these aren't what they were. */
export function withLyricsText(
  track: XmlElement,
  model: TrackModel,
  before: TrackModel | undefined,
): XmlElement {
  const list = childElement(track, "Lyrics");
  const beats = sungBeats(model);
  if (!list || (before && isSameValue(beats, sungBeats(before)))) return track;
  const lines = childElements(list);
  const lineCount = Math.max(lines.length, ...beats.map(({ lyrics }) => lyrics.length));
  const written = Array.from({ length: lineCount }, (_, row) => {
    const syllables = beats.map(({ lyrics }) => lyrics[row] ?? "");
    const first = syllables.findIndex((syllable) => syllable !== "");
    const sung =
      first < 0 ? [] : syllables.slice(first, syllables.findLastIndex((syllable) => syllable !== "") + 1);
    const line = withText(lines[row] ?? newElement("Line"), "Text", textOf(sung), "forPeople");
    return withText(line, "Offset", beats[first]?.barIndex ?? 0);
  });
  return withChild(track, "Lyrics", withChildElements(list, written));
}

/** "+" stands for a blank in a syllable, and "_" for none at all. Nothing parts a hyphen from the next syllable. */
const textOf = (syllables: readonly string[]): string =>
  syllables
    .map((syllable) => syllable.replaceAll(/\s/g, "+") || "_")
    .join(" ")
    .replaceAll("- ", "-");
