/*
 * Checks how dynamics are carried between a song, where a voice without a level goes with another,
 * and a file, where a beat without one is f.
 */
import { song, withFields } from "@quavrelle/model/testing";
import { expect, test } from "vitest";
import { withFileLevels, withOwnLevels } from "./levels.ts";

test("a loud second voice in a file isn't taken for a soft one that names no level", () => {
  const read = song("w+dynamics=p | w+dynamics=p / rq q h | h h");
  // The rest gets no level, the first struck beat spells out its f against the leading p, and the
  // half note after it follows without one.
  expect(withOwnLevels(read)).toEqual(song("w+dynamics=p | w+dynamics=p / rq q+dynamics=f h | h h"));
});

test("other programs play a left hand as softly as it is played here", () => {
  const hands = song("piano: h+dynamics=p h+dynamics=mf\nstaff: h h");
  const written = song("piano: h+dynamics=p h+dynamics=mf\nstaff: h+dynamics=p h+dynamics=mf");
  expect(withFileLevels(hands)).toEqual(written);
  expect(withFileLevels(written)).toEqual(written);
});

test("a loud grace note of a tied note stays loud", () => {
  const grace = { type: "beforeBeat", duration: "eighth", notes: [{ string: 1, fret: 0 }] };
  const held = withFields(song("h+dynamics=mf~ ~h"), { "tracks[0].bars[0].voices[0].beats[1].grace": grace });
  const [, second] = withOwnLevels(held).tracks[0]!.bars[0]!.voices[0]!.beats;
  expect(second!.dynamics).toBe("f");
});
