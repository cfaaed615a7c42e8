/*
 * Holds validateSong to the exact list of issues it gives for small songs with one thing changed
 * or broken. A row's text goes through song to become a model, withFields puts the row's values at
 * their paths, and the result is validated and compared as a whole. Tables cover errors, warnings,
 * songs without issues and fields of the wrong kind; single tests cover the log format, growth and
 * unknown fields. The constants at the top supply the songs, paths and locations that the rows
 * share.
 */
import { describe, expect, test } from "vitest";
import { DEFAULT_PERCUSSION_ARTICULATIONS } from "../kit.ts";
import { growth } from "../testing/growth.ts";
import { song } from "../testing/notation.ts";
import { richSong } from "../testing/rich-song.ts";
import { withFields } from "../testing/with-fields.ts";
import { withKnownFields } from "./fields.ts";
import type { IssueLocation, IssueParams, ValidationIssue } from "./issues.ts";
import { formatIssueForLog } from "./issues.ts";
import { validateSong } from "./song.ts";

/**
 * Expected locations, each built from the one before it by adding an index. Rows about a later bar
 * spread one of these and override barIndex.
 */
const track = { trackIndex: 0 };
const bar = { trackIndex: 0, barIndex: 0 };
const voice = { ...bar, voiceIndex: 0 };
const beat = { ...voice, beatIndex: 0 };
const grace = { ...beat, inGrace: true } as const;

/** The smallest song of the instrument: one beat that need not fill its bar. */
const guitar = "+isFreeTime q";
const piano = "piano: +isFreeTime q";
const drums = "drums: +isFreeTime q";

/**
 * Written the way validateSong names fields, so the same string serves to place a value and, in
 * the table of wrong kinds, as the expected field.
 */
const BEAT = "tracks[0].bars[0].voices[0].beats[0]";
const NOTE = `${BEAT}.notes[0]`;
/**
 * Gives the fields for withFields: a grace on the first beat. What is passed in more is spread
 * last, so a row can replace the duration as well as add a run.
 */
const graceOf = (notes: unknown[], more: object = {}) => ({
  [`${BEAT}.grace`]: { type: "onBeat", notes, duration: "eighth", ...more },
});

/**
 * The first three parts make the song and name the issue; the last two are what the issue must
 * carry. Leaving out params or location means that the issue must have none. An empty location is
 * not the same as a missing one: rows about the whole song's layout expect {}, while "no-tracks"
 * expects no location.
 */
type Row = [
  code: string,
  text: string,
  fields: Record<string, unknown>,
  params?: IssueParams | undefined,
  location?: IssueLocation,
];

/**
 * A row passes when its issue is the sole one, so many also pin down what stays silent. A capo of
 * 99 is not reported beside an empty tuning, nor a note of 5 beside a tuning on drums. Two
 * attributes that differ within a staff group give one issue, naming the volume, and the chord
 * with frets 41 and 42 names 41. In "grace-run-mismatch" the count is 2, the grace's own step and
 * one of the run, and the empty step in that run adds no issue.
 */
