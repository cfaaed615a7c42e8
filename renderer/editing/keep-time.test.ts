import { collapseTo, type EditCommand, type NoteValue } from "@quavrelle/model";
import { at, song } from "@quavrelle/model/testing";
import { expect, test } from "vitest";
import { changeDuration, insertBeat, insertBeatAfter, setDuration, toggleDot } from "./beats.ts";
import { enterFret, enterRest, enterRestInLength, enterTuplet, inInputLength } from "./input-length.ts";
import { keepTime } from "./keep-time.ts";
import { addPercussionNote, addPitchedNote } from "./notes.ts";
import { cursor, edited, range } from "./testing/edited.ts";

const fret = (number: number, duration: NoteValue) => enterFret(number, { duration });

const second = collapseTo(at(0, 0, 0, 1));

test.each<[string, string, ReturnType<typeof cursor>, EditCommand, string]>([
  ["a short note leaves rests that show the beats", "rw | q", cursor(0), fret(0, "eighth"), "e re rq rh | q"],
  ["and so does the next", "e re rq rh", cursor(1), fret(0, "sixteenth"), "e s rs rq rh"],
  ["dotted beats, too", "6/8 rh rq", cursor(0), fret(0, "eighth"), "6/8 e re re rq re"],
  ["they stand before what follows", "q rh q", cursor(1), fret(0, "eighth"), "q e re rq q"],
  ["a longer one takes the rests behind it", "q re re rh", cursor(1), fret(0, "quarter"), "q q rh"],
  ["and leaves what it doesn't need", "q re rh re", cursor(1), fret(0, "quarter"), "q q rh"],
  ["as long as there is time", "q re re q q", cursor(1), fret(0, "half"), "q q q q"],
  ["never longer than that", "q re q. q", cursor(1), fret(0, "quarter"), "q e q. q"],
  ["but as long as it can be", "5/8 rh re", cursor(0), fret(0, "whole"), "5/8 h re"],
  ["nor at the end of the bar", "h. e re", cursor(2), fret(0, "quarter"), "h. e e"],
  ["a dotted one, too", "3/4 h. / rh rq", second, fret(0, "whole"), "3/4 h. / h."],
  [
    "nor what is written at a rest",
    "re re+text=Am rh rq",
    cursor(0),
    fret(0, "quarter"),
    "e re+text=Am rh rq",
  ],
  ["but strokes without a note do", "q re re+pickStroke=down rh", cursor(1), fret(0, "quarter"), "q q rh"],
  [
    "a note under a hairpin leaves it whole",
    "q+crescendo=crescendo h+crescendo=crescendo q",
    cursor(0),
    keepTime(changeDuration("shorter")),
    "e+crescendo=crescendo re+crescendo=crescendo h+crescendo=crescendo q",
  ],
  [
    "and so do rests under an octave sign",
    "rq+ottava=8va rq+ottava=8va rh+ottava=8va",
    cursor(0),
    fret(0, "half"),
    "h+ottava=8va rh+ottava=8va",
  ],
  ["also the last one", "rw+ottava=8va | w", cursor(0), fret(0, "half"), "h+ottava=8va rh+ottava=8va | w"],
  [
    "but the next note is not under that of another",
    "h+ottava=8va h",
    cursor(0),
    keepTime(changeDuration("shorter")),
    "q+ottava=8va rq h",
  ],
  ["triplets stay whole", "3(rq re) h.", cursor(0), fret(0, "eighth"), "3(e re re) h."],
  [
    "also when the notes so far make a round length",
    "3(e e e) h.",
    cursor(1),
    keepTime(changeDuration("shorter")),
    "3(e s rs e) h.",
  ],
  ["a bar that was too long gets shorter", "q q q rh", cursor(3), fret(0, "quarter"), "q q q q"],
  [
    "a bar in free time keeps its length",
    "+isFreeTime rh | w",
    cursor(0),
    fret(0, "quarter"),
    "+isFreeTime q rq | w",
  ],
  ["a dot takes a rest's time", "q rq rh", cursor(0), keepTime(toggleDot()), "q. re rh"],
  [
    "but none in a tuplet with other notes",
    "q 3(re e e) h",
    cursor(0),
    keepTime(toggleDot()),
    "q. 3(re e e) h",
  ],
  ["a rest gets shorter where it stands", "rw", cursor(0), keepTime(setDuration("eighth")), "re re rq rh"],
  ["what a short bar lacks comes first", "e rq rh", cursor(0), keepTime(setDuration("quarter")), "q rq rh"],
  [
    "what several notes give stays behind the last",
    "q q h",
    range(0, 1),
    keepTime(changeDuration("shorter")),
    "e e rq h",
  ],
  [
    "also of a whole triplet",
    "3(e e e) q h",
    range(0, 2),
    keepTime(changeDuration("shorter")),
    "3(s s s) re q h",
  ],
  [
    "in each bar",
    "h h | q q h",
    { anchor: at(0, 1), focus: at(1) },
    keepTime(changeDuration("shorter")),
    "h q rq | e re q h",
  ],
  ["what they need comes from there", "e e rq h", range(0, 1), keepTime(changeDuration("longer")), "q q h"],
  [
    "or from behind a triplet that holds on the last of them",
    "q~ 3(~e re re) rh",
    cursor(0),
    keepTime(changeDuration("longer")),
    "h~ 3(~e rh re)",
  ],
  [
    "drums",
    "drums: rw",
    cursor(0),
    inInputLength((place) => addPercussionNote(place, 2)),
    "drums: q@2 rq rh",
  ],
  [
    "keys",
    "piano: rw",
    cursor(0),
    inInputLength((place) => addPitchedNote(place, 5, 0)),
    "piano: q@C4 rq rh",
  ],
])("writing keeps the time: %s", (_, before, place, command, after) =>
  expect(edited(before, place, command)?.model).toEqual(song(after)),
);

test("a fret typed at the end of a selection takes the rests behind it, not those of a later bar", () =>
  expect(edited("q re re h | q rh.", { anchor: at(1), focus: at(0, 1) }, fret(0, "quarter"))?.model).toEqual(
    song("q q h | q rh."),
  ));

test("a voice without beats can begin with a triplet, or a rest", () => {
  const place = { ...at(0), voiceIndex: 1 };
  expect(edited("w /", place, enterTuplet(3))?.model).toEqual(song("w / 3(rq rq rq) rh"));
  expect(edited("w /", place, enterRest())?.model).toEqual(song("w / rq rq rh"));
});

test.each<[string, string, EditCommand, string]>([
  ["a rest", "w /", enterRest(), "w / rq rq rh"],
  ["one that is played over", "w / rw", enterRestInLength(), "w / rq rq rh"],
  ["an inserted rest", "w /", insertBeat("eighth"), "w / rq re"],
  ["one behind nothing", "w /", insertBeatAfter("eighth"), "w / rq re"],
])("begins at the moment of the cursor: %s", (_, before, command, after) => {
  const place = { ...at(0), voiceIndex: 1 };
  const result = edited(before, { ...place, offset: 960 }, command)!;
  expect(result.model).toEqual(song(after));
  expect(result.selection.focus).toEqual({ ...place, beatIndex: 1 });
});

test("a voice without beats takes a drum, too", () => {
  const place = { ...at(0), voiceIndex: 1 };
  expect(
    edited(
      "drums: w /",
      place,
      inInputLength((at) => addPercussionNote(at, 2)),
    )?.model,
  ).toEqual(song("drums: w / q@2 rq rh"));
});
