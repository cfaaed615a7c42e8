import {
  type CursorPosition,
  collapseTo,
  type EditCommand,
  type Selection,
  type Whammy,
} from "@quavrelle/model";
import { at, song, withFields } from "@quavrelle/model/testing";
import { expect, test } from "vitest";
import { setTimeSignature } from "./bars.ts";
import {
  changeBarre,
  changeDuration,
  changeStrum,
  cycleDynamics,
  deleteBeat,
  insertBeat,
  insertBeatAfter,
  setBarre,
  setBeatText,
  setChordName,
  setCrescendo,
  setDuration,
  setDynamics,
  setLyrics,
  setNoteBeatRhythm,
  setRest,
  setTremolo,
  setTuplet,
  setWhammy,
  toggleDot,
  toggleDoubleDot,
  toggleRest,
  toggleSlap,
  whammyEditorTarget,
} from "./beats.ts";
import { setFret } from "./notes.ts";
import { cursor, edited, range } from "./testing/edited.ts";

test.each<[string, string, Selection, EditCommand, string | null]>([
  ["longer values end at the whole note", "w h", range(0, 1), changeDuration("longer"), "w w"],
  ["nothing is longer than a whole note", "w w", range(0, 1), changeDuration("longer"), null],
  ["a shorter note keeps its dot and tuplet", "3(q. q)", cursor(0), changeDuration("shorter"), "3(e. q)"],
  ["a value is given to the whole range", "q h re", range(0, 2), setDuration("half"), "h h rh"],
  ["dots go when all have them", "q. h.", range(0, 1), toggleDot(), "q h"],
  ["dots come when one lacks them", "q. h e..", range(0, 2), toggleDot(), "q. h. e."],
  ["two dots are not one", "q.", cursor(0), toggleDoubleDot(), "q.."],
  ["a triplet", "e e q", range(0, 1), setTuplet(3), "3(e e) q"],
  ["twelve in the time of eight", "e", cursor(0), setTuplet(12), "12(e)"],
  ["no tuplet of four", "e", cursor(0), setTuplet(4), null],
  ["plain notes again", "3(e e) q", range(0, 2), setTuplet(null), "e e q"],
  ["plain notes stay", "e", cursor(0), setTuplet(null), null],
  ["a note's dot alone", "q.", cursor(0), setNoteBeatRhythm({ dots: 0 }), "q"],
  ["a note's value alone", "q.", cursor(0), setNoteBeatRhythm({ duration: "half" }), "h."],
  ["not for rests", "rq.", cursor(0), setNoteBeatRhythm({ dots: 0 }), null],
])("%s", (_, before, selection, command, after) =>
  expect(edited(before, selection, command)?.model ?? null).toStrictEqual(after && song(after)),
);

test.each<[string, string, EditCommand, string | null]>([
  ["all but the notes stays", "q.+dynamics=pp", toggleRest(), "rq.+dynamics=pp"],
  ["a rest stays one", "rq", toggleRest(), null],
  ["a note becomes a rest of its own length", "q", setRest("half", 1), "rq"],
  ["a rest gets another length", "rq.", setRest("half"), "rh."],
  ["and other dots", "rq.", setRest("quarter", 0), "rq"],
  ["a rest of that length stays", "rq.", setRest("quarter", 1), null],
])("rests: %s", (_, before, command, after) =>
  expect(edited(before, cursor(0), command)?.model ?? null).toStrictEqual(after && song(after)),
);

