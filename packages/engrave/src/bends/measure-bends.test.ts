/*
 * Checks how stored bends and whammies become drawn points, and what a measured bar records about
 * them. The tables write curves as short "offset:value" texts, which points parses and written
 * turns back, so that expectations read like the input. The later tests share movedSong, a bar
 * whose beats combine a bend, three whammies and a bent grace note.
 */
import type { BendType, WhammyType } from "@quavrelle/model";
import { song, withFields } from "@quavrelle/model/testing";
import { expect, test } from "vitest";
import { measuredBars } from "../testing.ts";
import type { RenderPoint } from "../types/bends.ts";
import { bendRender, whammyRenderPoints } from "./shapes.ts";

/** "0:0 60:4" as points. */
const points = (text: string): RenderPoint[] =>
  text.split(" ").map((point) => {
    const [offset, value] = point.split(":").map(Number);
    return { offset: offset!, value: value! };
  });
/**
 * An undefined list stays undefined, which is how the tables expect a curve that is not drawn.
 */
const written = (list: readonly RenderPoint[] | undefined) =>
  list?.map(({ offset, value }) => `${offset}:${value}`).join(" ");
/**
 * Stored bends name their value quarterTones, while whammies keep the plain points.
 */
const bend = (type: BendType, text: string) => ({
  type,
  points: points(text).map(({ offset, value }) => ({ offset, quarterTones: value })),
});
const whammy = (type: WhammyType, text: string) => ({ type, points: points(text) });

// Tablature spreads the plain shapes evenly over 0 to 60: three points land on 0, 30 and 60, four
// on 0, 20, 40 and 60, and a steady rise keeps just its ends. Noteheads keep the stored times,
// though 14.4 is expected at 15. Custom curves stay as written on both, and a bend without change
// or without duration gives nothing.
test.each<[BendType, string, string | undefined, string | undefined]>([
  ["bend", "0:0 30:4", "0:0 60:4", "0:0 30:4"],
  ["bendRelease", "0:0 10:4 20:4 30:0", "0:0 20:4 40:4 60:0", "0:0 10:4 20:4 30:0"],
  ["bendRelease", "0:0 10:4 30:0", "0:0 30:4 60:0", "0:0 10:4 30:0"],
  ["bend", "0:0 14.4:4", "0:0 60:4", "0:0 15:4"],
  ["bend", "0:0 1:2 2:4", "0:0 60:4", "0:0 1:2 2:4"],
  ["custom", "0:0 10:2 60:1", "0:0 10:2 60:1", "0:0 10:2 60:1"],
  ["prebend", "0:4 60:4", "0:4", "0:4"],
  ["bend", "0:0 0:4", undefined, undefined],
  ["hold", "0:0 60:0", undefined, undefined],
])("a %s of %s is drawn as %s, on noteheads as %s", (type, text, onTablature, onNoteheads) => {
  const stored = bend(type, text);
  expect(written(bendRender(stored, false, true)?.points)).toBe(onTablature);
  expect(written(bendRender(stored, false, false)?.points)).toBe(onNoteheads);
});

test("a bend rises from its note when it starts bent, but not from a tie", () => {
  const hold = bend("hold", "0:4 60:4");
  // The second argument tells whether the note is tied: the same held bend rises only without the
  // tie.
  expect([bendRender(hold, false, true)?.rise, bendRender(hold, true, true)?.rise]).toEqual([true, false]);
});

// A dive keeps its two ends, stretched over the beat, so 10:-1 disappears; a custom curve keeps
// its own offsets.
test.each<[WhammyType, string, string | undefined]>([
  ["dip", "0:0 10:-4 20:0", "0:0 30:-4 60:0"],
  ["dive", "5:0 10:-1 50:-8", "0:0 60:-8"],
  ["custom", "5:0 10:-8", "5:0 10:-8"],
  ["hold", "0:0 60:0", undefined],
])("a %s of %s is drawn as %s", (type, text, expected) => {
  expect(written(whammyRenderPoints(whammy(type, text)))).toBe(expected);
});

const beat = (index: number) => `tracks[0].bars[0].voices[0].beats[${index}]`;
const grace = {
  type: "beforeBeat",
  duration: "eighth",
  notes: [{ string: 2, fret: 5, bend: bend("bend", "0:0 60:2") }],
};
const movedSong = withFields(song("q@3:7,2:8 q q q"), {
  [`${beat(0)}.notes[0].bend`]: bend("bend", "0:0 60:4"),
  [`${beat(0)}.whammy`]: whammy("dive", "0:0 60:-8"),
  [`${beat(1)}.whammy`]: whammy("hold", "0:-8 60:-8"),
  [`${beat(2)}.grace`]: grace,
  [`${beat(2)}.whammy`]: whammy("dive", "0:0 60:-8"),
});

test("a bar knows its bends, and what its whammies come from and lead to", () => {
  const place = { voiceIndex: 0, beatIndex: 0 };
  const dive = { kind: "whammy", points: points("0:0 60:-8"), enter: 0 };
  // The order counts: beat by beat, with the bend of a beat or its grace note before the whammy.
  // The held whammy enters at -8, where the first dive ended. Its next is "plain" although the
  // third beat dives too, since that beat's grace note comes between, and the last dive has
  // afterGrace set.
  expect(measuredBars(movedSong, "tab")[0]!.bends).toEqual([
    {
      kind: "bend",
      ...place,
      graceIndex: undefined,
      string: 3,
      topString: 2,
      points: points("0:0 60:4"),
      rise: false,
    },
    { ...dive, ...place, next: "whammy", afterGrace: false },
    {
      kind: "whammy",
      voiceIndex: 0,
      beatIndex: 1,
      points: points("0:-8 60:-8"),
      enter: -8,
      next: "plain",
      afterGrace: false,
    },
    {
      kind: "bend",
      voiceIndex: 0,
      beatIndex: 2,
      graceIndex: 0,
      string: 2,
      topString: 2,
      points: points("0:0 60:2"),
      rise: false,
    },
    { ...dive, voiceIndex: 0, beatIndex: 2, next: "plain", afterGrace: true },
  ]);
});

test("whammies are drawn over the tablature alone where a track shows both staves", () => {
  const kinds = (bends: readonly { readonly kind: string }[]) => bends.map(({ kind }) => kind);
  // The two bends are those of the first beat and of the grace note.
  expect(kinds(measuredBars(movedSong, "standard")[0]!.bends)).toEqual(["bend", "bend"]);
  const alone = withFields(movedSong, { "tracks[0].showTablature": false });
  expect(kinds(measuredBars(alone, "standard")[0]!.bends)).toContain("whammy");
});
