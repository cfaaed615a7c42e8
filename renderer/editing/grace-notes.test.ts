import {
  type BeatModel,
  type CursorPosition,
  collapseTo,
  type EditCommand,
  type GraceModel,
  type GraceNoteModel,
  getBeat,
  getGrace,
  graceDurationFor,
} from "@quavrelle/model";
import { at, song, withFields } from "@quavrelle/model/testing";
import { expect, test } from "vitest";
import { changeDuration, toggleDot, toggleRest } from "./beats.ts";
import {
  addGrace,
  convertBeatToGrace,
  convertGraceToBeat,
  removeGrace,
  setGraceBend,
  setGraceDead,
  setGraceFret,
  setGracePitch,
  setGraceTransition,
  setGraceType,
  toggleGrace,
} from "./grace-notes.ts";
import { deleteNote, setFret } from "./notes.ts";
import { cycleSlide, toggleHammerPull } from "./techniques.ts";
import { edited } from "./testing/edited.ts";
import { startTuplet } from "./tuplets.ts";

/** A group with one note in each step. */
const group = (first: GraceNoteModel, ...others: readonly GraceNoteModel[]): GraceModel => ({
  type: "beforeBeat",
  duration: graceDurationFor(1 + others.length),
  notes: [first],
  ...(others.length > 0 && { run: others.map((note) => ({ notes: [note] })) }),
});

const sixteenth = (note: GraceNoteModel): GraceModel => ({ ...group(note), duration: "sixteenth" });

const withGrace = (written: string, grace: GraceModel, barIndex = 0, beatIndex = 0) =>
  withFields(song(written), { [`tracks[0].bars[${barIndex}].voices[0].beats[${beatIndex}].grace`]: grace });

const onGrace = (graceIndex?: number, string = 1): CursorPosition => ({
  ...at(0),
  string,
  isGrace: true,
  ...(graceIndex && { graceIndex }),
});

const beats = (model: ReturnType<typeof song> | undefined, barIndex = 0): readonly BeatModel[] =>
  model?.tracks[0]?.bars[barIndex]?.voices[0]?.beats ?? [];

const low = { string: 2, fret: 5 };
const third = { string: 3, fret: 2 };
const fourth = { string: 4, fret: 2 };
const bend = { type: "bend", points: [{ offset: 0, quarterTones: 2 }] } as const;

test("a grace note is added on the cursor's string, and the cursor goes there", () => {
  const result = edited(song("q@3:5"), { ...at(0), string: 3 }, addGrace());
  expect(beats(result?.model)[0]?.grace).toEqual({
    type: "beforeBeat",
    duration: "sixteenth",
    notes: [{ string: 3, fret: 0 }],
  });
  expect(result?.selection.focus).toEqual(onGrace(0, 3));
  for (const written of ["rq", "piano: q"]) expect(edited(song(written), at(0), addGrace())).toBeNull();
  expect(edited(withGrace("q", group(low)), at(0), addGrace())).toBeNull();
});

test.each<[string, GraceNoteModel, CursorPosition, EditCommand, GraceNoteModel | null]>([
  [
    "a fret on another string",
    { ...low, hammerPullToNext: true, isDead: true },
    onGrace(0, 3),
    setFret(7),
    { string: 3, fret: 7, hammerPullToNext: true },
  ],
  ["the same fret", low, onGrace(0, 2), setFret(5), null],
  ["no fret 41", low, onGrace(0, 2), setFret(41), null],
  [
    "a hammer-on instead of a slide",
    { ...low, slide: { out: "legato" }, isDead: true },
    onGrace(),
    setGraceTransition("hammer"),
    { ...low, hammerPullToNext: true, isDead: true },
  ],
  ["no connection to remove", low, onGrace(), setGraceTransition("none"), null],
  ["a dead note", low, onGrace(), setGraceDead(true), { ...low, isDead: true }],
  ["a bend", low, onGrace(), setGraceBend(bend), { ...low, bend }],
  ["a straight note", { ...low, bend }, onGrace(), setGraceBend(null), low],
  ["no bend to remove", low, onGrace(), setGraceBend(null), null],
  ["no key on a string", low, onGrace(), setGracePitch(5, 0), null],
  ["nothing off the grace note", low, at(0), setGraceDead(true), null],
])("a grace note gets %s", (_, before, focus, command, after) => {
  const model = edited(withGrace("q", group(before)), focus, command)?.model ?? null;
  expect(model).toStrictEqual(after && withGrace("q", group(after)));
});

