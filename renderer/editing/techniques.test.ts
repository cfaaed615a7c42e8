import {
  type Bend,
  collapseTo,
  type EditCommand,
  getBeat,
  type NoteModel,
  type Selection,
  type SongModel,
} from "@quavrelle/model";
import { at, song, withFields } from "@quavrelle/model/testing";
import { expect, test } from "vitest";
import { setFret } from "./notes.ts";
import {
  bendEditorTarget,
  changeTrill,
  cycleHarmonic,
  cycleOrnament,
  cycleSlide,
  setBend,
  setChordAccent,
  setFingering,
  setNoteFlagEffect,
  setSlideOut,
  setTrill,
  setVibrato,
  toggleAccent,
  toggleHammerPull,
  togglePalmMute,
  toggleTapping,
  toggleVibrato,
} from "./techniques.ts";
import { cursor, edited, range } from "./testing/edited.ts";
import { toggleTie } from "./ties.ts";

const tie = "q+tiedToPrevious";

test.each<[string, string, Selection, EditCommand, string | null]>([
  [
    "all repeated notes are tied, as one was not",
    `q ${tie} q q@1:7`,
    range(0, 3),
    toggleTie(),
    `q ${tie} ${tie} q@1:7`,
  ],
  ["all untied", `q ${tie} ${tie}`, range(0, 2), toggleTie(), "q q q"],
  [
    "a tied note takes over the fret that it goes on with",
    "q@1:8 q@1:3",
    cursor(1),
    toggleTie(),
    "q@1:8~ ~q@1:8",
  ],
  [
    "a note that is struck, as its tie leads from another fret, is tied like any other",
    "q@1:8 q@1:3+tiedToPrevious",
    cursor(1),
    toggleTie(),
    "q@1:8~ ~q@1:8",
  ],
  [
    "a tied key takes over the only one before",
    "piano: q@C4 q@D4",
    cursor(1),
    toggleTie(),
    "piano: q@C4~ ~q@C4",
  ],
  ["nothing to go on with", "q@1:8 q@2:3", cursor(1, 2), toggleTie(), null],
  [
    "a technique is set, not toggled",
    "q+isDead q",
    range(0, 1),
    setNoteFlagEffect("dead", true),
    "q+isDead q+isDead",
  ],
  ["a technique is unset", "q+isDead q", range(0, 1), setNoteFlagEffect("dead", false), "q q"],
  ["no hammer-ons on drums", "drums: q q", range(0, 1), toggleHammerPull(), null],
  ["muted drums", "drums: q q", range(0, 1), togglePalmMute(), "drums: q+isPalmMute q+isPalmMute"],
  ["tapping is for all instruments", "piano: q", cursor(0), toggleTapping(), "piano: q+isTapping"],
  ["nothing on an empty string", "q", cursor(0, 2), toggleTie(), null],
  [
    "the next harmonic after the first note's",
    "q+harmonic=natural q",
    range(0, 1),
    cycleHarmonic(),
    "q+harmonic=artificial q+harmonic=artificial",
  ],
  ["no harmonic after the last", "q+harmonic=semi", cursor(0), cycleHarmonic(), "q"],
  ["nor after feedback", "q+harmonic=feedback", cursor(0), cycleHarmonic(), "q"],
  ["the first ornament", "q", cursor(0), cycleOrnament(), "q+ornament=invertedTurn"],
  ["the next ornament", "q+ornament=invertedTurn", cursor(0), cycleOrnament(), "q+ornament=turn"],
  ["the first slide", "q", cursor(0), cycleSlide(), "q+slide=shift"],
  ["the next slide", "q+slide=shift", cursor(0), cycleSlide(), "q+slide=legato"],
  [
    "a slide to nowhere becomes one to the next note",
    "q+slide=outDown",
    cursor(0),
    cycleSlide(),
    "q+slide=shift",
  ],
  ["a slide out of a held note", "q~ ~q h", cursor(0), cycleSlide(), "q~ ~q+slide=shift h"],
  [
    "but from none that a simile mark hides",
    "w~ | +simileMark=simple ~h h",
    cursor(0),
    cycleSlide(),
    "w+slide=shift~ | +simileMark=simple ~h h",
  ],
  ["no slide to remove", "q", cursor(0), setSlideOut(null), null],
  ["another vibrato", "q+vibrato=slight", cursor(0), toggleVibrato("wide"), "q+vibrato=wide"],
  ["no vibrato", "q+vibrato=wide", cursor(0), toggleVibrato("wide"), "q"],
  ["no vibrato on drums", "drums: q", cursor(0), setVibrato("wide"), null],
  ["accents on drums", "drums: q", cursor(0), toggleAccent("heavy"), "drums: q+accent=heavy"],
  ["no trill beyond the neck", "q", cursor(0), setTrill({ fret: 41, speed: "sixteenth" }), null],
  ["no fingers on a rest", "rq", cursor(0), setFingering({ left: "index" }), null],
  ["no fingers on a piano", "piano: q", cursor(0), setFingering({ left: "index" }), null],
])("%s", (_, before, selection, command, after) =>
  expect(edited(before, selection, command)?.model ?? null).toStrictEqual(after && song(after)),
);