const errors: Row[] = [
  ["invalid-field", guitar, { title: 5 }, { field: "title" }],
  ["no-tracks", guitar, { tracks: [] }],
  ["no-master-bars", guitar, { masterBars: [], "tracks[0].bars": [] }],
  ["invalid-tempo", guitar, { tempoBpm: 1000.5 }, { tempo: 1000.5 }],
  ["invalid-default-systems-layout", guitar, { defaultSystemsLayout: 0 }, { bars: 0 }, {}],
  ["invalid-default-systems-layout", guitar, { "tracks[0].defaultSystemsLayout": 1.5 }, { bars: 1.5 }, track],
  ["invalid-systems-layout", guitar, { systemsLayout: [2, 0] }, undefined, {}],
  ["invalid-systems-layout", guitar, { "tracks[0].systemsLayout": [null] }, undefined, track],
  ["invalid-system-breaks", `${guitar} | w`, { systemBreaks: [1, 1] }, undefined, {}],
  ["invalid-system-breaks", `${guitar} | w`, { "tracks[0].systemBreaks": [2] }, undefined, track],
  ["invalid-pedalboard", guitar, { pedalboards: { "": { chain: [] } } }, undefined, {}],
  ["invalid-pedalboard", guitar, { "tracks[0].pedalboard": null }, undefined, track],
  ["bar-count-mismatch", guitar, { "masterBars[1]": {} }, { track: "Guitar", bars: 1, masterBars: 2 }, track],
  [
    "invalid-tempo-change",
    guitar,
    { "masterBars[0].tempoChanges": [{ bpm: 90, position: 1.5 }] },
    { bpm: 90, position: 1.5 },
    { barIndex: 0 },
  ],
  [
    "invalid-fermata",
    guitar,
    { "masterBars[0].fermata": [{ type: "short", offset: -1 }] },
    { offset: -1, length: 0 },
    { barIndex: 0 },
  ],
  [
    "duplicate-fermata",
    guitar,
    { "masterBars[0].fermata": [0, 0].map((offset) => ({ type: "short", offset })) },
    { offset: 0 },
    { barIndex: 0 },
  ],
  ["barline-conflict", `+isDoubleBar +barLineRight=heavy ${guitar}`, {}, undefined, { barIndex: 0 }],
  ["barline-lightlight-right", `+barLineRight=lightLight ${guitar}`, {}, undefined, { barIndex: 0 }],
  [
    "duplicate-directions",
    guitar,
    { "masterBars[0].directions": ["coda", "coda"] },
    undefined,
    { barIndex: 0 },
  ],
  ["empty-tuning", guitar, { "tracks[0].tuning": [], "tracks[0].capo": 99 }, { track: "Guitar" }, track],
  ["percussion-with-tuning", drums, { "tracks[0].tuning": [40], [NOTE]: 5 }, { track: "Drums" }, track],
  ["percussion-program", drums, { "tracks[0].midiProgram": 1 }, { track: "Drums" }, track],
  ["percussion-track-attrs", drums, { "tracks[0].capo": 1 }, { track: "Drums" }, track],
  [
    "percussion-no-articulations",
    "drums: +isFreeTime rq",
    { "tracks[0].percussionArticulations": undefined },
    { track: "Drums" },
    track,
  ],
  [
    "invalid-articulation",
    drums,
    { "tracks[0].percussionArticulations[3].outputMidiNumber": 128 },
    { track: "Drums", id: 38 },
    track,
  ],
  [
    "articulations-on-melodic",
    guitar,
    { "tracks[0].percussionArticulations": [] },
    { track: "Guitar" },
    track,
  ],
  ["tablature-on-non-strings", piano, { "tracks[0].showTablature": false }, { track: "Piano" }, track],
  ["capo-on-pitched", piano, { "tracks[0].capo": 1 }, { track: "Piano" }, track],
  [
    "invalid-line-count",
    guitar,
    { "tracks[0].standardNotationLineCount": 21 },
    { track: "Guitar", lines: 21 },
    track,
  ],
  ["orphan-staff", piano, { "tracks[0].staffOfPrevious": true }, undefined, track],
  ["percussion-multi-staff", `${drums}\nstaff: q`, {}, { track: "Drums" }, track],
  [
    "staff-group-mismatch",
    `${piano}\nstaff: q\nstaff: q`,
    { "tracks[2].volume": 3, "tracks[2].isSolo": true },
    { track: "Piano", attribute: "volume" },
    { trackIndex: 2 },
  ],
  ["invalid-capo", guitar, { "tracks[0].capo": 13 }, { track: "Guitar", capo: 13 }, track],
  ["auto-let-ring-non-string", piano, { "tracks[0].autoLetRing": true }, { track: "Piano" }, track],
  ["no-voices", guitar, { "tracks[0].bars[0].voices": [] }, undefined, bar],
  ["too-many-voices", `${guitar} / q / q / q / q`, {}, { voices: 5, max: 4 }, bar],
  [
    "invalid-sustain-pedal",
    guitar,
    {
      "tracks[0].bars[0].sustainPedals": [
        { position: 0.5, type: "down" },
        { position: 0.4, type: "up" },
      ],
    },
    undefined,
    bar,
  ],
  [
    "sustain-pedal-sequence",
    `${guitar} | w | w`,
    { "tracks[0].bars[1].sustainPedals": [{ position: 0, type: "up" }] },
    undefined,
    { trackIndex: 0, barIndex: 1 },
  ],
  ["rest-with-notes", guitar, { [`${BEAT}.isRest`]: true }, undefined, beat],
  ["empty-beat", guitar, { [`${BEAT}.notes`]: [] }, undefined, beat],
  ["invalid-dots", guitar, { [`${BEAT}.dots`]: 3 }, { dots: 3, max: 2 }, beat],
  [
    "invalid-tuplet",
    guitar,
    { [`${BEAT}.tuplet`]: { numerator: 1, denominator: 2 } },
    { numerator: 1, denominator: 2 },
    beat,
  ],
  ["empty-whammy", guitar, { [`${BEAT}.whammy`]: { type: "dip", points: [] } }, undefined, beat],
  [
    "invalid-whammy-points",
    guitar,
    { [`${BEAT}.whammy`]: { type: "dip", points: [{ offset: 0, value: 33 }] } },
    { maxOffset: 60, min: -32, max: 32 },
    beat,
  ],
  ["empty-lyrics", guitar, { [`${BEAT}.lyrics`]: [""] }, undefined, beat],
  ["invalid-chord-first-fret", guitar, { [`${BEAT}.chord`]: { name: "", firstFret: 0 } }, { fret: 0 }, beat],
  [
    "invalid-chord-fret",
    guitar,
    { [`${BEAT}.chord`]: { name: "", strings: [0, 41, 42] } },
    { fret: 41 },
    beat,
  ],
  ["non-canonical-chord", guitar, { [`${BEAT}.chord`]: { name: "", showName: true } }, undefined, beat],
  ["empty-grace", guitar, graceOf([]), undefined, grace],
  [
    "invalid-grace-duration",
    guitar,
    graceOf([{ string: 1, fret: 0 }], { duration: "long" }),
    { duration: "long" },
    grace,
  ],
  [
    "grace-run-mismatch",
    guitar,
    graceOf([{ string: 1, fret: 0 }], { run: [{ notes: [] }] }),
    { count: 2, duration: "eighth" },
    grace,
  ],
  ["note-shape-invalid", guitar, { [NOTE]: { string: 1, fret: 0, octave: 4, tone: 0 } }, undefined, beat],
  ["note-shape-invalid", guitar, { [NOTE]: null }, undefined, beat],
  ["note-shape-invalid", guitar, graceOf([null]), undefined, grace],
  ["note-shape-mismatch-string", piano, { [NOTE]: { string: 1, fret: 0 } }, undefined, beat],
  ["string-out-of-range", "+isFreeTime q@7:0", {}, { string: 7, max: 6 }, beat],
  ["fret-out-of-range", guitar, graceOf([{ string: 1, fret: 41 }]), { fret: 41, max: 40 }, grace],
  ["note-shape-mismatch-pitched", guitar, { [NOTE]: { octave: 5, tone: 0 } }, undefined, beat],
  ["pitch-out-of-range", piano, { [NOTE]: { octave: 10, tone: 8 } }, { octave: 10, tone: 8 }, beat],
  ["note-shape-mismatch-percussion", guitar, { [NOTE]: { articulation: 0 } }, undefined, beat],
  [
    "articulation-out-of-range",
    drums,
    { [NOTE]: { articulation: DEFAULT_PERCUSSION_ARTICULATIONS.length } },
    { articulation: DEFAULT_PERCUSSION_ARTICULATIONS.length },
    beat,
  ],
  ["effect-not-supported-pitched", piano, { [`${NOTE}.hammerPullToNext`]: true }, undefined, beat],
  ["effect-not-supported-percussion", drums, { [`${NOTE}.vibrato`]: "wide" }, undefined, beat],
  [
    "invalid-bend-points",
    guitar,
    { [`${NOTE}.bend`]: { type: "bend", points: [{ offset: 61, quarterTones: 0 }] } },
    { maxOffset: 60, maxQuarterTones: 12 },
    beat,
  ],
  ["empty-fingering", guitar, { [`${NOTE}.fingering`]: {} }, undefined, beat],
  ["duplicate-note-string", "+isFreeTime q@3:0,3:5", {}, { value: 3 }, beat],
  ["duplicate-note-pitch", "piano: +isFreeTime q@C4,C4", {}, { value: 60 }, beat],
  ["duplicate-note-articulation", "drums: +isFreeTime q@2,2", {}, { value: 2 }, beat],
];

