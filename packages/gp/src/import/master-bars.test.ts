/*
 * Feeds small scores through importScore and compares the resulting master bars with literal
 * models, so the reading of the XML and the leaving out of defaults are tested together. One table
 * covers what stands in the bars themselves, a second the tempo automations of the master track.
 * The last two tests deal with keys: first where two tracks transpose differently, then
 * transposeKey by itself over the range from seven flats to seven sharps.
 */
import { type MasterBarModel, transposeKey } from "@quavrelle/model";
import { expect, test } from "vitest";
import { GUITAR, importScore, stringNote, xProperties } from "../testing/score.ts";

/** As many bars as given, each with one note. */
const importBars = (masterBars: readonly string[], rows: Parameters<typeof importScore>[0] = {}) =>
  importScore({
    notes: [stringNote(5, 0)],
    voices: ["<Beats>0</Beats>"],
    bars: masterBars.map(() => "<Voices>0</Voices>"),
    masterBars,
    ...rows,
  });

const key = (accidentals: number): string =>
  `<Key><AccidentalCount>${accidentals}</AccidentalCount><Mode>Major</Mode></Key>`;

/**
 * Group sizes lie under consecutive ids, so a group's place is its distance from the first id. The
 * unit of 8 is what comes back as "eighth".
 */
const beaming = (...groups: readonly number[]): string =>
  xProperties({
    1124139010: 8,
    ...Object.fromEntries(groups.map((size, index) => [1124139264 + index, size])),
  });

// A field at its default is expected to be missing, so the opening 4/4 doesn't show, while a bar
// without a key after one sharp must say 0. Endings "3 1 3 9" lose the repeated 3 and the 9, which
// is over the limit. Both fermatas at 1/2 fall on tick 480, where the later one wins. Pairs in 4/4
// and threes in 6/8 are usual and vanish; 3, 0, 5 stays, inner zero included.
test.each<[string, readonly string[], readonly MasterBarModel[]]>([
  [
    "signatures where they change",
    [`<Time>4/4</Time>${key(1)}`, `<Time>3/4</Time>${key(1)}`, "<Time>3/4</Time>"],
    [
      { keySignature: { accidentals: 1, mode: "major" } },
      { timeSignature: { numerator: 3, denominator: 4 } },
      { keySignature: { accidentals: 0, mode: "major" } },
    ],
  ],
  [
    "repeats with their endings",
    [
      '<Repeat start="true" end="false" count="0" />',
      '<Repeat start="false" end="true" count="3" /><AlternateEndings>3 1 3 9</AlternateEndings>',
    ],
    [{ repeatStart: true }, { repeatEnd: { count: 3 }, alternateEndings: [1, 3] }],
  ],
  [
    "sections, feel and bar lines, but no double bar at the end",
    [
      "<Section><Letter>A</Letter><Text>Verse</Text></Section><DoubleBar /><TripletFeel>Triplet8th</TripletFeel>",
      "<DoubleBar /><FreeTime />",
    ],
    [
      { section: { text: "Verse", marker: "A" }, isDoubleBar: true, tripletFeel: "triplet8th" },
      { isFreeTime: true },
    ],
  ],
  [
    "directions in one order, whatever the file's",
    [
      "<Directions><Target>Coda</Target><Jump>DaCapoAlCoda</Jump><Target>Segno</Target><Jump>Coda</Jump></Directions>",
    ],
    [{ directions: ["segno", "coda", "daCapoAlCoda"] }],
  ],
  [
    "fermatas by their offsets, of two at one place the last",
    [
      "<Fermatas><Fermata><Type>Long</Type><Offset>3/4</Offset></Fermata><Fermata><Type>Long</Type><Offset>1/2</Offset></Fermata><Fermata><Type>Medium</Type><Offset>1/2</Offset><Length>0.5</Length></Fermata></Fermatas>",
    ],
    [
      {
        fermata: [
          { offset: 480, type: "medium", length: 0.5 },
          { offset: 720, type: "long" },
        ],
      },
    ],
  ],
  [
    "ways to beam that are not the usual ones",
    [beaming(2, 2, 2, 2, 0), beaming(3, 0, 5), `<Time>6/8</Time>${beaming(3, 3)}`],
    [
      {},
      { beamingRule: { duration: "eighth", groups: [3, 0, 5] } },
      { timeSignature: { numerator: 6, denominator: 8 } },
    ],
  ],
])("reads %s", (_, masterBars, expected) => {
  expect(importBars(masterBars).song.masterBars).toEqual(expected);
});