/** A chord with a mark, say, at some of its notes. */
function chordOf(text: string, ...fields: readonly Partial<NoteModel>[]): SongModel {
  const chord = song(text);
  const notes = getBeat(chord, at(0))!.notes.map((note, index) => ({ ...note, ...fields[index] }));
  return withFields(chord, { "tracks[0].bars[0].voices[0].beats[0].notes": notes });
}

const POWER_CHORD = "q@4:9,5:9,6:7";
const muted = { isPalmMute: true } as const;
const tied = { tiedToPrevious: true } as const;

test.each<[string, string, Selection, readonly Partial<NoteModel>[], readonly Partial<NoteModel>[] | null]>([
  ["all of a chord is muted", POWER_CHORD, cursor(0, 6), [], [muted, muted, muted]],
  ["or none of it, if any was", POWER_CHORD, cursor(0, 4), [{}, {}, muted], []],
  ["but for what sounds on", POWER_CHORD, cursor(0, 6), [tied], [tied, muted, muted]],
  [
    "unless all of it does",
    POWER_CHORD,
    cursor(0, 6),
    [tied, tied, tied],
    Array(3).fill({ ...tied, ...muted }),
  ],
  ["nothing on another string", POWER_CHORD, cursor(0, 1), [], null],
  ["a selection is muted where it wasn't", POWER_CHORD, range(0, 1), [{}, {}, muted], [muted, muted, muted]],
  ["keys like strings", "piano: q@C4,E4,G4", cursor(0), [tied, muted], [tied]],
  ["drums one by one", "drums: q@0,2,5", cursor(0), [muted], [muted, muted, muted]],
])("palm mute: %s", (_, chord, selection, before, after) => {
  const changed = edited(chordOf(chord, ...before), selection, togglePalmMute())?.model ?? null;
  expect(changed).toEqual(after && chordOf(chord, ...after));
});

test.each<[string, string, readonly Partial<NoteModel>[], readonly Partial<NoteModel>[]]>([
  ["a muted chord", "q@6:7,5:9", [muted, muted], [muted, muted, muted]],
  ["one that is muted in part", "q@6:7,5:9", [muted], [muted]],
  ["one that sounds on", "q@6:7,5:9", [tied, tied], [tied, tied]],
])("a note typed into a chord is struck as that is: %s", (_, chord, before, after) => {
  const typed = edited(chordOf(chord, ...before), cursor(0, 4), setFret(9))?.model;
  expect(typed).toEqual(chordOf(`${chord},4:9`, ...after));
});