test.each<[string, string, Selection, EditCommand, string | null, number]>([
  ["before the cursor, as long as its beat", "q e", cursor(1), insertBeat(), "q re e", 1],
  ["of a given length", "q e", cursor(0), insertBeat("half"), "rh q e", 0],
  ["behind the cursor, which follows", "q e", cursor(0), insertBeatAfter(), "q rq e", 1],
  ["at the end", "q e", cursor(1), insertBeatAfter("half"), "q e rh", 2],
  [
    "with the dots and the tuplet of its neighbour",
    "3(q. e)",
    cursor(0),
    insertBeatAfter(),
    "3(q. rq. e)",
    1,
  ],
  ["before a selection, which stays with its notes", "q e s", range(1, 2), insertBeat(), "q re e s", 3],
  ["before a whole tuplet", "3(e e e e e e)", cursor(3), insertBeat(), "3(e e e) re 3(e e e)", 3],
  ["or behind one", "3(e e e) q", cursor(2), insertBeatAfter(), "3(e e e) re q", 3],
  ["of unequal notes, too", "q 3(s s s e.)", cursor(1), insertBeat(), "q rs 3(s s s e.)", 1],
  ["within one", "3(e s s e)", cursor(2), insertBeat(), "3(e s rs s e)", 2],
  ["where one lacks its first note", "3(e e) 3(e e e)", cursor(0), insertBeat(), "3(re e e e e e)", 0],
])("a rest is inserted: %s", (_, before, selection, command, after, beatIndex) => {
  const result = edited(before, selection, command);
  expect(result?.model).toStrictEqual(after && song(after));
  expect(result?.selection.focus).toEqual(at(0, beatIndex));
});

test("a rest is inserted: a voice without beats gets a quarter", () => {
  const emptyVoice: Selection = { anchor: at(0, 0, 0, 1), focus: at(0, 0, 0, 1) };
  for (const text of ["w /", "w"])
    expect(edited(text, emptyVoice, insertBeat())?.model).toStrictEqual(song("w / rq"));
});

test.each<[string, string, Selection, string | null, ReturnType<typeof at>]>([
  ["some of a bar", "w | q e h s", { anchor: at(1, 2), focus: at(1, 3) }, "w | q e", at(1, 1)],
  ["the first", "q e h", cursor(0), "e h", at(0, 0)],
  ["a whole bar leaves a rest as long as its first beat", "3(e. e) q", range(0, 2), "3(re.)", at(0, 0)],
  ["a lone rest stays", "rw", cursor(0), null, at(0, 0)],
  ["across bars", "q h | w | rw | e q h", { anchor: at(3, 1), focus: at(0, 1) }, "q | rw | rw | h", at(0, 0)],
])("beats are deleted: %s", (_, before, selection, after, focus) => {
  const result = edited(before, selection, deleteBeat());
  expect(result?.model ?? null).toStrictEqual(after && song(after));
  if (result) expect(result.selection).toEqual({ anchor: focus, focus });
});

test.each([
  ["the next rest", "q rq re re", 1, at(0, 1)],
  ["a rest before it", "q rq rq | rw", 2, at(0, 1)],
  ["the next beat, also in another bar", "q rq | q q", 1, at(1)],
  ["a note before it at the end of the song", "q q rh", 2, at(0, 1)],
  ["and also where the voice pauses for a bar", "q rq | | q", 1, at(0)],
])("from a deleted rest the cursor goes to %s", (_, before, beatIndex, focus) =>
  expect(edited(before, at(0, beatIndex), deleteBeat())?.selection.focus).toEqual(focus),
);

test.each<[string, string, Selection, EditCommand, string | null]>([
  ["forte is how it starts", "q", cursor(0), setDynamics("f"), null],
  ["forte again", "q+dynamics=pp q", range(0, 1), setDynamics("f"), "q q"],
  ["each a level louder", "q q+dynamics=mf", range(0, 1), cycleDynamics(1), "q+dynamics=ff q"],
  ["each a level softer", "q+dynamics=ff q", range(0, 1), cycleDynamics(-1), "q q+dynamics=mf"],
  ["nothing is softer", "q+dynamics=ppp", cursor(0), cycleDynamics(-1), null],
  ["slap for all", "q+slap q", range(0, 1), toggleSlap(), "q+slap q+slap"],
  ["slap for none", "q+slap q+slap", range(0, 1), toggleSlap(), "q q"],
  ["a hairpin goes", "q+crescendo=crescendo q", range(0, 1), setCrescendo(null), "q q"],
  ["tremolo", "q q", range(0, 1), setTremolo("eighth"), "q+tremoloPicking=eighth q+tremoloPicking=eighth"],
  ["no tremolo from beyond the last beat", "q q", range(0, 5), setTremolo("eighth"), null],
  ["text without its blanks", "q q", range(0, 1), setBeatText(" loud "), "q q+text=loud"],
  ["blank text is none", "q", cursor(0), setBeatText("   "), null],
])("%s", (_, before, selection, command, after) =>
  expect(edited(before, selection, command)?.model ?? null).toStrictEqual(after && song(after)),
);