test.each<[string, number, EditCommand, readonly GraceNoteModel[] | null]>([
  ["the one on the cursor's string", 3, setFret(4), [low, { string: 3, fret: 4 }]],
  ["the first, from a string without one", 1, setGraceDead(true), [{ ...low, isDead: true }, third]],
  ["the one on the string that is named", 3, setGraceFret(9, 2), [{ string: 2, fret: 9 }, third]],
])("of a grace chord is changed %s; the others stay", (_, string, command, after) => {
  const before = withGrace("q", { ...group(low), notes: [low, third] });
  const [beat] = beats(edited(before, onGrace(0, string), command)?.model);
  expect(beat?.grace?.notes).toEqual(after);
});

test("two grace notes never get one key", () => {
  const keys: GraceModel = {
    ...group({ octave: 5, tone: 2 }),
    notes: [
      { octave: 5, tone: 2 },
      { octave: 5, tone: 4 },
    ],
  };
  expect(edited(withGrace("piano: q", keys), onGrace(), setGracePitch(5, 4))).toBeNull();
});

test("grace notes of a piano can be bent and moved", () => {
  const key: GraceNoteModel = { octave: 5, tone: 2 };
  const bent = edited(withGrace("piano: q", group(key)), onGrace(), setGraceBend(bend))!;
  expect(bent.model).toStrictEqual(withGrace("piano: q", group({ ...key, bend })));
  const moved = setGracePitch(5, 4)(bent);
  expect(moved?.model).toStrictEqual(withGrace("piano: q", group({ octave: 5, tone: 4 })));
});

test("grace notes fall on the beat", () => {
  const onBeat = edited(withGrace("q", group(low)), onGrace(), setGraceType("onBeat"))!;
  expect(beats(onBeat.model)[0]?.grace?.type).toBe("onBeat");
  expect(setGraceType("onBeat")(onBeat)).toBeNull();
});

test.each<[string, GraceModel, number, EditCommand, GraceModel | undefined, CursorPosition]>([
  ["a middle one", group(low, third, fourth), 1, deleteNote(), group(low, fourth), onGrace(1)],
  ["the last one", group(low, third), 1, deleteNote(), group(low), onGrace()],
  ["the only one", group(low), 0, deleteNote(), undefined, at(0)],
  ["all", group(low, third), 1, removeGrace(), undefined, at(0)],
])("grace notes are deleted: %s", (_, before, step, command, after, focus) => {
  const result = edited(withGrace("q", before), onGrace(step), command);
  expect(beats(result?.model)[0]?.grace).toEqual(after);
  expect(result?.selection).toEqual(collapseTo(focus));
});

test.each([
  ["a quarter before a plain note", "q@2:5 h", withGrace("rq h", sixteenth(low), 0, 1)],
  ["an eighth before a plain note", "e@2:5 h", withGrace("re h", group(low), 0, 1)],
  ["across the bar line", "q@2:5 | h", withGrace("rq | h", sixteenth(low), 1)],
])("a note becomes a grace note, leaves its time: %s", (_, written, after) => {
  const string = { ...at(0), string: 2 };
  const result = edited(song(written), string, toggleGrace())!;
  expect(result.model).toEqual(after);
  expect(result.selection.focus).toMatchObject({ string: 2, isGrace: true });
});

test("notes become a run of grace notes, the last one first", () => {
  const written = "q@3:2 q@2:5 h";
  const first = edited(song(written), { ...at(0, 1), string: 2 }, toggleGrace())!;
  const both = toggleGrace()({ ...first, selection: collapseTo({ ...at(0), string: 3 }) })!;
  expect(both.model).toEqual(withGrace("rq rq h", group(third, low), 0, 2));
});

