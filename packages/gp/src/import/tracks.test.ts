/*
 * Builds small scores from XML snippets, runs them through importScore and compares the resulting
 * song model and warning counts with literal values. Small builders make the sounds, automations,
 * staves and chord diagrams, and the cases append them to the GUITAR track or place them in a
 * track of their own. Sounds and automations have to agree on ids, since an automation finds its
 * sound by a joined string. The cases share only constants and pure builders, so they can run in
 * any order.
 */
import { trackKind } from "@quavrelle/model";
import { describe, expect, test } from "vitest";
import { decodeFlags, type TrackFlags } from "../archive/configurations.ts";
import {
  GUITAR,
  importScore,
  properties,
  property,
  stringNote,
  tuning,
  warningCounts,
} from "../testing/score.ts";

/**
 * Drops the bars so that an exact comparison sees only the track's own fields. As rows is spread
 * last, a tracks entry in it would replace content.
 */
const trackOf = (content: string, rows: Parameters<typeof importScore>[0] = {}) => {
  const { bars: _, ...track } = importScore({ tracks: [content], ...rows }).song.tracks[0]!;
  return track;
};
const guitar = { name: "Guitar", midiProgram: 0, tuning: [40, 45, 50, 55, 59, 64] };

/**
 * Automations name this sound by path, name and role, so sound("a", 29) answers to "P;a;User".
 * With LSB fixed at 3 the bank is msb * 128 + 3: 3 by default, 131 for an msb of 1.
 */
const sound = (name: string, program: number, msb = 0): string =>
  `<Sound><Name>${name}</Name><Path>P</Path><Role>User</Role><MIDI><LSB>3</LSB><MSB>${msb}</MSB><Program>${program}</Program></MIDI></Sound>`;

// Each row lists only what differs from the plain guitar. In the colour, 300 is clamped to 255,
// which gives ff, and 16 gives 10. A program named after the sounds replaces 29 with 30 but keeps
// the first sound's bank of 3. The mixer reads the numbers at indexes 11 and 12, hence the eleven
// zeros before them.
test.each<[string, string, object]>([
  [
    "colour, as far as it is one",
    "<Color>300 16 0</Color><ShortName>Gtr</ShortName>",
    { color: "#ff1000", shortName: "Gtr" },
  ],
  ["no short name that says nothing new", "<ShortName>Guitar</ShortName>", {}],
  [
    "its first sound",
    `<Sounds>${sound("a", 29, 1)}${sound("b", 30)}</Sounds>`,
    { midiProgram: 29, midiBank: 131 },
  ],
  [
    "a program named later",
    `<Sounds>${sound("a", 29)}</Sounds><GeneralMidi><Program>30</Program></GeneralMidi>`,
    { midiProgram: 30, midiBank: 3 },
  ],
  [
    "the mixer: a fader at 0.8 is a sound as recorded",
    "<RSE><ChannelStrip><Parameters>0 0 0 0 0 0 0 0 0 0 0 0.25 0.68</Parameters></ChannelStrip></RSE>",
    { balance: 4, volume: 13 },
  ],
  [
    "what is heard",
    "<PlaybackState>Solo</PlaybackState><LetRingThroughout />",
    { isSolo: true, autoLetRing: true },
  ],
  [
    "bars per system",
    "<SystemsDefautLayout>4</SystemsDefautLayout><SystemsLayout>2 x 0</SystemsLayout>",
    {
      defaultSystemsLayout: 4,
      systemsLayout: [2, 4],
    },
  ],
])("reads %s", (_, content, expected) => {
  expect(trackOf(GUITAR + content)).toEqual({ ...guitar, ...expected });
});

