import {
  collapseTo,
  type EditCommand,
  type NoteValue,
  type Selection,
  type SongModel,
  voiceAt,
} from "@quavrelle/model";
import { at, song, withFields } from "@quavrelle/model/testing";
import { expect, test } from "vitest";
import { createPlaybackStore } from "../state/index.ts";
import { deleteBar, insertBar } from "./bar-list.ts";
import { setRepeatEnd } from "./bar-marks.ts";
import { setKeySignature, setTimeSignature, toggleAnacrusis } from "./bars.ts";
import {
  changeDuration,
  cycleDynamics,
  deleteBeat,
  insertBeat,
  insertBeatAfter,
  setChordName,
  setDuration,
  setDynamics,
  setNoteBeatRhythm,
  setPickStroke,
  setRest,
  toggleDot,
  toggleDoubleDot,
  toggleSlap,
} from "./beats.ts";
import { clearBeats } from "./clipboard.ts";
import { extractBeats } from "./clipboard-payload.ts";
import { toggleGrace } from "./grace-notes.ts";
import { applyInputDots, applyInputDuration, applyInputStep } from "./input-length.ts";
import { keepTime } from "./keep-time.ts";
import { setFret } from "./notes.ts";
import { pasteBeats } from "./paste.ts";
import { createScoreStore } from "./score-store.ts";
import { setSimileMark } from "./similes.ts";
import { setBend, setVibrato, toggleAccent, toggleHammerPull, togglePalmMute } from "./techniques.ts";
import { cursor, range } from "./testing/edited.ts";
import { setTie, toggleTie } from "./ties.ts";
import { clearTuplets, startTuplet } from "./tuplets.ts";

const bar = "q@3:1 q@3:2 q@3:3 q@3:4";
const twoBars = { anchor: at(0), focus: at(1, 3) };
const reflow = { pushOverflow: true, fillShortage: true };
const longer = keepTime(changeDuration("longer"));
const dotted = keepTime(toggleDot());
const lasting = (value: NoteValue) => keepTime(setDuration(value));
const twice = keepTime(toggleDoubleDot());
const sharps = (accidentals: number) => setKeySignature({ accidentals, mode: "major" });
const shorter = keepTime(changeDuration("shorter"));
const lengths = (...values: readonly NoteValue[]) => values.map(applyInputDuration);

