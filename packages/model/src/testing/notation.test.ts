/*
 * Checks the notation from both sides: one fixture of two tracks is compared record by record with
 * what it must become, and a table of malformed texts must each throw. The expected records are
 * written out in full instead of being built with song, so a reading error can't hide on both
 * sides.
 */
import { expect, test } from "vitest";
import { song } from "./notation.ts";

test("a song in text is the song it says", () => {
  // Both lines must come to three bars, or song throws; the piano therefore has an empty bar in
  // the middle.
  const written = song(`
    guitar: |: 3/4 q. e@6:3,5:2+isPalmMute 3(e e re) | +isAnacrusis h~ / q+dynamics=pp q | ~q :3|
    piano: q@C#4 q q | | +clef=f4 w
  `);
  expect(written.masterBars).toEqual([
    { repeatStart: true, timeSignature: { numerator: 3, denominator: 4 } },
    { isAnacrusis: true },
    { repeatEnd: { count: 3 } },
  ]);
  const open = { string: 1, fret: 0 };
  const tuplet = { numerator: 3, denominator: 2 };
  expect(written.tracks[0]?.bars).toEqual([
    {
      voices: [
        {
          beats: [
            { duration: "quarter", dots: 1, notes: [open] },
            {
              duration: "eighth",
              notes: [
                { string: 6, fret: 3, isPalmMute: true },
                { string: 5, fret: 2, isPalmMute: true },
              ],
            },
            { duration: "eighth", tuplet, notes: [open] },
            { duration: "eighth", tuplet, notes: [open] },
            { duration: "eighth", tuplet, isRest: true, notes: [] },
          ],
        },
      ],
    },
    {
      voices: [
        { beats: [{ duration: "half", notes: [open] }] },
        {
          beats: [
            { duration: "quarter", dynamics: "pp", notes: [open] },
            { duration: "quarter", notes: [open] },
          ],
        },
      ],
    },
    { voices: [{ beats: [{ duration: "quarter", notes: [{ ...open, tiedToPrevious: true }] }] }] },
  ]);
  expect(written.tracks[1]?.bars[0]?.voices[0]?.beats[0]?.notes).toEqual([{ octave: 5, tone: 1 }]);
  expect(written.tracks[1]?.bars[2]).toMatchObject({ clef: "f4" });
});

// In order: an unknown letter, a tie without its second end, a tie at the end of the line, two
// bars against one, an unknown instrument, and a pitch outside A to G.
test.each([["q y"], ["q~ | q"], ["q | q~"], ["q | q\nq"], ["kazoo: q"], ["piano: q@H4"]])(
  "%j is refused",
  (text) => expect(() => song(text)).toThrow(),
);