/**
 * These songs are sound in form but doubtful as music. In the first row the dotted half note lasts
 * 2880 ticks, three quarters of 3840, and the full bar before it is not reported. Ending 4 does
 * not fit a repeat played twice, and ending 2 on the third bar is cut off from the repeat by a
 * plain bar. The hammer-on on string 1 is followed by a note on string 2 alone, and the tie stands
 * on the first beat, with nothing before it.
 */
const warnings: Row[] = [
  ["bar-not-full", "w | h.", {}, { total: 2880, capacity: 3840 }, { ...voice, barIndex: 1 }],
  [
    "alternate-endings-mismatch",
    ": w :2",
    { "masterBars[0].alternateEndings": [4] },
    undefined,
    { barIndex: 0 },
  ],
  [
    "alternate-endings-mismatch",
    ": w :2 | w | w",
    { "masterBars[2].alternateEndings": [2] },
    undefined,
    { barIndex: 2 },
  ],
  ["dangling-hammer", "w@1:3 | w@1:3+hammerPullToNext | w@2:5", {}, undefined, { ...beat, barIndex: 1 }],
  ["dangling-tie", "w@2:3", { [`${NOTE}.tiedToPrevious`]: true }, undefined, beat],
];

function expectIssue(
  severity: ValidationIssue["severity"],
  [code, text, fields, params, location]: Row,
): void {
  const issue = { severity, code, ...(params && { params }), ...(location && { location }) };
  // The list must have this one entry, so a second issue caused by the same change fails the row
  // too.
  expect(validateSong(withFields(song(text), fields))).toEqual([issue]);
}