test.each<[string, string, Selection, readonly EditCommand[], typeof reflow?]>([
  ["a longer note made shorter", "q@3:1 rq h@3:3", cursor(0), [longer, shorter]],
  ["a dot taken back", "q@3:1 rq h@3:3", cursor(0), [dotted, dotted]],
  ["a shorter note made longer, with reflow", "q@3:1 h.@3:2 | w", cursor(0), [shorter, longer], reflow],
  [
    "lengths tried out",
    "e q. h@3:3 | w",
    cursor(0),
    [lasting("quarter"), lasting("half"), lasting("eighth")],
    reflow,
  ],
  ["half as long twice, and back", "q q q q", range(0, 3), [shorter, shorter, longer, longer], reflow],
  [
    "a rest that took others",
    "q rq re re q",
    cursor(1),
    [keepTime(setRest("half")), keepTime(setRest("quarter"))],
  ],
  ["a note of a short bar", "e e q q", cursor(0), [longer, shorter]],
  ["a second dot taken back by the key of one", "q.@3:1 q. q | w", cursor(0), [twice, dotted], reflow],
  ["another key", "w@3:1+accidental=flat | w", cursor(0), [sharps(3), sharps(0)]],
  ["a dot in a pickup", "+isAnacrusis q q | w", cursor(0), [dotted, dotted]],
  ["a bar made a pickup", "q@3:1 re re rq re re", cursor(0), [toggleAnacrusis(), toggleAnacrusis()]],
  ["the first part of a held sound", "q@3:1~ ~q h", cursor(0), [shorter, longer]],
  ["a note held over the bar line", "h. q@3:1~ | ~w@3:1", cursor(1), [shorter, longer]],
  ["one that leads to the next", "q@3:1+hammerPullToNext q@3:3 h", cursor(0), [shorter, longer]],
  ["a tie to another fret", "q@3:5 h.@3:7", cursor(1, 3), [toggleTie(), toggleTie()]],
  ["a grace note made a note again", "q@3:5+isPalmMute | h", cursor(0, 3), [toggleGrace(), toggleGrace()]],
  ["a triplet cleared", "q@3:5 rq h", cursor(0), [startTuplet(3, "quarter"), clearTuplets()]],
  ["a note divided into a triplet", "q.@3:5 e h", cursor(0), [startTuplet(3, "quarter"), clearTuplets()]],
  ["a bar put between tied notes", "w@3:5~ | ~w@3:5", cursor(0), [insertBar(), deleteBar()]],
  ["a bar put into a slide", "w@3:5+slide=legato | w@3:7", cursor(0), [insertBar(), deleteBar()]],
  ["a bar put before a repeated one", "w@3:5 | +simileMark=simple rw", cursor(0), [insertBar(), deleteBar()]],
  [
    "a bar put into what two bars repeat",
    "w | w@3:5 | +simileMark=firstOfDouble rw | +simileMark=secondOfDouble rw",
    cursor(0),
    [insertBar(), deleteBar()],
  ],
  [
    "a rest put before a hammered note",
    "q@3:5+hammerPullToNext q@3:7",
    cursor(1),
    [insertBeat(), deleteBeat()],
  ],
  ["notes drawn into a triplet", "e e e e h", range(0, 2), [startTuplet(3, "quarter"), clearTuplets()]],
  ["two bars made shorter and longer", `${bar} | ${bar} | w`, twoBars, [shorter, longer]],
  ["the same with reflow", `${bar} | ${bar} | w`, twoBars, [shorter, longer], reflow],
  ["a dot in a full bar with reflow", `${bar} | ${bar} | w`, cursor(0), [dotted, dotted], reflow],
  ["notes longer than their bar with reflow", `${bar} | w`, range(0, 3), [longer, shorter], reflow],
  ["a row in a full bar with reflow", `${bar} | w`, cursor(0), [longer, longer, shorter, shorter], reflow],
  ["a dot before a rest in a triplet", "h@3:5 3(re e e) q@3:5", cursor(0), [dotted, dotted]],
  [
    "a triplet of a hammered note",
    "q@3:5 q@3:7+hammerPullToNext q@3:9 q",
    cursor(1, 3),
    [startTuplet(3, "quarter"), clearTuplets()],
  ],
])("%s leaves the old song", (_, written, place, commands, options) => {
  expect(edited(song(written), place, commands, options)).toEqual(song(written));
});

test.each<[string, string, Selection, readonly EditCommand[], string]>([
  ["a shorter one", "e e e e h | w", cursor(0), lengths("quarter", "sixteenth"), "s rs e e e h | w"],
  [
    "by steps",
    "e e e e h | w",
    cursor(0),
    [...lengths("quarter"), applyInputStep("shorter"), applyInputStep("shorter")],
    "s rs e e e h | w",
  ],
  [
    "behind a dot",
    "e e e e h | w",
    cursor(0),
    [applyInputDots(1), ...lengths("sixteenth")],
    "s. rt e e e h | w",
  ],
  ["one that had crossed the bar line", "h. q | w", cursor(1), lengths("half", "quarter"), "h. q | w"],
  ["for selected notes", "e q e h | w", range(0, 2), lengths("half", "sixteenth"), "s s s rs rq h | w"],
  [
    "in an upbeat",
    "+isAnacrusis e | w\nbass: e | w",
    cursor(0),
    lengths("half", "quarter"),
    "+isAnacrusis q | w\nbass: re e | w",
  ],
  [
    "with a hammer-on",
    "h+hammerPullToNext h@1:2",
    cursor(0),
    lengths("eighth", "whole"),
    "w+hammerPullToNext | h@1:2 rh",
  ],
  [
    "of a rest that went on into a new bar",
    "q q q q rq",
    cursor(4),
    lengths("half", "eighth"),
    "q q q q | re re rq rh",
  ],
  [
    "but for edits in between",
    "h h",
    cursor(0),
    [...lengths("whole"), setFret(7), ...lengths("half")],
    "h@1:7 rh | h rh",
  ],
])("the last of several lengths is as if chosen at once: %s", (_, written, place, commands, after) => {
  const store = opened(song(written), place);
  const songs = commands.map((command, index) => {
    const { model } = store.getState();
    expect(store.apply(command, 1000 * index, { reflow })).toBe(true);
    return model;
  });
  expect(store.getState().model).toEqual(song(after));
  for (const model of songs.toReversed()) {
    store.undo();
    expect(store.getState().model).toBe(model);
  }
});