test("a chord's accent gives way to another, and goes from all of it", () => {
  const accents = (...kinds: readonly NoteModel["accent"][]) =>
    chordOf(POWER_CHORD, ...kinds.map((accent) => (accent ? { accent } : {})));
  const heavy = accents("heavy", "heavy", "heavy");
  expect(edited(accents("normal"), cursor(0, 4), toggleAccent("heavy"))?.model).toEqual(heavy);
  expect(edited(accents("normal"), cursor(0, 4), setChordAccent("heavy"))?.model).toEqual(heavy);
  expect(edited(accents("normal"), cursor(0, 6), setChordAccent(null))?.model).toEqual(accents());
});

const bendOf = (...points: readonly (readonly [number, number])[]): Bend => ({
  type: "custom",
  points: points.map(([offset, quarterTones]) => ({ offset, quarterTones })),
});

test.each<[string, Partial<NoteModel>, EditCommand, Partial<NoteModel> | null]>([
  [
    "a slide into the note stays",
    { slide: { out: "legato", in: "fromBelow" } },
    cycleSlide(),
    { slide: { in: "fromBelow" } },
  ],
  ["a bend without points", {}, setBend(bendOf()), { bend: bendOf() }],
  ["the widest bend", {}, setBend(bendOf([0, 0], [60, 12])), { bend: bendOf([0, 0], [60, 12]) }],
  ["not wider", {}, setBend(bendOf([0, 13])), null],
  ["not beyond the beat", {}, setBend(bendOf([61, 0])), null],
  ["not back in time", {}, setBend(bendOf([30, 0], [20, 0])), null],
  ["the same bend", { bend: bendOf([0, 4]) }, setBend(bendOf([0, 4])), null],
  ["a finger", {}, setFingering({ left: "index" }), { fingering: { left: "index" } }],
  ["the same finger", { fingering: { left: "index" } }, setFingering({ left: "index" }), null],
  ["no fingers any more", { fingering: { left: "index" } }, setFingering({}), {}],
  ["a trill", {}, setTrill({ fret: 7, speed: "sixteenth" }), { trill: { fret: 7, speed: "sixteenth" } }],
])("%s", (_, fields, command, after) => {
  const path = "tracks[0].bars[0].voices[0].beats[0].notes[0]";
  const note = { string: 1, fret: 5 };
  const model = withFields(song("q"), { [path]: { ...note, ...fields } });
  const changed = command({ model, selection: cursor(0) })?.model ?? null;
  expect(changed).toStrictEqual(after && withFields(song("q"), { [path]: { ...note, ...after } }));
});

test("the bend editor edits the selected notes on strings, or the grace note under the cursor", () => {
  const notes = "tracks[0].bars[0].voices[0].beats[0]";
  const bend = bendOf([0, 4]);
  const model = withFields(song("q@1:3,2:5 q@1:3\npiano: q"), {
    [`${notes}.notes[1].bend`]: bend,
    [`${notes}.grace`]: {
      type: "beforeBeat",
      duration: "sixteenth",
      notes: [{ string: 2, fret: 3 }],
      run: [{ notes: [{ string: 4, fret: 7, bend }] }],
    },
  });
  const targetAt = (place: object) => bendEditorTarget(model, collapseTo({ ...cursor(0).focus, ...place }));
  const bent = { count: 1, common: bend, hasAny: true };
  expect(targetAt({ string: 2 })).toEqual(bent);
  expect(targetAt({ string: 3 })).toBeNull();
  expect(targetAt({ isGrace: true, graceIndex: 1 })).toEqual(bent);
  expect(targetAt({ trackIndex: 1 })).toBeNull();
  expect(bendEditorTarget(model, range(0, 1))).toEqual({ count: 3, common: null, hasAny: true });
});

test("another fret is for the trills that there are", () => {
  const trill = (fret: number) =>
    withFields(song("q q"), {
      "tracks[0].bars[0].voices[0].beats[0].notes[0].trill": { fret, speed: "sixteenth" },
    });
  expect(edited(trill(5), range(0, 1), changeTrill({ fret: 7 }))?.model).toEqual(trill(7));
});