const tempo = (bar: number, position: number, value: string, more = ""): string =>
  `<Automation><Type>Tempo</Type><Bar>${bar}</Bar><Position>${position}</Position><Value>${value}</Value>${more}</Automation>`;

// The second number of a value scales the first to quarters: "90 1" gives 45, "90 3" gives 135,
// and "100 2" stays 100. A missing one works like 1. When the first tempo comes later, it also
// becomes the song's own tempo and still stays as a change in its bar. The automation for bar 9
// has no bar to land in and leaves no trace.
test.each<[string, string, object, readonly MasterBarModel[]]>([
  ["none", "", { tempoBpm: 120 }, [{}, {}]],
  ["halves, quarters and so on", tempo(0, 0, "90 1"), { tempoBpm: 45 }, [{}, {}]],
  ["dotted quarters", tempo(0, 0, "90 3"), { tempoBpm: 135 }, [{}, {}]],
  ["a lone number", tempo(0, 0, "90"), { tempoBpm: 45 }, [{}, {}]],
  [
    "changes, one of them gliding",
    tempo(0, 0, "100 2", "<Text>Fast</Text>") + tempo(1, 0.5, "80 2", "<Linear>true</Linear>"),
    { tempoBpm: 100, tempoLabel: "Fast" },
    [{}, { tempoChanges: [{ position: 0.5, bpm: 80, isLinear: true }] }],
  ],
  [
    "a song that has its first tempo later",
    tempo(0, 0.5, "140 2") + tempo(9, 0, "60 2"),
    { tempoBpm: 140 },
    [{ tempoChanges: [{ position: 0.5, bpm: 140 }] }, {}],
  ],
])("the tempo of %s", (_, automations, expected, masterBars) => {
  const { song } = importBars(["", ""], { masterTrack: `<Automations>${automations}</Automations>` });
  expect(song).toMatchObject(expected);
  expect(song.masterBars).toEqual(masterBars);
});

test("a track that transposes otherwise than the first has keys of its own", () => {
  const transposed = `${GUITAR}<Transpose><Chromatic>-2</Chromatic><Octave>0</Octave></Transpose>`;
  const { song } = importBars([`${key(0)}<Bars>0 0</Bars>`, `${key(-1)}<Bars>0 0</Bars>`], {
    tracks: [transposed, GUITAR],
  });
  const keys = (bars: readonly { keySignature?: { accidentals: number } }[]) =>
    bars.map(({ keySignature }) => keySignature?.accidentals);
  expect(song.tracks[0]!.displayTransposition).toBe(-2);
  // The first track sounds two semitones below its notation, so no accidentals are written as two
  // sharps and one flat as one sharp. The song takes these keys, and only the second track, which
  // is written as it sounds, has to state its own.
  expect(keys(song.masterBars)).toEqual([2, 1]);
  expect(keys(song.tracks[0]!.bars)).toEqual([undefined, undefined]);
  expect(keys(song.tracks[1]!.bars)).toEqual([0, -1]);
});

test.each([
  [0, "-7 -6 -5 -4 -3 -2 -1 0 1 2 3 4 5 6 7"],
  [2, "3 4 -7 -6 -5 -4 -3 -2 -1 0 1 2 3 4 5"],
  [6, "-1 0 1 2 3 4 -7 6 7 -4 -3 -2 -1 0 1"],
  [7, "4 -7 -6 -5 -4 -3 -2 -1 0 1 2 3 4 5 6"],
  [11, "0 1 2 3 4 -7 -6 -5 -4 -3 -2 -1 0 1 2"],
])("from seven flats to seven sharps, written %i semitones lower", (index, written) => {
  // The keys run from -7 to 7, so the eighth number of a row is what C major becomes: two
  // semitones lower it has two flats. Results stay within seven accidentals: seven flats lowered
  // by two would need nine, and is written with three sharps instead.
  const keys = Array.from({ length: 15 }, (_, at) => transposeKey(at - 7, index));
  expect(keys.join(" ")).toBe(written);
});