test("each of many lengths moves as little as the first ones", () => {
  const store = opened(song("q q q q"), cursor(3));
  const values = lengths("eighth", "sixteenth", "thirtySecond", "half");
  const moves = Array.from({ length: 24 }, (_, index) => {
    store.apply(values[index % 4]!, 1000 * index, { reflow });
    return store.getState().changes.length;
  });
  expect(Math.max(...moves)).toBe(Math.max(...moves.slice(0, 5)));
});

const notes = "q@3:5 q@3:7+accent=heavy h@3:9 | w@3:5";
const beforeSecondNote = { ...at(0, 1), string: 3, isGrace: true } as const;
const bend = (quarterTones: number) =>
  setBend({
    type: "bend",
    points: [
      { offset: 0, quarterTones },
      { offset: 60, quarterTones: 4 },
    ],
  });

test.each<[string, EditCommand, EditCommand, Selection?]>([
  ["another fret", setFret(12), setFret(7)],
  ["another note value", setDuration("eighth"), setDuration("quarter")],
  ["another length of a note", setNoteBeatRhythm({ dots: 1 }), setNoteBeatRhythm({ dots: 0 })],
  ["a shorter note", changeDuration("shorter"), changeDuration("longer")],
  ["a longer note", changeDuration("longer"), changeDuration("shorter")],
  ["two dots", toggleDoubleDot(), toggleDoubleDot()],
  ["a triplet", startTuplet(3, "quarter"), clearTuplets()],
  ["a rest before the note", insertBeat(), deleteBeat()],
  ["a rest behind it", insertBeatAfter(), deleteBeat()],
  ["a new bar", insertBar(), deleteBar()],
  ["a note made a grace note", toggleGrace(), toggleGrace(), cursor(0, 3)],
  ["a grace note made a note", toggleGrace(), toggleGrace(), collapseTo(beforeSecondNote)],
  ["a tie", setTie(true), setTie(false)],
  ["a hammer-on", toggleHammerPull(), toggleHammerPull()],
  ["a technique", togglePalmMute(), togglePalmMute()],
  ["one of several kinds", setVibrato("wide"), setVibrato(null)],
  ["one in the place of another", toggleAccent("tenuto"), toggleAccent("heavy")],
  ["a bend", bend(0), setBend(null)],
  ["a louder note", cycleDynamics(1), cycleDynamics(-1)],
  ["a softer note", cycleDynamics(-1), cycleDynamics(1)],
  ["a level", setDynamics("pp"), setDynamics("f")],
  ["a stroke", setPickStroke("up"), setPickStroke(null)],
  ["a slap", toggleSlap(), toggleSlap()],
  ["a chord's name", setChordName("Am"), setChordName("")],
  [
    "another metre",
    setTimeSignature({ numerator: 3, denominator: 4 }),
    setTimeSignature({ numerator: 4, denominator: 4 }),
  ],
  ["another key", sharps(3), sharps(0)],
  ["the end of a repeat", setRepeatEnd(2), setRepeatEnd(null)],
  ["a simile mark", setSimileMark("simple"), setSimileMark(null), collapseTo(at(1))],
])("%s is taken back to the very song from before", (_, there, back, place = cursor(1, 3)) => {
  const before = withFields(song(notes), {
    "tracks[0].bars[0].voices[0].beats[1].grace": {
      type: "beforeBeat",
      duration: "eighth",
      notes: [{ string: 3, fret: 5 }],
    },
  });
  expect(edited(before, place, [there, back])).toBe(before);
});