test.each([
  ["a bar", "q e@1 q@1 h | w", "q q@1 h | w"],
  ["a bar and its triplet", "3(e e@1 e@1 e) h. | w", "3(e e@1 e) h. | w"],
  ["a bar, but not its triplet,", "3(e e@1 e@1) h. q | w", "3(e re e@1) h. q | w"],
  ["a triplet, but not its bar,", "3(e e@1 e@1 e) h | w", "3(e re e@1 e) h | w"],
])("a flam leaves a rest unless %s was too long by its stroke", (_, written, after) => {
  const stroke = { ...at(0, 1), string: 0 };
  const { model, selection } = edited(song(`drums: ${written}`), stroke, toggleGrace())!;
  const { focus } = selection;
  expect(getGrace(model, focus)?.notes).toEqual([{ articulation: 1 }]);
  expect(edited(model, focus, removeGrace())?.model).toEqual(song(`drums: ${after}`));
});

test.each([
  ["alone", "e@2:5 q", "q"],
  ["with another part that begins later", "e@2:5 q\nbass: re q", "q\nbass: q"],
  ["unless another part begins with it", "e@2:5 q\nbass: q.", "re q\nbass: q."],
])("an upbeat doesn't begin with the silence that a grace note leaves: %s", (_, written, after) => {
  const { model, selection } = edited(
    song(`+isAnacrusis ${written}`),
    { ...at(0), string: 2 },
    toggleGrace(),
  )!;
  expect(edited(model, selection.focus, removeGrace())?.model).toEqual(song(`+isAnacrusis ${after}`));
});

test.each([
  ["a chord", "q@1:0,2:5 h"],
  ["a rest", "rq h"],
  ["a note before a rest", "q rh"],
  ["the last note", "q"],
  ["one before a silent bar", "q | | q"],
  ["one before a bar that repeats others", "q | +simileMark=simple q"],
])("not made a grace note: %s", (_, written) =>
  expect(edited(song(written), at(0), convertBeatToGrace())).toBeNull(),
);

test("a grace note becomes a beat before its own", () => {
  const before = withGrace("h", group(third, { ...low, isDead: true, bend }));
  const result = edited(before, onGrace(1), convertGraceToBeat());
  expect(result?.model).toEqual(withGrace("s@2:5 h@1:0", group(third), 0, 1));
  expect(result?.selection).toEqual(collapseTo({ ...at(0), string: 2 }));
});

test.each<[string, string, CursorPosition, string]>([
  ["in their bar", "rq h", at(0, 1), "re e@2:5 h"],
  ["at the end of a full one", "h rh | h h", at(1), "h rq re e@2:5 | h h"],
  ["but not in one that is short", "rh | h", at(1), "rh | e@2:5 h"],
  ["nor for another metre", "3/4 rw | h.", at(1), "3/4 rw | e@2:5 h."],
])("a rest before them gives the time that they need %s", (_, written, place, after) => {
  const before = withGrace(written, group(low), place.barIndex, place.beatIndex);
  const result = edited(before, { ...place, string: 2, isGrace: true }, convertGraceToBeat());
  expect(result?.model).toEqual(song(after));
  expect(getBeat(result!.model, result!.selection.focus)?.notes).toEqual([low]);
});

test.each<[string, readonly EditCommand[], object | null]>([
  ["hammered on", [toggleHammerPull()], { hammerPullToNext: true }],
  ["and not any more", [toggleHammerPull(), toggleHammerPull()], {}],
  ["slid into its note", [cycleSlide(), cycleSlide()], { slide: { out: "legato" } }],
  ["not dotted, as its beat isn't", [toggleDot()], null],
  ["not made longer", [changeDuration("longer")], null],
  ["not made a rest", [toggleRest()], null],
  ["not made a triplet", [startTuplet(3, "eighth")], null],
])("with the keys a grace note is %s", (_, commands, changed) =>
  expect(edited(withGrace("q", group(low)), onGrace(), ...commands)?.model ?? null).toEqual(
    changed && withGrace("q", group({ ...low, ...changed })),
  ),
);

test("two grace notes of one string make one note", () => {
  const before = withGrace("h", { ...group(low), notes: [low, { string: 2, fret: 7 }, third] });
  const [beat] = beats(edited(before, onGrace(), convertGraceToBeat())?.model);
  expect(beat?.notes).toEqual([low, third]);
});