test("a track of two staves becomes two tracks of one instrument", () => {
  const staff = (...pitches: readonly number[]): string =>
    `<Staff><Properties><Name>Own</Name>${tuning(...pitches)}${property("CapoFret", "<Fret>2</Fret>")}</Properties></Staff>`;
  // The master bar names one bar per staff, not per track: bars 0 and 1 go to the two staves of
  // Duo, and the guitar takes bar 0 again.
  const { song } = importScore({
    tracks: [`<Name>Duo</Name><Staves>${staff(40, 45)}${staff(28, 33)}</Staves>`, GUITAR],
    bars: ["<Clef>G2</Clef><Voices>0</Voices>", "<Clef>F4</Clef><Voices>0</Voices>"],
    masterBars: ["<Bars>0 1 0</Bars>"],
  });
  expect(song.tracks).toMatchObject([
    { name: "Duo", tuning: [40, 45], tuningName: "Own", capo: 2 },
    { name: "Duo", tuning: [28, 33], staffOfPrevious: true, bars: [{ clef: "f4" }] },
    { name: "Guitar" },
  ]);
  // toMatchObject passes over surplus fields, so the missing mark needs a check of its own.
  expect(song.tracks[2]).not.toHaveProperty("staffOfPrevious");
});

// Program 10 lies in the keyboard range, but that counts only when the type is empty. A type
// ending in "guitar" gives strings before any fret is looked at, and a piano is pitched without a
// warning. The flute is neither, so its fret of -5 decides: it becomes pitched, and losing its
// tuning is reported.
test.each<[string, string, number, "strings" | "pitched", object]>([
  ["a guitar that sounds like a music box, however high", "steelGuitar", 30, "strings", {}],
  ["a guitar with a note beyond its neck", "steelGuitar", -5, "strings", { "fret-beyond-neck": 1 }],
  ["a piano, though the file gives it strings", "acousticPiano", 3, "pitched", {}],
  ["a flute with notes beyond any neck", "flute", -5, "pitched", { "keyboard-tuning-dropped": 1 }],
])("%s", (_, type, fret, kind, warnings) => {
  const content = `${GUITAR}<InstrumentSet><Type>${type}</Type></InstrumentSet><Sounds>${sound("a", 10)}</Sounds>`;
  const result = importScore({ tracks: [content], notes: [stringNote(5, fret)] });
  expect(trackKind(result.song.tracks[0]!)).toBe(kind);
  expect(warningCounts(result)).toEqual(warnings);
});

test("a staff whose every note rings says so once", () => {
  const ringing = `<LetRing />${stringNote(5, 0)}`;
  const { song } = importScore({ notes: [ringing, ringing] });
  expect(song.tracks[0]).toMatchObject({ autoLetRing: true });
  // Searching the serialized bars finds a leftover mark at any depth.
  expect(JSON.stringify(song.tracks[0]!.bars)).not.toContain("isLetRing");
});

test("the views say what is shown of a track", () => {
  const trackFlags: readonly TrackFlags[] = [decodeFlags(0x12), decodeFlags(0)];
  const { song } = importScore(
    { tracks: [GUITAR, GUITAR], masterBars: ["<Bars>0 0</Bars>"] },
    {
      partConfiguration: {
        scoreViews: [
          { isMultiRest: true, trackFlags },
          { isMultiRest: false, trackFlags: [] },
          { isMultiRest: true, trackFlags: [] },
        ],
        trailingValue: 0,
      },
      layoutConfiguration: {
        zoomLevel: 0,
        view: 0,
        isMultiVoiceCursor: false,
        trackVisibility: [true, false],
        unknownTrackFlags: [0, 0],
        trailingValue: 0,
      },
    },
  );
  // The first view stands for all tracks together and the next two for one track each, so only
  // track 1 has multi-bar rests of its own. Flags of 0 fall back to standard notation, which hides
  // the second track's tablature.
  expect(song).toMatchObject({
    multiTrackMultiBarRest: true,
    perTrackMultiBarRest: [1],
    tracks: [{ showStandardNotation: false }, { showTablature: false, isVisibleOnMultiTrack: false }],
  });
});

const automation = (type: string, bar: number, position: number, value: string): string =>
  `<Automation><Type>${type}</Type><Bar>${bar}</Bar><Position>${position}</Position><Value>${value}</Value></Automation>`;