test.each<[string, string, readonly EditCommand[], string]>([
  ["two dots after one", "q h.", [toggleDot(), toggleDoubleDot()], "q.. h.."],
  ["dots of all but one", "q. h", [toggleDot(), toggleDot()], "q h"],
  ["a bar behind a deleted one", "w@3:5 | w@3:7", [deleteBar(), insertBar()], "w@3:7 | rw"],
])("%s: no opposite, and not the old song", (_, written, commands, after) => {
  expect(edited(song(written), range(0, 1), commands)).toEqual(song(after));
});

test.each([
  ["cut and pasted", "q@3:1 q@3:2 h@3:3 | w", range(0, 1), true],
  ["copied and pasted", "q@3:1 q@3:2 h@3:3 | w", range(0, 1), false],
  ["cut from before a held note and pasted", "q@3:7 q@3:5~ ~h@3:5 | w", range(0, 1), true],
  ["cut from behind a slide and pasted", "q@3:5+slide=shift q@3:7 h | w", range(1, 2), true],
  [
    "copied from within a triplet and pasted",
    "3(e@3:1 e@3:2 e@3:3) q@3:4 h@3:5",
    { anchor: at(0, 3), focus: at(0, 2) },
    false,
  ],
  [
    "copied from a second voice that is silent in between and pasted",
    "w / h@3:1 h | w | w / w@3:2",
    { anchor: at(0, 0, 0, 1), focus: at(2, 0, 0, 1) },
    false,
  ],
])("beats %s where they were leave the old song", (_, written, place, isCut) => {
  const before = song(written);
  const paste = pasteBeats(extractBeats(before, place)!);
  expect(edited(before, place, isCut ? [clearBeats(), paste] : [paste])).toEqual(before);
});

test.each([
  ["leads to none behind a rest", "w@2:1 | w@3:4", "q@3:9 rq rh | w@3:4"],
  ["leads to the one that follows there", "q@3:1 q@3:4 h", "q@3:9+hammerPullToNext q@3:4 h"],
  ["waits where none does", "w@2:1 | rw", "q@3:9+hammerPullToNext rq rh | rw"],
])("a hammer-on that is copied without its other note %s", (_, there, after) => {
  const copied = "q@3:9+hammerPullToNext q@3:7 h";
  const paste = pasteBeats(extractBeats(song(copied), range(0, 0))!);
  expect(edited(song(`${copied} | ${there}`), collapseTo(at(1)), [paste])).toEqual(
    song(`${copied} | ${after}`),
  );
});

test("what is copied from within a triplet on stays on the beats that it was on", () => {
  const before = song("3(e@3:1 e@3:2 e@3:3) h.@3:4 | q q q q");
  const copied = extractBeats(song("3(e@3:1 e@3:2 e@3:3) q@3:4 h"), range(2, 3))!;
  const after = edited(before, collapseTo(at(1, 2)), [pasteBeats(copied)]);
  expect(after).toEqual(song("3(e@3:1 e@3:2 e@3:3) h.@3:4 | q q 3(re re e@3:3) q@3:4"));
});

test.each([
  ["one that holds too much", `${bar} q@3:6 rq | w@3:7`, "rw | rw", `${bar} q@3:6 rq | w@3:7`],
  [
    "with a second voice that does",
    `w / h | w@3:7 / ${bar} q@3:6`,
    "rw | rw",
    `w / h rh | w@3:7 / ${bar} q@3:6`,
  ],
  ["those of another metre", "3/4 h.@3:1 | h.@3:2", `4/4 ${bar} | ${bar}`, "4/4 h.@3:1 rq | h.@3:2 rq"],
  ["silent ones", "3/4 rw | h.@3:2", "3/4 rh. | 4/4 rw", "3/4 rw | 4/4 h.@3:2 rq"],
  ["a pickup before its bar", "+isAnacrusis q@3:1 | w@3:2", "rw | rw", "rh rq q@3:1 | w@3:2"],
  [
    "a cadenza in free time",
    "+isFreeTime w@3:1 w@3:2 | w",
    "+isFreeTime rw | rw",
    "+isFreeTime w@3:1 w@3:2 | w",
  ],
  ["one without the second voice", "w / h@3:1 h | w", "w / w | w / w", "w / h@3:1 h | w /"],
  ["short ones in their metre", "5/4 q q q | q q q", "w q | w q", "q q q rq rq | q q q rq rq"],
  [
    "longer ones, whose rests give way",
    "6/4 q@3:1 w rq | h.@3:2 rh.",
    "4/4 w | w",
    "4/4 q@3:1 w | h.@3:2 rq",
  ],
  [
    "but one that is exactly as long as several there fills these",
    `${bar} | h.@3:5 q`,
    "2/4 h | h | h | 3/4 h.",
    "2/4 q@3:1 q@3:2 | q@3:3 q@3:4 | h.@3:5 q | 3/4 h.",
  ],
  [
    "unless a triplet crosses the bar line",
    "q 3(q q q) q | w",
    "2/4 h | h | h",
    "2/4 q 3(q q q) q | h~ | ~h",
  ],
])("copied bars stay bars: %s", (_, copied, there, after) => {
  const before = song(`${copied} | ${there} | 4/4 w@3:9`);
  const last = voiceAt(before, at(1))!.beats.length - 1;
  const paste = pasteBeats(extractBeats(before, { anchor: at(0), focus: at(1, last) })!);
  for (const options of [undefined, reflow])
    expect(edited(before, collapseTo(at(2)), [paste], options)).toEqual(
      song(`${copied} | ${after} | 4/4 w@3:9`),
    );
});

