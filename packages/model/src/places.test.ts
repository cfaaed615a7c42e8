import { expect, test } from "vitest";
import type { CursorPosition } from "./addresses.ts";
import { updateBeat } from "./edit/update.ts";
import {
  beatsInRange,
  clampPosition,
  clampSelection,
  collapseTo,
  editableHitString,
  endOfSelection,
  getBeat,
  isCollapsed,
  nextBeat,
  normalizeRange,
  prevBeat,
  selectionContainsPosition,
  toShownBeat,
  withWholeRests,
} from "./places.ts";
import { song } from "./testing/notation.ts";
import { at, deepFreeze } from "./testing/places.ts";

/* Voice 1 has beats in bars 0 and 2 only. */
const plain = song("h h / q q q q | w | h h / w | w\npiano: w | w | w | w");
const grace = { string: 1, fret: 2 };
const graced = deepFreeze(
  updateBeat(plain, at(1), (beat) => ({
    ...beat,
    grace: { type: "beforeBeat", duration: "sixteenth", notes: [grace], run: [{ notes: [grace] }] },
  })),
);

test("stepping passes over bars in which the voice is empty", () => {
  const visited: string[] = [];
  let position: CursorPosition | undefined = at(0, 2, 0, 1);
  for (; position; position = nextBeat(graced, position))
    visited.push(`${position.barIndex}.${position.beatIndex}`);
  expect(visited).toEqual(["0.2", "0.3", "2.0"]);
  expect(prevBeat(graced, at(2, 0, 0, 1))).toEqual(at(0, 3, 0, 1));
  expect(prevBeat(graced, at(0))).toBeUndefined();
});

test("a range is the same from either end", () => {
  const [start, end] = [at(0, 1, 0, 1), at(3, 0, 0, 1)];
  const range = normalizeRange({ anchor: start, focus: end });
  expect(normalizeRange({ anchor: end, focus: start })).toEqual(range);
  const beats = beatsInRange(graced, { anchor: end, focus: start });
  expect(beats.map((beat) => [beat.barIndex, beat.beatIndex])).toEqual([
    [0, 1],
    [0, 2],
    [0, 3],
    [2, 0],
  ]);
  expect(selectionContainsPosition({ anchor: end, focus: start }, at(2, 1, 0, 1))).toBe(true);
  expect(selectionContainsPosition({ anchor: end, focus: start }, at(0, 0, 0, 1))).toBe(false);
  expect(selectionContainsPosition({ anchor: end, focus: start }, at(1))).toBe(true);
  expect(selectionContainsPosition(collapseTo(start), start)).toBe(false);
});

test.each([
  ["a beat of its voice", at(0), at(2, 0, 0, 1), at(2, 0, 0, 1)],
  ["a bar without it, from before", at(0, 1, 0, 1), at(1), at(0, 3, 0, 1)],
  ["the last bar", at(0, 1, 0, 1), at(3), at(2, 0, 0, 1)],
  ["a bar without it, from behind", at(2, 0, 0, 1), at(1), at(2, 0, 0, 1)],
])("a selection keeps its voice when it is drawn to %s", (_, anchor, place, end) =>
  expect(endOfSelection(graced, { ...anchor, voiceIndex: 1 }, place)).toEqual(end),
);

test("a selection is drawn over bars without beats, as they are imported", () => {
  const model = song("q q q q | | | w");
  expect([at(0, 2), at(1), at(3)].map((anchor) => endOfSelection(model, anchor, at(2)))).toEqual([
    at(2),
    at(2),
    at(2),
  ]);
});

test("a selection from a bar without its voice begins with the next beat of that", () => {
  const inBass = (barIndex: number, beatIndex = 0) => at(barIndex, beatIndex, 0, 1);
  const drawn = (anchor: CursorPosition, focus: CursorPosition) => clampSelection(plain, { anchor, focus });
  expect(drawn(inBass(1), inBass(2, 1)).anchor).toEqual(inBass(2));
  expect(drawn(inBass(1), inBass(0, 2)).anchor).toEqual(inBass(0, 3));
  expect(drawn(inBass(1), inBass(1)).anchor).toEqual(inBass(1));
});

test("a selection across tracks or voices is its focus alone", () => {
  for (const anchor of [at(0, 0, 1), at(0, 0, 0, 1)]) {
    expect(beatsInRange(graced, { anchor, focus: at(2, 1) })).toEqual([
      { trackIndex: 0, barIndex: 2, voiceIndex: 0, beatIndex: 1 },
    ]);
  }
});

