import { childText, parseIntSafe } from "../gpif/index.ts";
import { childElements, type XmlElement } from "../xml/index.ts";
import type { VoiceLine } from "./voice-lines.ts";

/** A line of a track's lyrics, to be spread over its beats. */
export interface LyricsLine {
  readonly startBar: number;
  readonly text: string;
}

/** From the "Lyrics" of a track. */
export const parseTrackLyrics = (lyrics: XmlElement): readonly LyricsLine[] =>
  childElements(lyrics, "Line").map((line) => ({
    startBar: parseIntSafe(childText(line, "Offset"), 0),
    text: childText(line, "Text") ?? "",
  }));

/** Comments in brackets, then a syllable, then its hyphens or a blank, and what else parts it from the next. */
const SYLLABLE = /(?:\[[^\]]*(?:\]|$))*([^-\n\r ]*)(?:(-+)[\n\r\t ]*|([\n\r ])[\n\r\t]*|$)/y;

/**
 * The syllables of a line, one for each beat. Two blanks make an empty one, "+" stands for a blank within a
 * syllable and "_" at its end for nothing.
 */
export function chunkLyrics(text: string): readonly string[] {
  const syllables: string[] = [];
  SYLLABLE.lastIndex = 0;
  while (SYLLABLE.lastIndex < text.length) {
    const [, syllable = "", hyphens = "", blank = ""] = SYLLABLE.exec(text) ?? [];
    if (syllable + hyphens + blank === "") break;
    syllables.push((syllable + hyphens).replaceAll("+", " ").replace(/_+$/, ""));
  }
  return syllables;
}

/** Gives a syllable of each line to every beat of the voice that sounds, from the line's first bar on. */
export function applyTrackLyrics(line: VoiceLine, lyrics: readonly LyricsLine[]): void {
  lyrics.forEach(({ startBar, text }, row) => {
    if (startBar < 0) return;
    const singable = line
      .slice(startBar)
      .flat()
      .filter(({ effects, notes }) => notes.length > 0 || effects.deadSlapped);
    chunkLyrics(text).forEach((syllable, index) => {
      const beat = singable[index];
      if (!beat) return;
      const rows = beat.lyrics ?? lyrics.map(() => "");
      beat.lyrics = rows.with(row, syllable);
    });
  });
}