test.each([
  ["silences the feet that it lacks", "drums: q@2 q@2 h@2", at(1), "drums: q@2 q@2 h@2 /"],
  [
    "also from the middle of a bar on",
    "drums: q@2 q@2 h@2",
    at(1, 1),
    "drums: q@5 q@2 q@2 q@2 / q@0 rh. | rq rq rh",
  ],
  ["but a part of one doesn't", "drums: q@2 q@2 rh", at(1), "drums: q@2 q@2 q@5 q@5 / q@0 q@0 q@0 q@0"],
  ["nor does a guitar's bar", "q@2:5 q@2:7 h", at(1), "q@2:5 q@2:7 h / q q q q"],
])("a groove of one voice %s", (_, copied, place, after) => {
  const isDrums = copied.startsWith("drums");
  const there = isDrums ? "q@5 q@5 q@5 q@5 / q@0 q@0 q@0 q@0" : "q q q q / q q q q";
  const before = song(`${copied} | ${there}`);
  const paste = pasteBeats(extractBeats(before, range(0, copied.endsWith("rh") ? 1 : 2))!);
  expect(edited(before, collapseTo(place), [paste])).toEqual(
    song(after.replace(/^(drums: )?/, `${copied} | `)),
  );
});

test("a groove of one voice silences the feet that its bar repeats", () => {
  const groove = "h@5 h@5 / h@0 h@0";
  const before = song(`drums: ${groove} | +simileMark=simple rw | h@2 h@2`);
  const paste = pasteBeats(extractBeats(before, { anchor: at(2), focus: at(2, 1) })!);
  expect(edited(before, collapseTo(at(1)), [paste])).toEqual(song(`drums: ${groove} | h@2 h@2 | h@2 h@2`));
});

test.each([
  ["with the music behind it", "3/4 rh rq | h.@3:1", at(0, 1), at(1), "4/4 rh rq rq | h.@3:1 rq"],
  ["and before it", "3/4 h.@3:1 | rh rq", at(0), at(1), "4/4 h.@3:1 rq | rh rq rq"],
  ["by a click on its rest", "3/4 w | rh rq", at(1), at(1), "4/4 rh rq rq | w"],
  ["where it holds no beats", "3/4 w |", at(1), at(1), "4/4 rw | w"],
])("a silent bar is copied whole %s", (_, copied, anchor, focus, after) => {
  const before = song(`${copied} | 4/4 w | w`);
  const paste = pasteBeats(extractBeats(before, { anchor, focus })!);
  expect(edited(before, collapseTo(at(2)), [paste])).toEqual(song(`${copied} | ${after}`));
});

test("a copied bar that isn't full keeps its length", () => {
  const before = song("q@3:1 q@3:2 | w@3:3 | w | w");
  const copied = extractBeats(before, { anchor: at(0), focus: at(1) })!;
  const after = edited(before, { anchor: at(2), focus: at(2) }, [pasteBeats(copied)]);
  expect(after).toEqual(song("q@3:1 q@3:2 | w@3:3 | q@3:1 q@3:2 rh | w@3:3"));
});