// Wrapping a row in an object lets the title read its code, and hands the row over whole instead
// of spread into arguments.
test.each(errors.map((row) => ({ code: row[0], row })))("error $code", ({ row }) =>
  expectIssue("error", row),
);
test.each(warnings.map((row) => ({ code: row[0], row })))("warning $code", ({ row }) =>
  expectIssue("warning", row),
);

// Near misses of the warnings above. Ending 3 is allowed though the sign says 2, as it follows the
// last repeat, and ending 2 may run on over two bars. The hammer-on on string 1 finds its next
// note three bars later, past a rest and a note on another string. String 1 may sound in two
// voices at once, because duplicates are sought within a beat.
test.each([
  ["an ending may follow the last repeat", ": w | w :2 | w", { "masterBars[0].alternateEndings": [1, 2, 3] }],
  [
    "the last ending stands behind the sign",
    ": w | w :2 | w | w",
    {
      "masterBars[1].alternateEndings": [1],
      "masterBars[2].alternateEndings": [2],
      "masterBars[3].alternateEndings": [2],
    },
  ],
  ["a hammer-on may lead many bars on", "w@1:3+hammerPullToNext | rw | w@2:0 | w@1:5", {}],
  ["another voice's notes are no duplicates", "w@1:3 / w@1:3", {}],
])("no issue: %s", (_, text, fields) => {
  expect(validateSong(withFields(song(text), fields))).toEqual([]);
});

describe("what is no song", () => {
  // Each inner list holds the arguments of one run, so [[]] passes an empty array, which must be
  // refused like the other values.
  test.each([[5], [null], [[]], ["song"], [undefined]])("%j", (value) => {
    expect(validateSong(value)).toEqual([
      { severity: "error", code: "invalid-field", params: { field: "song" } },
    ]);
  });
});

