/*
 * Checks that the keys by which measured bars are taken over change with what a bar inherits. Two
 * plain records are the starting point, and the records beside them hold other values for their
 * fields. `keysOf` swaps in one field at a time, and the number of distinct keys shows whether two
 * variants fell together. The last tests cover free texts and drum kits.
 */
import { expect, test } from "vitest";
import { barContextKey, masterBarInput, masterBarKey, percussionDigest } from "./bar-context.ts";
import type { MasterBarContext, StaffBarContext } from "./types/context.ts";

/**
 * A flag that is off or a field that is undefined leaves an empty place between the commas of the
 * key, so equal values in different fields still give different keys.
 */
const masterBar: MasterBarContext = {
  showTimeSignature: true,
  timeSignatureCommon: false,
  nextTimeSignature: undefined,
  isFreeTime: false,
  repeatStart: false,
  repeatCount: 0,
  isDoubleBar: false,
  isLast: false,
  barLineLeft: undefined,
  barLineRight: undefined,
  previousBarLineRight: undefined,
  alternateEndings: undefined,
  previousAlternateEndings: undefined,
  nextAlternateEndings: undefined,
  isJumpedTo: false,
  fermata: undefined,
  section: undefined,
  tempoChanges: undefined,
  tempoRamps: undefined,
  directions: undefined,
  displayScale: undefined,
};

/**
 * `barContextKey` reads only the ready-made key of `masterBar`, so the record has to pass through
 * `masterBarInput` to have one.
 */
const context: StaffBarContext = {
  staffKind: "standard",
  trackStaves: "both",
  hasSlashes: false,
  lineCount: 5,
  timeSignature: { numerator: 4, denominator: 4 },
  pickupTicks: undefined,
  beamingRule: undefined,
  tiedNoteDisplay: "barHead",
  isFirstBar: false,
  barNumberDigits: 1,
  barNumberDisplay: "allBars",
  hideDynamics: false,
  hideUselessRests: false,
  hideTupletBracket: false,
  chordDiagramsInScore: false,
  autoLetRing: false,
  widestText: 70,
  previousDynamics: undefined,
  leadingDynamics: undefined,
  bendCarry: undefined,
  sustainPedals: undefined,
  sustainPedalDown: false,
  simileMark: undefined,
  clefs: {
    clef: "g2",
    clefOttava: undefined,
    previousClef: "g2",
    previousClefOttava: undefined,
    keySignature: 0,
    previousKeySignature: 0,
    nextKeySignature: 0,
    pitch: { tuning: [40, 45], capo: 0, transposition: 0, displayTransposition: 0 },
  },
  percussion: undefined,
  percussionDigest: "",
  masterBar: masterBarInput(masterBar),
};

/**
 * Present because the staff is a standard one; `clefContextAt` gives undefined for tab and slash
 * staves.
 */
const clefs = context.clefs!;

/** Every field with another value: one that is missing here would leave old bars on the page. */
const OTHER_MASTER_BARS: { readonly [Field in keyof MasterBarContext]: MasterBarContext[Field] } = {
  showTimeSignature: false,
  timeSignatureCommon: true,
  nextTimeSignature: { timeSignature: { numerator: 3, denominator: 4 }, isCommon: false, isFreeTime: false },
  isFreeTime: true,
  repeatStart: true,
  repeatCount: 2,
  isDoubleBar: true,
  isLast: true,
  barLineLeft: "heavy",
  barLineRight: "heavy",
  previousBarLineRight: "heavy",
  alternateEndings: [1],
  previousAlternateEndings: [1],
  nextAlternateEndings: [1],
  isJumpedTo: true,
  fermata: [{ offset: 0, type: "medium" }],
  section: { text: "A" },
  tempoChanges: [{ position: 0, bpm: 90 }],
  tempoRamps: [{ from: 0, to: 1, continues: false, word: undefined, markIndex: undefined }],
  directions: ["fine"],
  displayScale: 2,
};

/**
 * A new inherited field needs an entry here that differs from `context`, because the expected
 * count is taken from the length of this record. `previousDynamics` adds `0..p` to the key: the
 * leader, a voice without a level, and one at `p`.
 */