/** What the command makes of a beat with these fields: its new fields, or null when it does not apply. */
function beatAfter(fields: Readonly<Record<string, unknown>>, command: EditCommand) {
  const path = "tracks[0].bars[0].voices[0].beats[0]";
  const entries = Object.entries(fields).map(([name, value]) => [`${path}.${name}`, value]);
  const model = withFields(song("q"), Object.fromEntries(entries));
  return command({ model, selection: cursor(0) })?.model.tracks[0]?.bars[0]?.voices[0]?.beats[0] ?? null;
}

const diagram = { name: "Am", strings: [0, 1, 2, 2, 0, -1] };
const whammy = (...points: readonly (readonly [number, number])[]): Whammy => ({
  type: "custom",
  points: points.map(([offset, value]) => ({ offset, value })),
});

test.each<[string, Readonly<Record<string, unknown>>, EditCommand, object | null]>([
  [
    "another chord goes without the diagram",
    { chord: diagram },
    setChordName(" C "),
    { chord: { name: "C" } },
  ],
  [
    "another spelling keeps it",
    { chord: { ...diagram, name: "F#m7/C#" } },
    setChordName("G♭min7/D♭"),
    { chord: { ...diagram, name: "G♭min7/D♭" } },
  ],
  [
    "a sign in brackets is not that of the root",
    { chord: { ...diagram, name: "Ab5" } },
    setChordName("A(b5)"),
    { chord: { name: "A(b5)" } },
  ],
  ["a chord of a name", {}, setChordName("C"), { chord: { name: "C" } }],
  ["the same name", { chord: diagram }, setChordName("Am "), null],
  ["lyrics", {}, setLyrics(["", "la"]), { lyrics: ["", "la"] }],
  ["the same lyrics", { lyrics: ["la"] }, setLyrics(["la"]), null],
  ["a full barre has no shape", {}, setBarre({ fret: 40, shape: "full" }), { barre: { fret: 40 } }],
  [
    "a half one from a full one",
    { barre: { fret: 2 } },
    setBarre({ fret: 2, shape: "half" }),
    { barre: { fret: 2, shape: "half" } },
  ],
  ["no barre beyond the neck", {}, setBarre({ fret: 41 }), null],
  ["no barre between frets", {}, setBarre({ fret: 2.5 }), null],
  ["the whammy bar's end", {}, setWhammy(whammy([60, -32])), { whammy: whammy([60, -32]) }],
  ["not back in time", {}, setWhammy(whammy([0, 0], [30, 4], [20, 0])), null],
  ["not beyond the beat", {}, setWhammy(whammy([61, 0])), null],
  ["not beyond its reach", {}, setWhammy(whammy([0, 33])), null],
  ["not without points", {}, setWhammy(whammy()), null],
  ["the same curve", { whammy: whammy([0, 4]) }, setWhammy(whammy([0, 4])), null],
])("%s", (_, fields, command, changed) =>
  expect(beatAfter(fields, command)).toEqual(changed && expect.objectContaining(changed)),
);

test.each([
  ["the same strings", "q", diagram],
  ["other strings", "bass: q", {}],
])("a typed chord has the diagram that a track with %s knows", (_, track, known) => {
  const model = withFields(song(`${track}\nq`), { "tracks[0].bars[0].voices[0].beats[0].chord": diagram });
  const selection = collapseTo({ ...at(0), trackIndex: 1 });
  const { chord } = setChordName("A-")({ model, selection })!.model.tracks[1]!.bars[0]!.voices[0]!.beats[0]!;
  expect(chord).toEqual({ ...known, name: "A-" });
});

