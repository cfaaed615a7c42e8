import { expect, test } from "vitest";
import { dynamicsAt, dynamicsOfNewNote } from "./dynamics.ts";
import { at, song } from "./testing/index.ts";

/** The level of every beat: voices stand behind "/", bars behind "|", staves below each other. */
function levels(notation: string): readonly string[] {
  const model = song(notation);
  return model.tracks.map(({ bars }, trackIndex) =>
    bars
      .map(({ voices }, barIndex) =>
        voices
          .map(({ beats }, voiceIndex) =>
            beats
              .map((_, beatIndex) => dynamicsAt(model, { trackIndex, barIndex, voiceIndex, beatIndex }))
              .join(" "),
          )
          .join(" / "),
      )
      .join(" | "),
  );
}

test.each([
  ["forte is what no beat has to name", "h h+dynamics=p | h h", ["f p | f f"]],
  ["a soft note sounds on softly", "h+dynamics=p~ ~h | rw", ["p p | p"]],
  [
    "a left hand goes with the right one",
    "piano: h+dynamics=p h+dynamics=mf\nstaff: q q h",
    ["p mf", "p p mf"],
  ],
  [
    "until it names a level of its own",
    "piano: w+dynamics=p | w+dynamics=p\nstaff: h h+dynamics=mp | w",
    ["p | p", "p mp | f"],
  ],
  [
    "a right hand that comes in later goes with the left",
    "piano: rw | w\nstaff: w+dynamics=p | w+dynamics=p",
    ["p | p", "p | p"],
  ],
  ["a new second voice is as loud as the first", "w+dynamics=p | w+dynamics=p / q h.", ["p | p / p p"]],
  ["a softer accompaniment leaves the melody alone", "w / w+dynamics=p", ["f / p"]],
  ["other instruments go their own way", "w+dynamics=p\npiano: w", ["p", "f"]],
  ["what a simile mark covers isn't heard", "w | +simileMark=simple w+dynamics=p | w / w", ["f | p | f / f"]],
])("%s", (_, notation, expected) => expect(levels(notation)).toEqual(expected));

test.each([
  ["that of the last notes before it", "h+dynamics=p rh | rw", at(1, 0), "p"],
  ["not that of the notes it replaces", "q+dynamics=p q+dynamics=mf h", at(0, 1), "p"],
  ["none for forte", "q+dynamics=p q rh", at(0, 2), undefined],
  ["a louder one behind a hairpin", "h+dynamics=p+crescendo=crescendo rh", at(0, 1), "mp"],
  ["the same within one", "q+dynamics=p+crescendo=crescendo rq+crescendo=crescendo h", at(0, 1), "p"],
  ["that which was chosen at the rest", "q+dynamics=p rq+chosenDynamics=f h", at(0, 1), "f"],
  ["none at a song's start", "rw | w+dynamics=p", at(0, 0), undefined],
])("a new note names a level: %s", (_, notation, place, expected) =>
  expect(dynamicsOfNewNote(song(notation), place)).toBe(expected),
);