const OTHER_CONTEXTS: { readonly [Field in keyof StaffBarContext]: StaffBarContext[Field] } = {
  staffKind: "tab",
  trackStaves: "tab",
  hasSlashes: true,
  lineCount: 6,
  timeSignature: { numerator: 3, denominator: 4 },
  pickupTicks: 960,
  beamingRule: { duration: "eighth", groups: [4, 4] },
  tiedNoteDisplay: "hidden",
  isFirstBar: true,
  barNumberDigits: 2,
  barNumberDisplay: "hide",
  hideDynamics: true,
  hideUselessRests: true,
  hideTupletBracket: true,
  chordDiagramsInScore: true,
  autoLetRing: true,
  widestText: 40,
  previousDynamics: { leader: 0, voices: [undefined, { level: "p", isInHairpin: false }] },
  leadingDynamics: "mf",
  bendCarry: { voices: [{ notes: new Map([["s1", 4]]), whammy: 0 }] },
  sustainPedals: [{ position: 0, type: "down" }],
  sustainPedalDown: true,
  simileMark: "simple",
  clefs: { ...clefs, clef: "f4" },
  percussion: undefined,
  percussionDigest: "1.2",
  masterBar: masterBarInput({ ...masterBar, isLast: true }),
};

/**
 * `clef` has to stay first: the test drops the first key made from this record, since `clefs` in
 * `OTHER_CONTEXTS` already yields the same one.
 */
const OTHER_CLEFS: { readonly [Field in keyof typeof clefs]: (typeof clefs)[Field] } = {
  clef: "f4",
  clefOttava: "8vb",
  previousClef: undefined,
  previousClefOttava: "8vb",
  keySignature: 1,
  previousKeySignature: 1,
  nextKeySignature: undefined,
  pitch: { ...clefs.pitch!, tuning: [38, 45] },
};

/** The keys of the variants that differ from the original in one field each. */
const keysOf = <T extends object>(original: T, others: T, keyOf: (value: T) => string) =>
  Object.entries(others).map(([field, value]) => keyOf({ ...original, [field]: value }));

test("every field that a bar inherits changes its key, each in its own way", () => {
  const keys = [
    barContextKey(context),
    // Drums are told apart by the digest of their kit.
    ...keysOf(context, OTHER_CONTEXTS, barContextKey).filter((key) => key !== barContextKey(context)),
    ...keysOf(clefs, OTHER_CLEFS, (value) => barContextKey({ ...context, clefs: value })).slice(1),
    ...keysOf(masterBar, OTHER_MASTER_BARS, masterBarKey),
    masterBarKey(masterBar),
  ];
  // This comes to 1 + 26 + 7 + 21 + 1 = 56. One is taken off for `percussion`, which is undefined
  // on both sides and filtered out, and one for the repeated `clef`. A field forgotten in a key
  // would leave fewer distinct keys.
  const expected =
    1 +
    (Object.keys(OTHER_CONTEXTS).length - 1) +
    (Object.keys(OTHER_CLEFS).length - 1) +
    Object.keys(OTHER_MASTER_BARS).length +
    1;
  expect(new Set(keys).size).toBe(expected);
});

test("texts with separators in them do not pass for each other", () => {
  const key = (section: MasterBarContext["section"]) => masterBarKey({ ...masterBar, section });
  // Joined plainly, both would read `A/B/C`. With the length in front of texts that hold a
  // separator they are `A/3'B/C` and `3'A/B/C`.
  expect(key({ marker: "A", text: "B/C" })).not.toBe(key({ marker: "A/B", text: "C" }));
  expect(key({ marker: "A", text: "Verse" })).toContain(",A/Verse,");
  const tempo = (bpm: number, label: string) =>
    masterBarKey({ ...masterBar, tempoChanges: [{ position: 0, bpm, label }] });
  // A label that starts with a digit gets its length too: `0@301'0` against `0@300`, where plain
  // joining would give `0@300` twice.
  expect(tempo(30, "0")).not.toBe(tempo(300, ""));
});

test("any change of a kit that shows in the score changes its digest", () => {
  const drum = { id: 38, staffLine: 3, outputMidiNumber: 38, noteHeadDefault: "a", noteHeadHalf: "b" };
  // The fifth kit has the letters of the second, split otherwise between two note heads, so it
  // matters where each text ends. The last three put `c` into different fields, which the empty
  // texts hashed for absent fields keep apart.
  const digests = [
    [],
    [drum],
    [drum, drum],
    [{ ...drum, staffLine: 4 }],
    [{ ...drum, noteHeadDefault: "ab", noteHeadHalf: "" }],
    [{ ...drum, noteHeadWhole: "c" }],
    [{ ...drum, techniqueSymbol: "c" }],
    [{ ...drum, techniqueSymbolPlacement: "c" }],
  ].map(percussionDigest);
  expect(new Set(digests).size).toBe(digests.length);
  // `id` is not hashed, so a kit that differs in it alone keeps its digest.
  expect(percussionDigest([{ ...drum, id: 40 }])).toBe(percussionDigest([drum]));
});
