import type { BeatModel, Bend, StringNoteModel, Whammy } from "@quavrelle/model";
import { song } from "@quavrelle/model/testing";
import type { GlyphName } from "@quavrelle/paint";
import { expect, test } from "vitest";
import { advanceBendCarryBar, EMPTY_BEND_CARRY } from "../bends/carry.ts";
import { headCenterX } from "../heads.ts";
import type { NoteHead, StaffBeat } from "../types/measured.ts";
import { applyDisplacements } from "./head-columns.ts";
import { buildStaffBeats, type StaffBeatOptions } from "./staff-beats.ts";

const guitarPitch = {
  tuning: [40, 45, 50, 55, 59, 64],
  capo: 0,
  transposition: 0,
  displayTransposition: 0,
};
const options: StaffBeatOptions = {
  clef: "g2",
  clefOttava: undefined,
  accidentals: 0,
  isNewKey: false,
  pitch: guitarPitch,
  graceScale: 0.75,
  bendCarry: undefined,
};

const SIGNS: Partial<Record<GlyphName, string>> = {
  accidentalSharp: "♯",
  accidentalFlat: "♭",
  accidentalNatural: "♮",
  accidentalQuarterToneSharpNaturalArrowUp: "↑",
  accidentalThreeQuarterTonesSharpArrowUp: "♯↑",
};
const sign = (glyph: GlyphName | null | undefined): string => (glyph ? (SIGNS[glyph] ?? glyph) : "");

/** The heads of a beat by their steps, with the accidentals before them: "♯7 5". */
const read = ({ heads, accidentals }: StaffBeat): string => {
  const left = [...accidentals];
  const signOf = (steps: number) => {
    const index = left.findIndex((item) => item.steps === steps);
    return index < 0 ? "" : sign(left.splice(index, 1)[0]!.glyph);
  };
  return heads.map(({ steps }) => signOf(steps) + steps).join(" ");
};

const barOf = (notation: string, barIndex = 0) => song(notation).tracks[0]!.bars[barIndex]!;

const barOfBeats = (...beats: BeatModel[]) => ({ voices: [{ beats }] });

test.each<[string, string, number, string[]]>([
  ["hold for their step until the bar ends", "piano: q@F#4 q@F#4 q@F4 q@F#5", 0, ["♯7", "7", "♮7", "♯0"]],
  ["are left to the key signature", "piano: h@F#4 h@F4", 2, ["7", "♮7"]],
  ["stand at what is read first, in whichever voice", "piano: rh h@F#4 / h@F#4 rh", 0, ["", "♯7", "7", ""]],
  ["stand at both pitches of one line, and behind them", "piano: h@F4,F#4 h@F#4", 0, ["♮7 ♯7", "♯7"]],
  ["stand at those of two voices, too", "piano: w@F4 / h@F#4 h@F4", 0, ["♮7", "♯7", "♮7"]],
  [
    "stand at no held note, whatever is read before it",
    "piano: h@F#4~ ~h / rq q@F4 rh",
    0,
    ["♯7", "", "♮7", "7", ""],
  ],
  [
    "stand even at one that is held, beside another",
    "piano: h@F4 h@F4 / h@F#4~ ~h",
    0,
    ["♮7", "♯7", "♮7", "♯7"],
  ],
])("accidentals %s", (_, notation, accidentals, expected) => {
  expect(buildStaffBeats(barOf(notation), { ...options, accidentals }).map(read)).toEqual(expected);
});

test.each([
  ["F#4~ | ~q~ ~q q@F#4 q@F#4", ["7", "7", "♯7", "7"]],
  ["F#4~ | ~h q@F4 q@F4", ["7", "♮7", "7"]],
  ["F4~ | ~h h@F4", ["7", "7"]],
])(
  "a note tied into the bar keeps its accidental unseen, and the next one shows its own: %s",
  (notes, written) => {
    expect(buildStaffBeats(barOf(`piano: w@${notes}`, 1), options).map(read)).toEqual(written);
  },
);

test.each([
  ["F#4", -1, "♭6"],
  ["F4", 2, "♮7"],
  ["F4", -1, "7"],
])("%s tied into a key with %i accidentals is written as that key asks", (note, accidentals, written) => {
  const bar = barOf(`piano: w@${note}~ | ~h~ ~h`, 1);
  const beats = buildStaffBeats(bar, { ...options, accidentals, isNewKey: true });
  expect(beats.map(read)).toEqual([written, written.slice(-1)]);
});

test.each(["up", "down"] as const)(
  "two pitches of one line have their accidentals in the order of their heads, with the stem %s",
  (direction) => {
    const [beat] = applyDisplacements(buildStaffBeats(barOf("piano: h@F4,F#4 rh"), options), () => direction);
    const { heads, accidentals } = beat!;
    const xOf = (head: NoteHead) => headCenterX(beat!, head, 0, direction, 1);
    const lines = heads.toSorted((a, b) => xOf(a) - xOf(b)).map((head) => head.string);
    const signs = accidentals.toSorted((a, b) => b.offset - a.offset).map(({ glyph }) => sign(glyph));
    expect([lines, signs]).toEqual([[65, 66].map((tone) => -1 - tone), ["♮", "♯"]]);
  },
);

const halfStep: Bend = { type: "prebend", points: [{ offset: 0, quarterTones: 2 }] };

test.each<[string, number, Partial<StringNoteModel>, string[]]>([
  ["a dead note", 0, { fret: 7, isDead: true }, ["7 7", "7"]],
  ["the fret that a note is bent from", 1, { fret: 6, bend: halfStep }, ["♯7 7", "7"]],
])("%s is no second pitch on the line of a chord's note", (_, accidentals, other, written) => {
  const note = { string: 1, fret: 1 + accidentals };
  const notes = [note, { string: 2, fret: 0, ...other }];
  const bar = barOfBeats({ duration: "half", notes }, { duration: "half", notes: [note] });
  expect(buildStaffBeats(bar, { ...options, accidentals }).map(read)).toEqual(written);
});