test.each([
  ["with all their voices", "w | w", at(1), "q q q q / h@3:1 h | w"],
  ["from the middle of a bar on", "h h | w", at(1, 1), "h q q / rh h@3:1 | q q rh / h@1:0 rh"],
  ["over what is there", "h h / w@3:9 | w", at(1, 1), "h q q / h@3:9 h@3:1 | q q rh / h@1:0 rh"],
])("whole bars are copied %s", (_, others, place, after) => {
  const copied = "q q q q / h@3:1 h@1:0";
  const before = song(`${copied} | ${others}`);
  const payload = extractBeats(before, { anchor: at(0), focus: at(0, 3) })!;
  expect(edited(before, collapseTo(place), [pasteBeats(payload)])).toEqual(song(`${copied} | ${after}`));
});

const partOfBar = "q@5 q@5 h@5 / w@0";

test.each([
  ["with its feet", "h@5 h@5 / h@0 h@0", at(2), "h@5 h@5 / h@0 h@0 | q@5 q@5 q@2 q@2 / q@1 q@1 q@1 q@1"],
  ["and silences those that it lacks", "w@5", at(2), "w@5 / | q@5 q@5 q@2 q@2 / q@1 q@1 q@1 q@1"],
  [
    "also from the middle of a bar on",
    "h@5 h@5 / h@0 h@0",
    at(2, 1),
    "q@2 h@5 q@5 / q@1 h@0 q@0 | rq q@5 q@5 q@2 / rq q@1 q@1 q@1",
  ],
])("a groove up to the middle of its second bar brings the first %s", (_, groove, place, after) => {
  const old = "q@2 q@2 q@2 q@2 / q@1 q@1 q@1 q@1";
  const copied = `drums: ${groove} | ${partOfBar}`;
  const before = song(`${copied} | ${old} | ${old}`);
  const payload = extractBeats(before, { anchor: at(0), focus: at(1, 1) })!;
  expect(edited(before, collapseTo(place), [pasteBeats(payload)])).toEqual(song(`${copied} | ${after}`));
});

test("from the second voice, whole bars leave the notes of the first alone", () => {
  const copied = "q q q q / h@3:1 h@1:0";
  const repeat = "+simileMark=simple rw";
  const before = song(`${copied} | rw / rw | w@3:5 / rw | ${repeat}`);
  const payload = extractBeats(before, { anchor: at(0), focus: at(0, 3) })!;
  const pastedAt = (barIndex: number) =>
    edited(before, collapseTo({ ...at(barIndex), voiceIndex: 1 }), [pasteBeats(payload)]);
  expect(pastedAt(1)).toEqual(song(`${copied} | ${copied} | w@3:5 / rw | ${repeat}`));
  expect(pastedAt(2)).toEqual(song(`${copied} | rw / rw | w@3:5 / h@3:1 h@1:0 | ${repeat}`));
  expect(pastedAt(3)).toEqual(song(`${copied} | rw / rw | w@3:5 / rw | w@3:5 / h@3:1 h@1:0`));
});

test("a bar that repeats another is copied with the music that it plays", () => {
  const before = song("q@3:1 q@3:2 h@3:3 | +simileMark=simple rw | h h | w | w");
  const copied = extractBeats(before, { anchor: at(0), focus: at(2, 1) })!;
  const verse = "q@3:1 q@3:2 h@3:3";
  expect(edited(before, collapseTo(at(3)), [pasteBeats(copied)])).toEqual(
    song(`${verse} | +simileMark=simple rw | h h | ${verse} | ${verse} | h h`),
  );
});

test("whole bars are cut with all their voices, a part of a bar or a further voice alone", () => {
  const written = "q q q q / h@3:1 h";
  const lower = { anchor: at(0, 0, 0, 1), focus: at(0, 1, 0, 1) };
  expect(edited(song(written), lower, [clearBeats()])).toEqual(song("q q q q / rh rh"));
  expect(extractBeats(song(written), lower)?.bars?.[0]?.voices[0]).toEqual([]);
  expect(edited(song(written), range(0, 3), [clearBeats()])).toEqual(song("rq rq rq rq / rh rh"));
  expect(edited(song(written), range(0, 2), [clearBeats()])).toEqual(song("rq rq rq q / h@3:1 h"));
  const untilNextBar = { anchor: at(0), focus: at(1, 2) };
  expect(edited(song(`${written} | ${written}`), untilNextBar, [clearBeats()])).toEqual(
    song("rq rq rq rq / rh rh | rq rq rq q / h@3:1 h"),
  );
});