/**
 * The four voices give the four bars that the expectations below list.
 */
const barsWith = (automations: string, content = "") => {
  const result = importScore({
    tracks: [`${GUITAR}${content}<Automations>${automations}</Automations>`],
    voices: Array(4).fill("<Beats>0</Beats>"),
  });
  return { ...result, bars: result.song.tracks[0]!.bars };
};

// The first automation names the sound that the track already starts with, so it is no change. The
// "?" matches no id and leaves only a warning.
test("sounds change where they really do", () => {
  const { bars, ...result } = barsWith(
    automation("Sound", 0, 0, "P;a;User") +
      automation("Sound", 1, 0.5, "P;b;User") +
      automation("Sound", 2, 0, "?"),
    `<Sounds>${sound("a", 29)}${sound("b", 30)}</Sounds>`,
  );
  expect(bars.map(({ soundChanges }) => soundChanges)).toEqual([
    undefined,
    [{ position: 0.5, midiProgram: 30, midiBank: 3 }],
    undefined,
    undefined,
  ]);
  expect(warningCounts(result)).toEqual({ "sound-automation-unresolved": 1 });
});

// A second "0 1" while the pedal is down adds nothing. In bar 2 the later position is written
// first, yet the result follows the positions: up at 0.5, then down at 0.75. Bar 9 lies past the
// end and is dropped.
test("the pedal goes down and up in turns", () => {
  const { bars } = barsWith(
    automation("SustainPedal", 0, 0.5, "0 1") +
      automation("SustainPedal", 1, 0, "0 1") +
      automation("SustainPedal", 2, 0.75, "0 1") +
      automation("SustainPedal", 2, 0.5, "0 3") +
      automation("SustainPedal", 9, 0, "0 3"),
  );
  expect(bars.map(({ sustainPedals }) => sustainPedals?.map(({ type }) => type).join(" "))).toEqual([
    "down",
    undefined,
    "up down",
    undefined,
  ]);
});

describe("chords", () => {
  const diagram = (attributes: string, content: string): string =>
    `<Diagram ${attributes}>${content}</Diagram>`;
  const items = [
    `<Item id="7" name="F">${diagram(
      'stringCount="6" baseFret="0"',
      '<Fret string="0" fret="1" /><Fret string="5" fret="1" /><Fingering><Position finger="Index" fret="1" /><Position finger="Index" fret="1" /><Position finger="None" fret="4294967295" /></Fingering>',
    )}</Item>`,
    `<Item id="8" name="Up">${diagram(
      'stringCount="2" baseFret="2"',
      '<Fret string="0" fret="1" /><Property name="ShowFingering" value="false" />',
    )}</Item>`,
    '<Item id="9" name="C" />',
  ];
  const track = `<Name>G</Name>${properties(tuning(40, 45), property("DiagramCollection", `<Items>${items.join("")}</Items>`))}`;

  test("stand at the beats that name them, the others on the track", () => {
    const { song } = importScore({ tracks: [track], beats: ["<Notes>0</Notes><Chord>7</Chord>"] });
    // Two index finger positions on fret 1 make a single barre there, and the position of no
    // finger leaves no trace. Strings without a fret hold -1.
    expect(song.tracks[0]!.bars[0]!.voices[0]!.beats[0]!.chord).toEqual({
      name: "F",
      strings: [1, -1, -1, -1, -1, 1],
      barreFrets: [1],
    });
    // Chord 7 is missing because a beat names it; the others keep the file's order. For "Up", a
    // base fret of 2 gives a first fret of 3, and fret 1 becomes 3 too. Its string 0 comes last in
    // the list. An item without a diagram keeps just its name and is marked as showing none.
    expect(song.tracks[0]!.chords).toEqual([
      { name: "Up", firstFret: 3, strings: [-1, 3], showFingering: false },
      { name: "C", showDiagram: false, showFingering: false },
    ]);
  });
});
