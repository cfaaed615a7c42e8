/*
 * Checks how ties, hammer-ons and slides between notes come out of an import of a whole score. The
 * helpers write single notes as XML, and firstStringOf spreads them over bars of one voice and
 * returns the imported notes in order. The first table looks at the last note, which is tied back,
 * and the second at the first note, which leads on.
 */
import { expect, test } from "vitest";
import { importScore, property, stringNote } from "../testing/score.ts";

/**
 * Written with fret 0, so a fret of 7 in the result can only come from the note it is tied to.
 */
const tie = (string: number): string => `<Tie origin="false" destination="true" />${stringNote(string, 0)}`;
const hammered = (string: number, fret: number): string => stringNote(string, fret, property("HopoOrigin"));
const slid = (string: number): string => stringNote(string, 5, property("Slide", "<Flags>2</Flags>"));
const bent = stringNote(5, 7, property("Bended"), property("BendDestinationValue", "<Float>100</Float>"));
const plain = stringNote(0, 3);

/** One bar for each list of notes, a beat for each of them. */
function firstStringOf(...bars: readonly (readonly string[])[]) {
  const notes = bars.flat();
  let next = 0;
  // The count runs on from bar to bar: bars of two notes and one give "0 1" and "2", the places in
  // the flat list.
  const voices = bars.map((bar) => `<Beats>${bar.map(() => next++).join(" ")}</Beats>`);
  const [track] = importScore({ notes, voices }).song.tracks;
  return track!.bars.flatMap(({ voices: [voice] }) => voice!.beats.flatMap((beat) => beat.notes));
}

test.each<[string, readonly (readonly string[])[], object]>([
  [
    "a tie takes over the fret, also past other strings",
    [[stringNote(5, 7), plain], [tie(5)]],
    { fret: 7, tiedToPrevious: true },
  ],
  ["three bars on", [[stringNote(5, 7)], [plain], [plain], [tie(5)]], { fret: 7, tiedToPrevious: true }],
  ["four bars on it is a plain note", [[stringNote(5, 7)], [plain], [plain], [plain], [tie(5)]], { fret: 0 }],
  ["a tied bend goes on", [[bent, tie(5)]], { fret: 7, tiedToPrevious: true }],
])("%s", (_, bars, expected) => {
  // String 5 of the file is string 1 of the song. toEqual fails on further defined fields, so a
  // bare fret also says that the note isn't tied.
  expect(firstStringOf(...bars).at(-1)).toEqual({ string: 1, ...expected });
});

test.each<[string, readonly (readonly string[])[], object]>([
  [
    "a hammer-on leads to the next note on its string",
    [[hammered(5, 5), plain, stringNote(5, 7)]],
    { hammerPullToNext: true },
  ],
  ["or to the first of the next bar", [[hammered(5, 5)], [stringNote(5, 7)]], { hammerPullToNext: true }],
  ["but not to a later one there", [[hammered(5, 5)], [plain, stringNote(5, 7)]], {}],
  [
    "or to one tapped on another string",
    [[hammered(5, 5), stringNote(3, 7, property("LeftHandTapped"))]],
    { hammerPullToNext: true },
  ],
  ["a slide needs a note to reach", [[slid(5), stringNote(5, 7)]], { slide: { out: "legato" } }],
  ["and is dropped without one", [[slid(5), plain]], {}],
])("%s", (_, bars, expected) => {
  expect(firstStringOf(...bars)[0]).toEqual({ string: 1, fret: 5, ...expected });
});