// After the fields come the expected paths, in the order of the checks and not of the row:
// midiProgram is expected before volume though the row sets volume first. Some faults are reported
// one level up: voices that are no list name the bar, and a bad number in a time signature names
// the whole signature.
test.each<[Record<string, unknown>, ...string[]]>([
  [{ tempoBpm: "120", "masterBars[0]": [] }, "tempoBpm", "masterBars[0]"],
  [{ "masterBars[0].repeatEnd": { count: 101 } }, "masterBars[0].repeatEnd.count"],
  [{ "masterBars[0].timeSignature": { numerator: 1e9, denominator: 1 } }, "masterBars[0].timeSignature"],
  [{ "masterBars[0].timeSignature": { numerator: 4, denominator: 0 } }, "masterBars[0].timeSignature"],
  [{ "masterBars[0].tempoChanges": [null] }, "masterBars[0].tempoChanges[0]"],
  [{ "tracks[0].volume": 17, "tracks[0].midiProgram": 15.5 }, "tracks[0].midiProgram", "tracks[0].volume"],
  [{ "tracks[0].transposition": 1e9 }, "tracks[0].transposition"],
  [{ "tracks[0].bars[0].voices": 5 }, "tracks[0].bars[0]"],
  [{ [`${BEAT}.duration`]: "long", [`${BEAT}.notes`]: {} }, `${BEAT}.duration`, `${BEAT}.notes`],
  [{ [`${BEAT}.tuplet`]: null }, `${BEAT}.tuplet`],
  [{ [`${BEAT}.whammy`]: { type: "dip" } }, `${BEAT}.whammy.points`],
  [{ [`${BEAT}.grace`]: { type: "onBeat" } }, `${BEAT}.grace.notes`],
  [{ [`${BEAT}.chord`]: { name: "", strings: 5 } }, `${BEAT}.chord.strings`],
  [{ [`${NOTE}.bend`]: { type: "bend" } }, `${NOTE}.bend.points`],
])("fields of the wrong kind: %j", (fields, ...paths) => {
  // An issue of another kind has no field and would show up here as undefined, so these rows also
  // prove that nothing else is reported.
  expect(validateSong(withFields(song(guitar), fields)).map((issue) => issue.params?.field)).toEqual(paths);
});

test("odd time signatures of imports are no errors", () => {
  // The free time matters: without it, one quarter note would leave the 33/12 bar unfilled.
  expect(validateSong(song("33/12 +isFreeTime q"))).toEqual([]);
});

test("an issue in the log names its params and its place", () => {
  const issue = {
    severity: "error",
    code: "too-many-voices",
    params: { voices: 5, max: 4 },
    location: bar,
  } as const;
  expect(formatIssueForLog(issue)).toBe(
    '[too-many-voices] {"voices":5,"max":4} @ {"trackIndex":0,"barIndex":0}',
  );
  // Without params and location their parts are left out altogether, including the @ sign.
  expect(formatIssueForLog({ severity: "error", code: "no-tracks" })).toBe("[no-tracks]");
});

test("the checks take no longer than the song is long", () => {
  expect(growth(validateSong)).toBeLessThan(30);
});

test("fields that mean nothing are no error, and can be left out", () => {
  // The board's key names no sound of the song, and the board must still be accepted and kept.
  const sound = withFields(song(guitar), { pedalboards: { anything: { chain: [] } } });
  // Both names are known elsewhere, tempoBpm on the song and duration on a beat, but not on the
  // records that get them here.
  const odd = withFields(sound, { "masterBars[0].tempoBpm": 180, [`${NOTE}.duration`]: "half" });
  expect(validateSong(odd)).toEqual([]);
  expect(withKnownFields(odd)).toEqual({
    song: sound,
    unknown: ["masterBars[0].tempoBpm", `${NOTE}.duration`],
  });
  // With nothing to leave out, the very same object must come back and not an equal copy.
  expect(withKnownFields(richSong).song).toBe(richSong);
});