test.each<[string, string, Selection, EditCommand, string]>([
  ["a tie", "q@3:5 q@3:5 q@3:5 q@3:5", range(2, 3), toggleTie(), "q@3:5 q@3:5 q@3:5~ ~q@3:5"],
  ["a hammer-on", "q@3:5 q@3:7 h@3:9", range(0, 1), toggleHammerPull(), "q@3:5+hammerPullToNext q@3:7 h@3:9"],
])("%s joins the selected notes only", (_, written, place, command, joined) => {
  expect(edited(song(written), place, [command])).toEqual(song(joined));
});

test("notes with others between them are not tied", () => {
  const arpeggio = song("q@3:5 q@2:7 q@3:5 q@2:7");
  const store = opened(arpeggio, range(0, 3));
  store.apply(toggleTie());
  expect(store.getState().model).toEqual(arpeggio);
});

test.each([
  ["tie", "w@3:5~ | ~w@3:5", 5, "w@3:5 | w@3:5 | w@3:5"],
  ["slide", "w@3:5+slide=legato | w@3:7", 7, "w@3:5 | w@3:7 | w@3:7"],
])("a note written between two takes over no %s of theirs", (_, written, fret, after) => {
  expect(edited(song(written), cursor(0, 3), [insertBar(), setFret(fret, "whole")])).toEqual(song(after));
});

const chord = { name: "Am", firstFret: 1, strings: [0, 1, 2, 2, 0, -1] };

test.each<[string, string, object, readonly EditCommand[]]>([
  [
    "a tie taken back leaves a note its trill",
    "notes[0].trill",
    { fret: 9, speed: "sixteenth" },
    [toggleTie(), toggleTie()],
  ],
  [
    "a chord that gets its old name back has its diagram again",
    "chord",
    chord,
    [setChordName("C"), setChordName("Am")],
  ],
])("%s", (_, field, value, commands) => {
  const before = withFields(song("q@3:5 h.@3:7"), {
    [`tracks[0].bars[0].voices[0].beats[1].${field}`]: value,
  });
  expect(edited(before, cursor(1, 3), commands)).toEqual(before);
});

test("another time signature and back leaves tempo changes where they were", () => {
  const tempoChanges = [0.5, 0.75].map((position) => ({ position, bpm: 100 }));
  const before = withFields(song("w | w"), { "masterBars[0].tempoChanges": tempoChanges });
  const to = (numerator: number) => setTimeSignature({ numerator, denominator: 4 });
  expect(edited(before, cursor(0), [to(2), to(4)])).toEqual(before);
});

test("a rest from a file gives its time like any other", () => {
  const imported = withFields(song("q@3:1 rq h@3:3"), {
    "tracks[0].bars[0].voices[0].beats[1].computedBeamDirection": "up",
  });
  expect(edited(imported, cursor(0), [longer])).toEqual(song("h@3:1 h@3:3"));
});

test("with reflow, all strokes of a groove move by as much as was inserted", () => {
  const after = edited(song("drums: h@0 h@1 | h@2 h@3"), cursor(0), [insertBeat("quarter")], reflow);
  const { bars } = song("drums: rq h@0 q@1 | rq h@2 q@3").tracks[0]!;
  expect(after.tracks[0]!.bars.slice(0, 2)).toEqual(bars);
});

function edited(
  before: SongModel,
  place: Selection,
  commands: readonly EditCommand[],
  options?: typeof reflow,
) {
  const store = opened(before, place);
  for (const command of commands) expect(store.apply(command, 0, options && { reflow: options })).toBe(true);
  return store.getState().model;
}

function opened(before: SongModel, place: Selection) {
  const store = createScoreStore(createPlaybackStore());
  store.replaceDocument(before);
  store.setSelection(place);
  return store;
}
