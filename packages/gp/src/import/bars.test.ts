/*
 * Runs small scores through the whole import and checks what becomes of beats, rhythms, grace
 * beats and whammy curves. A test passes raw XML for the rows it cares about and leaves the rest
 * to `importScore`. Rows name one another by their place in their list, so `<Notes>1</Notes>`
 * means the second entry of `notes`. Results are compared as whole beats where possible, so that a
 * property too many fails as well as one missing.
 */
import type { BeatModel } from "@quavrelle/model";
import { describe, expect, test } from "vitest";
import {
  importScore,
  properties,
  property,
  stringNote,
  warningCounts,
  xProperties,
} from "../testing/score.ts";

type Rows = Parameters<typeof importScore>[0];

/**
 * Looks only at the first voice of each bar on the first track, and drops the warnings. Tests that
 * check warnings call `importScore` themselves.
 */
const beatsOf = (rows: Rows): readonly BeatModel[] =>
  importScore(rows).song.tracks[0]!.bars.flatMap(({ voices }) => voices[0]!.beats);

test.each<[string, string, object]>([
  ["its texts", "<FreeText>solo</FreeText><Dynamic>MP</Dynamic>", { text: "solo", dynamics: "mp" }],
  ["no dynamics at the usual f", "<Dynamic>F</Dynamic>", {}],
  [
    "marks",
    "<Fadding>FadeIn</Fadding><Hairpin>Crescendo</Hairpin><Wah>Open</Wah><Golpe>Thumb</Golpe><Ottavia>8va</Ottavia>",
    { fade: "fadeIn", crescendo: "crescendo", wah: "open", golpe: "thumb", ottava: "8va" },
  ],
  ["a timer", "<Timer>12</Timer>", { showTimer: true, timer: 12 }],
  [
    "a slow strum",
    properties(property("Brush", "<Direction>Up</Direction>")) + xProperties({ 687935489: 61 }),
    { strum: { direction: "up", speed: "slow" } },
  ],
  [
    "an arpeggio with a duration of its own",
    `<Arpeggio>Down</Arpeggio>${xProperties({ 687931393: 30, 687935489: 120 })}`,
    { strum: { direction: "arpeggioDown", speed: "fast" } },
  ],
  [
    "strokes and slaps",
    properties(property("PickStroke", "<Direction>Down</Direction>"), property("Slapped")),
    { pickStroke: "down", slap: true },
  ],
  [
    "half a barre",
    properties(property("BarreFret", "<Fret>5</Fret>"), property("BarreString", "<String>1</String>")),
    { barre: { fret: 5, shape: "half" } },
  ],
  ["tremolo picking in sixteenths", "<Tremolo>1/4</Tremolo>", { tremoloPicking: "sixteenth" }],
  [
    "the stem that the user chose and the one last drawn",
    "<TransposedPitchStemOrientation>Downward</TransposedPitchStemOrientation><UserTransposedPitchStemOrientation>Upward</UserTransposedPitchStemOrientation>",
    { beamDirection: "up", computedBeamDirection: "down" },
  ],
  ["how it is beamed", xProperties({ 1124204546: 2, 1124204552: 1 }), { beamingMode: "forceSplitToNext" }],
  ["a beat without notes", "<Notes></Notes>", { notes: [], isRest: true }],
  [
    "one that is slapped dead",
    "<Notes></Notes><DeadSlapped />",
    { notes: [], isRest: true, deadSlapped: true },
  ],
])("reads %s", (_, content, expected) => {
  // A row that brings its own `<Notes>`, even an empty one, stays as it is. Any other gets note 0,
  // or the beat would come out as a rest.
  const beat = content.includes("<Notes>") ? content : `${content}<Notes>0</Notes>`;
  const notes = [{ string: 1, fret: 0 }];
  // `expected` is spread last so that a row can replace the usual note: the rest rows turn `notes`
  // into an empty list.
  expect(beatsOf({ beats: [beat] })).toEqual([{ duration: "quarter", notes, ...expected }]);
});

