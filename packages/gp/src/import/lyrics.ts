import { childText, parseIntSafe } from "../gpif/values.ts";
import { childElements } from "../xml/edit.ts";
import type { XmlElement } from "../xml/parse.ts";
import type { VoiceLine } from "./beat-records.ts";

/** A line of a track's lyrics, to be spread over its beats. */
export interface LyricsLine {
  readonly startBar: number;
  readonly text: string;
}

/** Guitar Pro has five. Every beat gets a syllable for each. */
const MAX_LINES = 100;

/** From the "Lyrics" of a track. */
export const parseTrackLyrics = (lyrics: XmlElement): readonly LyricsLine[] =>
  childElements(lyrics, "Line")
    .slice(0, MAX_LINES)
    .map((line) => ({
      startBar: parseIntSafe(childText(line, "Offset"), 0),
      text: childText(line, "Text") ?? "",
    }));

/** A comment in brackets, or a syllable, then its hyphens or a blank, and what else parts it from the next. */
const PARTS = /\[[^\]]*\]?|(?!$)([^-\n\r ]*)(?:(-+)[\n\r\t ]*|[\n\r ][\n\r\t]*|$)/gy;

/**
 * The syllables of a line, one for each beat. Two blanks make an empty one, "+" stands for a blank within a
 * syllable and "_" at its end for nothing.
 */
export function chunkLyrics(text: string): readonly string[] {
  const syllables: string[] = [];
  for (const [, syllable, hyphens = ""] of text.matchAll(PARTS)) {
    if (syllable === undefined) continue;
    syllables.push((syllable + hyphens).replaceAll("+", " ").replace(/(?<!_)_+$/, ""));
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
      .filter(({ effects, notes }) => notes.length > 0 || effects.techniques.deadSlapped);
    chunkLyrics(text).forEach((syllable, index) => {
      const beat = singable[index];
      if (!beat) return;
      const rows = beat.lyrics ?? lyrics.map(() => "");
      beat.lyrics = rows.with(row, syllable);
    });
  });
}