test("a dead note neither shows an accidental nor spares the next one its own", () => {
  expect(buildStaffBeats(barOf("q@6:2+isDead q@6:2 h@6:2"), options).map(read)).toEqual(["21", "♯21", "21"]);
});

test("grace notes come before their beat, show the first accidental and share its ottava", () => {
  const grace = { type: "beforeBeat", duration: "eighth", notes: [{ octave: 6, tone: 6 }] } as const;
  const beat: BeatModel = { duration: "whole", ottava: "8va", grace, notes: [{ octave: 6, tone: 6 }] };
  const beats = buildStaffBeats(barOfBeats(beat), options);
  expect(beats.map(({ isGrace }) => isGrace)).toEqual([true, false]);
  expect(beats.map(read)).toEqual(["♯7", "7"]);
});

test("an ottava line is over all voices, as long as it lasts", () => {
  const bar = barOf("piano: h@F6+ottava=8va h@F5 / q@F5 q@F5 q@F5 q");
  expect(buildStaffBeats(bar, options).map(read)).toEqual(["0", "7", "7", "0", "0", "10"]);
});

test("harmonics and dead notes have heads of their own", () => {
  const glyphs = (notation: string) =>
    buildStaffBeats(barOf(notation), options)[0]!.heads.map(({ steps, glyph }) => `${steps} ${glyph}`);
  expect(glyphs("h@1:12+harmonic=natural")).toEqual(["1 noteheadDiamondWhiteWide"]);
  expect(glyphs("w+isDead")).toEqual(["8 noteheadXOrnate"]);
  expect(glyphs("q+harmonic=pinch")).toEqual(["8 noteheadBlack", "1 noteheadDiamondBlackWide"]);
});

const bent = (type: Bend["type"], ...quarterTones: number[]): BeatModel => {
  const points = quarterTones.map((value, index) => ({
    offset: (60 * index) / (quarterTones.length - 1),
    quarterTones: value,
  }));
  return { duration: "half", notes: [{ string: 3, fret: 0, bend: { type, points } }] };
};

const chord: BeatModel = {
  ...bent("bend", 0, 4),
  notes: [{ string: 2, fret: 3 }, ...bent("bend", 0, 4).notes],
};

const dived = (type: Whammy["type"], ...values: number[]): BeatModel => {
  const points = values.map((value, index) => ({ offset: (60 * index) / (values.length - 1), value }));
  return { duration: "half", notes: [{ string: 3, fret: 0 }], whammy: { type, points } };
};

// Written as it sounds, the open G string stands at step 13.
test.each<[string, BeatModel, string, string[]]>([
  ["a bend shows what it reaches", bent("bend", 0, 4), "13", ["point 12"]],
  ["so it does beside a note that stays", chord, "9 13", ["point 12"]],
  ["a bend by three quarter tones", bent("bend", 0, 3), "13", ["point ♯↑13"]],
  ["a bend with release shows both", bent("bendRelease", 0, 2, 0), "13", ["point ♯13", "point ♮13"]],
  ["a prebend shows what is fretted", bent("prebend", 4, 4), "12", ["pre 13"]],
  ["a predive shows what is fretted", dived("predive", -4, -4), "14", ["pre 13"]],
  ["a dive shows what it reaches", dived("dive", 0, -4), "13", ["end 14"]],
  ["a dive by three quarter tones", dived("dive", 0, -3), "13", ["end ↑14"]],
  ["a bend that goes nowhere shows nothing", bent("bend", 0, 0), "13", []],
])("%s", (_, beat, head, small) => {
  const [staffBeat] = buildStaffBeats(barOfBeats(beat), options);
  expect(read(staffBeat!)).toBe(head);
  const heads = [...staffBeat!.bendHeads, ...staffBeat!.whammyHeads];
  expect(heads.map(({ at, accidental, steps }) => `${at} ${sign(accidental)}${steps}`)).toEqual(small);
});

test("a tied note starts where the bend before it ended, also over a bar line", () => {
  const tied: BeatModel = { duration: "half", notes: [{ string: 3, fret: 0, tiedToPrevious: true }] };
  const bend = barOfBeats(bent("bend", 0, 4));
  expect(buildStaffBeats(barOfBeats(bent("bend", 0, 4), tied), options).map(read)).toEqual(["13", "12"]);
  const bendCarry = advanceBendCarryBar(EMPTY_BEND_CARRY, bend);
  expect(buildStaffBeats(barOfBeats(tied), { ...options, bendCarry }).map(read)).toEqual(["12"]);
});

test("a note struck after a dive is written as it is fretted", () => {
  const struck: BeatModel = { duration: "half", notes: [{ string: 3, fret: 0 }] };
  const [, next] = buildStaffBeats(barOfBeats(dived("dive", 0, -4), struck), options);
  expect(read(next!)).toBe("13");
});

test("where the next beat holds the note, it shows what the whammy reached", () => {
  const tied: BeatModel = { duration: "half", notes: [{ string: 3, fret: 0, tiedToPrevious: true }] };
  const [dive, held] = buildStaffBeats(barOfBeats(dived("dive", 0, -4), tied), options);
  expect(dive!.whammyHeads).toEqual([]);
  expect(read(held!)).toBe("14");
});

test("pitches beyond all paper stay near the staff", () => {
  const pitch = { ...guitarPitch, displayTransposition: 1e9 };
  const [beat] = buildStaffBeats(barOf("w"), { ...options, pitch });
  expect(beat!.heads[0]!.steps).toBe(100);
});