// The last column counts the warnings by code. Half a tuplet is dropped without one, while a third
// dot is cut to two and reported.
test.each<[string, string, object, object]>([
  ["a plain value", "<NoteValue>32nd</NoteValue>", { duration: "thirtySecond" }, {}],
  [
    "dots beyond two",
    '<NoteValue>Half</NoteValue><AugmentationDot count="3" />',
    { duration: "half", dots: 2 },
    { "dots-clamped": 1 },
  ],
  [
    "a value too short",
    "<NoteValue>128th</NoteValue>",
    { duration: "sixtyFourth" },
    { "duration-too-short": 1 },
  ],
  [
    "a triplet",
    '<NoteValue>Eighth</NoteValue><PrimaryTuplet num="3" den="2" />',
    { duration: "eighth", tuplet: { numerator: 3, denominator: 2 } },
    {},
  ],
  [
    "2:1, which a song has as 4:2",
    '<PrimaryTuplet num="2" den="1" />',
    { duration: "quarter", tuplet: { numerator: 4, denominator: 2 } },
    {},
  ],
  ["half a tuplet", '<PrimaryTuplet num="3" />', { duration: "quarter" }, {}],
])("reads the rhythm of %s", (_, rhythm, expected, warnings) => {
  const result = importScore({ rhythms: [rhythm] });
  expect(result.song.tracks[0]!.bars[0]!.voices[0]!.beats).toEqual([
    { notes: [{ string: 1, fret: 0 }], ...expected },
  ]);
  // Compared exactly, so a row with `{}` also proves that nothing was reported.
  expect(warningCounts(result)).toEqual(warnings);
});

describe("grace beats", () => {
  const grace = (note: number, more = ""): string =>
    `<GraceNotes>BeforeBeat</GraceNotes>${more}<Notes>${note}</Notes>`;
  // Each note has its own fret, which tells in the result where it went: row 0 is fret 1, row 1 is
  // fret 2.
  const notes = [stringNote(5, 1), stringNote(5, 2), stringNote(5, 3)];

  test("become the next beat's grace notes", () => {
    const [beat, ...more] = beatsOf({ notes, beats: [grace(0), grace(1), "<Notes>2</Notes>"] });
    expect(more).toEqual([]);
    // The first grace beat fills `notes` and the one after it goes to `run`.
    expect(beat!.grace).toEqual({
      type: "beforeBeat",
      duration: "sixteenth",
      notes: [{ string: 1, fret: 1 }],
      run: [{ notes: [{ string: 1, fret: 2 }] }],
    });
  });

  test("are lost at the end of a bar, and their texts anywhere", () => {
    const text = "<FreeText>!</FreeText>";
    // The first grace beat has a beat to join and loses only its text; the last has none after it
    // in the bar and is lost whole.
    const result = importScore({ notes, beats: [grace(0, text), "<Notes>1</Notes>", grace(2)] });
    expect(warningCounts(result)).toEqual({ "grace-effects-dropped": 1, "grace-orphan": 1 });
    expect(result.warnings.at(-1)?.sampleLocations).toEqual([
      { trackIndex: 0, barIndex: 0, voiceIndex: 0, beatIndex: 0 },
    ]);
  });
});

describe("the shape of a whammy", () => {
  // The arguments follow the curve except that both middle offsets come before the middle value:
  // 0, 30, 50, -100, 0 falls to -100 at 30, stays there until 50 and is back at 0 at 100.
  const whammy = (...[a, offset1, offset2, b, c]: readonly number[]): string =>
    `<Whammy originValue="${a}" middleOffset1="${offset1}" middleOffset2="${offset2}" middleValue="${b}" destinationValue="${c}" destinationOffset="100" /><Notes>0</Notes>`;

  // A middle on the straight line between the ends adds no points, as -12.5 halfway to -25. A dip
  // has three points when its middle offsets are equal and four when they differ.
  test.each<[string, readonly string[], string, number]>([
    ["down", [whammy(0, 50, 50, -50, -100)], "dive", 2],
    ["a quarter tone down", [whammy(0, 50, 50, -12.5, -25)], "dive", 2],
    ["down and back", [whammy(0, 50, 50, -100, 0)], "dip", 3],
    ["down, held and back", [whammy(0, 30, 50, -100, 0)], "dip", 4],
    ["pressed before", [whammy(-100, 50, 50, -100, -100)], "predive", 2],
    [
      "still pressed from the beat before",
      [whammy(0, 50, 50, -50, -100), whammy(-100, 50, 50, -100, -100)],
      "hold",
      2,
    ],
    ["anything else", [whammy(0, 50, 50, 0, -100)], "custom", 4],
  ])("%s", (_, beats, type, points) => {
    // The last beat is the one under test. Only "hold" needs one before it: the same curve on its
    // own is a "predive".
    const read = beatsOf({ notes: [stringNote(5, 0)], beats }).at(-1)!.whammy;
    expect(read?.type).toBe(type);
    expect(read?.points).toHaveLength(points);
  });

  test("written twice counts once", () => {
    const twice = properties(property("WhammyBar")) + whammy(0, 50, 50, -100, 0);
    const result = importScore({ notes: [stringNote(5, 0)], beats: [twice] });
    // The element alone would be a dip of three points. With the property beside it two points
    // stay and four are dropped.
    expect(result.song.tracks[0]!.bars[0]!.voices[0]!.beats[0]!.whammy?.points).toHaveLength(2);
    expect(result.warnings).toMatchObject([{ code: "whammy-points-truncated", params: { dropped: 4 } }]);
  });
});
