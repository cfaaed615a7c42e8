/*
 * Each test writes a song in shorthand, sends it through `withoutUsual` and compares the result
 * with what must remain. The tables cover both directions: a value equal to what key, clef, voice
 * or fret would give disappears, and one that differs survives.
 */
import { song, withFields } from "@quavrelle/model/testing";
import { expect, test } from "vitest";
import { withoutUsual } from "./usual.ts";

// The same note can need opposite stems: alone, 1:12 drops "down" as usual, but beside a second
// voice it drops "up".
test.each([
  ["the sharp that C major gives anyway", "q@1:2+accidental=sharp", "q@1:2"],
  ["no flat instead of it", "q@1:2+accidental=flat", "q@1:2+accidental=flat"],
  ["no E sharp", "piano: q@F4+accidental=sharp", "piano: q@F4+accidental=sharp"],
  ["the stem of a high note", "q@1:12+computedBeamDirection=down", "q@1:12"],
  ["no stem turned round", "q@1:12+computedBeamDirection=up", "q@1:12+computedBeamDirection=up"],
  ["the stem of the upper voice", "h@1:12+computedBeamDirection=up / h", "h@1:12 / h"],
  ["the stem under 8va", "q@1:3+ottava=15ma+computedBeamDirection=up", "q@1:3+ottava=15ma"],
  ["the stem on a bass clef", "piano: +clef=f4 q@C4+computedBeamDirection=down", "piano: +clef=f4 q@C4"],
  ["the stem of a rest", "rq+computedBeamDirection=down", "rq"],
  ["the neutral clef of drums", "drums: +clef=neutral q", "drums: q"],
  ["no other clef of drums", "drums: +clef=g2 q", "drums: +clef=g2 q"],
])("%s isn't kept", (_, from, kept) => expect(withoutUsual(song(from))).toEqual(song(kept)));

test("a spelling goes by the key of its own bar", () => {
  // Only the second bar gets one flat, which spells this note flat by itself, so its accidental
  // goes while the first bar's stays.
  const flats = withFields(song("q@1:6+accidental=flat | q@1:6+accidental=flat"), {
    "masterBars[1].keySignature": { accidentals: -1, mode: "major" },
  });
  const bars = withoutUsual(flats).tracks[0]!.bars.map(({ voices }) => voices[0]!.beats[0]!.notes[0]);
  expect(bars).toEqual([
    { string: 1, fret: 6, accidental: "flat" },
    { string: 1, fret: 6 },
  ]);
});

test.each([
  ["natural", 7, 7, undefined],
  ["natural", 3, 3.2, 3.2],
  ["natural", 3, 3, 3],
  ["artificial", 5, 12, undefined],
  ["artificial", 5, 7, 7],
])("a %s harmonic at fret %i, touched at %f, keeps %s", (type, fret, artificialKey, kept) => {
  const notes = [{ string: 1, fret, harmonic: { type, artificialKey } }];
  const from = withFields(song("q"), { "tracks[0].bars[0].voices[0].beats[0].notes": notes });
  const [note] = withoutUsual(from).tracks[0]!.bars[0]!.voices[0]!.beats[0]!.notes;
  expect(note!.harmonic).toEqual(kept === undefined ? { type } : { type, artificialKey: kept });
});
