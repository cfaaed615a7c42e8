/*
 * Checks lyrics at two levels: chunkLyrics alone, text in and syllables out, then a whole import
 * that hands the syllables to beats. The two huge inputs keep the splitting pattern from slowing
 * down or failing on long runs.
 */
import { expect, test } from "vitest";
import { GUITAR, importScore, stringNote } from "../testing/score.ts";
import { chunkLyrics } from "./lyrics.ts";

test.each([
  ["two blanks make an empty syllable", "Hel-lo  world", ["Hel-", "lo", "", "world"]],
  ["but not after a hyphen", "a-  b", ["a-", "b"]],
  ["a plus is a blank, a line at the end nothing", "a+b c_", ["a b", "c"]],
  ["comments are left out", "[intro] one", ["", "one"]],
  ["lines go on", "one\r\ntwo\n", ["one", "two"]],
  ["a comment that never ends", "one [two", ["one"]],
  ["a hyphen at the end", "a-", ["a-"]],
  ["nothing", "", []],
  ["a syllable without end", `${"_".repeat(1e6)}a`, [`${"_".repeat(1e6)}a`]],
  ["comments without end", "[]".repeat(5e6), []],
])("%s", (_, text, syllables) => expect(chunkLyrics(text)).toEqual(syllables));

const line = (offset: number, text: string): string =>
  `<Line><Text><![CDATA[${text}]]></Text><Offset>${offset}</Offset></Line>`;
const lyricsOf = (beats: readonly string[]) =>
  importScore({
    tracks: [`${GUITAR}<Lyrics>${line(0, "one two three")}${line(-1, "no")}${line(0, "eins")}</Lyrics>`],
    notes: [stringNote(5, 0)],
    beats,
  }).song.tracks[0]!.bars[0]!.voices[0]!.beats.map(({ lyrics }) => lyrics);

test("a track's lyrics are spread over the beats that sound", () => {
  const beats = ["<Notes>0</Notes>", "<Notes></Notes>", "<Notes>0</Notes>"];
  // The silent beat takes no syllable, so "two" goes to the third beat and "three" finds none
  // left. The line at offset -1 is skipped but keeps its row, which is why "eins" stands third
  // behind an empty string.
  expect(lyricsOf(beats)).toEqual([["one", "", "eins"], undefined, ["two", "", ""]]);
});

test("unless any beat has lyrics of its own", () => {
  const own = "<Notes>0</Notes><Lyrics><Line>own</Line><Line></Line></Lyrics>";
  expect(lyricsOf(["<Notes>0</Notes>", own])).toEqual([undefined, ["own", ""]]);
});