test("grace step 0 is the same place whether it is written or not", () => {
  const anchor: CursorPosition = { ...at(1), isGrace: true };
  expect(isCollapsed({ anchor, focus: { ...anchor, graceIndex: 0 } })).toBe(true);
  expect(isCollapsed({ anchor, focus: { ...anchor, graceIndex: 1 } })).toBe(false);
  expect(isCollapsed({ anchor, focus: at(1) })).toBe(false);
});

test.each<[string, CursorPosition, CursorPosition]>([
  ["beyond everything", at(9, 9, 0, 9), at(3, 0, 0, 3)],
  ["a voice that the bar lacks", at(1, 2, 0, 1), at(1, 0, 0, 1)],
  ["before everything", at(-1, -1, -1, -1), at(0)],
  ["a moment within a note", { ...at(1), offset: 960 }, at(1)],
  ["one within silence", { ...at(1, 0, 0, 1), offset: 960 }, { ...at(1, 0, 0, 1), offset: 960 }],
  ["string 0 of a guitar", { ...at(0), string: 0 }, { ...at(0), string: 1 }],
  ["string 9 of a guitar", { ...at(0), string: 9 }, { ...at(0), string: 6 }],
  ["string 0 of a piano", { ...at(0, 0, 1), string: 0 }, { ...at(0, 0, 1), string: 0 }],
  ["string 3 of a piano", { ...at(0, 0, 1), string: 3 }, { ...at(0, 0, 1), string: 1 }],
  ["grace notes that are not there", { ...at(0), isGrace: true, graceIndex: 1 }, at(0)],
  [
    "a grace step too far",
    { ...at(1), isGrace: true, graceIndex: 5 },
    { ...at(1), isGrace: true, graceIndex: 1 },
  ],
  ["the first grace step", { ...at(1), isGrace: true, graceIndex: 0 }, { ...at(1), isGrace: true }],
])("the nearest place to %s", (_, wanted, found) =>
  expect(clampPosition(graced, wanted)).toStrictEqual(found),
);

test("an empty voice has a place but no beat", () => {
  const empty = song("w | | w");
  expect(clampPosition(empty, at(1, 3))).toEqual(at(1));
  expect(getBeat(empty, at(1))).toBeUndefined();
});

test.each([
  ["a bar that lacks a beat", "h q", 2],
  ["a full one", "h h", 1],
  ["one that lacks less than any note lasts", "h. e s. x 7(x)", 4],
  ["a whole rest, which is as long as its bar", "5/4 rw", 0],
  ["a pickup, which always takes one more", "+isAnacrusis h h", 2],
  ["free time", "+isFreeTime q", 0],
])("the last place in %s", (_, bar, last) => {
  const written = song(bar);
  const count = written.tracks[0]!.bars[0]!.voices[0]!.beats.length;
  expect(clampPosition(written, at(0, count))).toEqual(at(0, last));
});

test.each([
  ["its beginning where it is drawn as one rest", "3/4 rh rq | w", 0],
  ["that, whatever its voices hold", "rh rh / rq rq rh | w", 0],
  ["the beat itself where anything sounds", "rh rh / w | w", 1],
  ["and where the rests are drawn", "rq rq | w", 1],
])("who comes to a bar finds %s", (_, bar, beatIndex) =>
  expect(toShownBeat(song(bar), at(0, 1))).toEqual(at(0, beatIndex)),
);

test("a selection that begins or ends on the rest of a silent bar takes the whole bar", () => {
  const model = song("rq rq rq rq | q q q q | rh rq re re | rw");
  const whole = { anchor: at(0), focus: at(2, 3) };
  expect(withWholeRests(model, { anchor: at(0, 2), focus: at(2) })).toEqual(whole);
  expect(withWholeRests(model, { anchor: at(2), focus: at(0, 2) })).toEqual({
    anchor: at(2, 3),
    focus: at(0),
  });
  expect(withWholeRests(model, collapseTo(at(2)))).toEqual({ anchor: at(2), focus: at(2, 3) });
  const notes = { anchor: at(1, 1), focus: at(3) };
  expect(withWholeRests(model, notes)).toEqual(notes);
});

test("a click beside the strings keeps the cursor's string", () => {
  const hit = { ...at(2), string: 0 };
  expect(editableHitString(graced, hit, { ...at(0), string: 4 }).string).toBe(4);
  expect(editableHitString(graced, hit, { ...at(0, 0, 1), string: 0 }).string).toBe(1);
  expect(editableHitString(graced, { ...hit, string: 2 }, { ...at(0), string: 4 }).string).toBe(2);
  expect(editableHitString(graced, { ...hit, trackIndex: 1 }, at(0)).string).toBe(0);
});