test.each([
  ["chord", { chord: diagram }, setChordName(" ")],
  ["lyrics", { lyrics: ["la"] }, setLyrics(["", ""])],
  ["whammy", { isRest: true, notes: [], whammy: whammy([0, 4]) }, setWhammy(null)],
])("no %s any more", (field, fields, command) =>
  expect(beatAfter(fields, command)).not.toHaveProperty(field),
);

test("rests are not whammied, and each beat has a curve of its own", () => {
  const result = edited("q rq q", range(0, 2), setWhammy(whammy([0, 4])));
  const [first, rest, last] = result!.model.tracks[0]!.bars[0]!.voices[0]!.beats;
  expect(rest).not.toHaveProperty("whammy");
  expect(last?.whammy).toEqual(first?.whammy);
  expect(last?.whammy).not.toBe(first?.whammy);
});

test("the whammy bar editor edits the selected beats but rests", () => {
  const bar = whammy([0, 4]);
  const one = setWhammy(bar)({ model: song("q rq q"), selection: cursor(0) })!.model;
  const all = setWhammy(bar)({ model: one, selection: range(0, 2) })!.model;
  expect(whammyEditorTarget(one, range(0, 2))).toEqual({ count: 2, common: null, hasAny: true });
  expect(whammyEditorTarget(all, range(0, 2))).toEqual({ count: 2, common: bar, hasAny: true });
  expect(whammyEditorTarget(one, cursor(1))).toBeNull();
});

test("one half of a barre or strum changes where there is one", () => {
  const model = withFields(song("q rq q"), {
    "tracks[0].bars[0].voices[0].beats[0].barre": { fret: 2, shape: "half" },
    "tracks[0].bars[0].voices[0].beats[0].strum": { direction: "up", speed: "fast" },
  });
  const changed = edited(model, range(0, 2), changeBarre({ fret: 5 }), changeStrum({ speed: "slow" }));
  expect(changed?.model).toEqual(
    withFields(song("q rq q"), {
      "tracks[0].bars[0].voices[0].beats[0].barre": { fret: 5, shape: "half" },
      "tracks[0].bars[0].voices[0].beats[0].strum": { direction: "up", speed: "slow" },
    }),
  );
});

test("a left hand that goes with a soft right one can be loud, and softer from there", () => {
  const soft = "piano: h+dynamics=p\nstaff: ";
  const left = { anchor: at(0, 0, 1), focus: at(0, 1, 1) };
  const loud = edited(`${soft} q q`, left, setDynamics("f"))!;
  expect(loud.model).toEqual(song(`${soft} q+dynamics=f q`));
  expect(edited(`${soft} q q`, left, cycleDynamics(1))!.model).toEqual(
    song(`${soft} q+dynamics=mp q+dynamics=mp`),
  );
  expect(setDynamics("f")(loud)).toBeNull();
});

const waltz = { numerator: 3, denominator: 4 };

test.each<[string, string, CursorPosition, readonly EditCommand[], string]>([
  [
    "however long that gets",
    "q+dynamics=p rh",
    at(0, 1),
    [cycleDynamics(1), cycleDynamics(1), setDuration("quarter")],
    "q+dynamics=p q+dynamics=mf",
  ],
  ["also *f* after a softer one", "h+dynamics=p rh", at(0, 1), [setDynamics("f")], "h+dynamics=p h"],
  ["in whatever metre", "rw", at(0), [setDynamics("p"), setTimeSignature(waltz)], "3/4 h+dynamics=p rq"],
  ["and beside one", "w+dynamics=p / rw", at(0, 0, 0, 1), [setDynamics("f")], "w+dynamics=p / w+dynamics=f"],
])("a level chosen at a rest is that of the next note there, %s", (_, before, place, commands, after) =>
  expect(edited(before, place, ...commands, setFret(0))!.model).toEqual(song(after)),
);
