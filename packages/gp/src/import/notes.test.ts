/*
 * Imports scores of a few notes and checks what becomes of each note in the song. Tables cover the
 * markings of a single note and the shapes of bends; single tests cover what depends on the track,
 * namely keyboards, clashes on a string and drum kits. Notes are built as XML text by the helpers
 * and go through the full import, so a failure can lie in the parsing or in the later conversion.
 * Several tests look at the warnings too, since a repair has to be reported and a normal reading
 * has to stay silent.
 */
import type { NoteModel } from "@quavrelle/model";
import { describe, expect, test } from "vitest";
import {
  GUITAR,
  importScore,
  properties,
  property,
  stringNote,
  warningCounts,
  xProperties,
} from "../testing/score.ts";

const notesOf = (rows: Parameters<typeof importScore>[0]): readonly NoteModel[] =>
  importScore(rows).song.tracks[0]!.bars.flatMap(({ voices }) =>
    voices.flatMap(({ beats }) => beats.flatMap(({ notes }) => notes)),
  );

const float = (name: string, value: number): string => property(name, `<Float>${value}</Float>`);
/**
 * The "Bended" property is the switch: without it the reader ignores the points. The names get
 * their prefix here, so DestinationValue is written as BendDestinationValue.
 */
const bend = (points: Readonly<Record<string, number>>): readonly string[] => [
  property("Bended"),
  ...Object.entries(points).map(([name, value]) => float(`Bend${name}`, value)),
];

/** A note on the open first string and what it is expected to have beside that place. */
test.each<[string, readonly string[] | string, object]>([
  ["a dead, palm muted note", [property("Muted"), property("PalmMuted")], { isDead: true, isPalmMute: true }],
  ["a property without its switch", [property("Muted", "")], {}],
  [
    "let ring, a ghost note",
    "<LetRing /><AntiAccent>Normal</AntiAccent>",
    { isGhost: true, isLetRing: true },
  ],
  ["of several accents the last", "<Accent>21</Accent>", { isStaccato: true, accent: "tenuto" }],
  [
    "fingers",
    "<LeftFingering>I</LeftFingering><RightFingering>P</RightFingering>",
    {
      fingering: { left: "index", right: "thumb" },
    },
  ],
  [
    "an ornament and vibrato",
    "<Ornament>Turn</Ornament><Vibrato>Wide</Vibrato>",
    {
      vibrato: "wide",
      ornament: "turn",
    },
  ],
  [
    "a harmonic with the place where it is touched",
    [property("HarmonicType", "<HType>Artificial</HType>"), property("HarmonicFret", "<HFret>2.4</HFret>")],
    { harmonic: { type: "artificial", artificialKey: 2.4 } },
  ],
  [
    "a slide in and a pick slide",
    [property("Slide", "<Flags>81</Flags>")],
    {
      slide: { out: "pickSlideDown", in: "fromBelow" },
    },
  ],
  [
    "the spelling of the written pitch",
    [
      property("ConcertPitch", "<Pitch><Accidental>#</Accidental></Pitch>"),
      property("TransposedPitch", "<Pitch><Accidental>b</Accidental></Pitch>"),
    ],
    { accidental: "flat" },
  ],
  [
    "no spelling of another pitch, as files have it for detuned strings",
    [
      property(
        "TransposedPitch",
        "<Pitch><Step>E</Step><Accidental>b</Accidental><Octave>5</Octave></Pitch>",
      ),
    ],
    {},
  ],
  ["the spelling in older files", "<Accidental>Flat</Accidental>", { accidental: "flat" }],
  [
    "a trill, stored as the pitch that it leads to",
    `<Trill>67</Trill>${xProperties({ 688062467: 60 })}`,
    {
      trill: { fret: 3, speed: "thirtySecond" },
    },
  ],
])("reads %s", (_, content, expected) => {
  // Text is put in front as child elements of the note, while a list goes in among its properties.
  // The two are read from different places.
  const note = typeof content === "string" ? content + stringNote(5, 0) : stringNote(5, 0, ...content);
  // A second note keeps the first from being a track that rings throughout.
  const [read] = notesOf({ notes: [note, stringNote(5, 0)] });
  // The file counts strings from 0 at the lowest, the song from 1 at the highest, so 5 becomes 1
  // on six strings. The strict comparison also fails on a key that is present but undefined, so
  // the cases that expect nothing extra really prove it. The trill's pitch of 67 lies three
  // semitones above the open string's 64, hence fret 3.
  expect(read).toStrictEqual({ string: 1, fret: 0, ...expected });
});

/** Points are written as place:quarter tones. */
test.each<[string, Record<string, number>, string, string]>([
  ["up", { DestinationValue: 100 }, "bend", "0:0 60:4"],
  ["already bent", { OriginValue: 50, DestinationValue: 50 }, "prebend", "0:2 60:2"],
  ["up and back", { MiddleValue: 100 }, "bendRelease", "0:0 30:4 60:0"],
  [
    "held at the top",
    { MiddleValue: 100, MiddleOffset1: 20, MiddleOffset2: 50 },
    "bendRelease",
    "0:0 12:4 30:4 60:0",
  ],
  ["straight through the middle", { MiddleValue: 50, DestinationValue: 100 }, "bend", "0:0 60:4"],
  [
    "a quarter tone up, halfway in the middle",
    { MiddleValue: 12, MiddleOffset1: 12, DestinationValue: 25 },
    "bend",
    "0:0 60:1",
  ],
  [
    "held, then up",
    { MiddleValue: 0, MiddleOffset1: 50, MiddleOffset2: 50, DestinationValue: 100 },
    "bend",
    "0:0 30:0 60:4",
  ],
  [
    "up, then held",
    { MiddleValue: 100, MiddleOffset1: 25, MiddleOffset2: 25, DestinationValue: 100 },
    "bend",
    "0:0 15:4 60:4",
  ],
  [
    "let down and bent again",
    { OriginValue: 100, MiddleValue: 0, MiddleOffset1: 50, DestinationValue: 100 },
    "custom",
    "0:4 30:0 60:4",
  ],
  ["no point before the last", { OriginOffset: 60, MiddleValue: 100 }, "bendRelease", "36:0 36:4 60:0"],
])("the shape of a bend: %s", (_, points, type, expected) => {
  // Only the points a case names are written, so the others rest on the importer's defaults. The
  // middle stands at 50 unless told otherwise, and in the last case it can't come before the
  // origin, so both fall on 36.
  const [note] = notesOf({ notes: [stringNote(5, 0, ...bend(points))] });
  expect(note?.bend?.type).toBe(type);
  // The file's places run to 100 and the song's to 60, so 20 becomes 12. A value of 100 is four
  // quarter tones and 25 is one. A middle point that lies on the straight line between its
  // neighbours is dropped, even when rounding puts it slightly off, as with 12 on the way to 25.
  expect(note?.bend?.points.map(({ offset, quarterTones }) => `${offset}:${quarterTones}`).join(" ")).toBe(
    expected,
  );
});

test("a keyboard's notes become pitches, whatever strings the file made up for them", () => {
  const piano = `<InstrumentSet><Type>acousticPiano</Type></InstrumentSet>${GUITAR}`;
  // Fret -4 can't be played on a string, but it still gives a pitch: four below the lowest
  // string's 40 is 36, which is octave 3, tone 0.
  const result = importScore({ tracks: [piano], notes: [stringNote(0, -4)] });
  expect(result.song.tracks[0]).toMatchObject({
    bars: [{ voices: [{ beats: [{ notes: [{ octave: 3, tone: 0 }] }] }] }],
  });
  // The track's XML does contain the guitar's tuning, so this shows that a keyboard drops it.
  expect(result.song.tracks[0]!.tuning).toBeUndefined();
  expect(result.warnings).toEqual([]);
});

test("of two notes on one string the struck one stays", () => {
  const tied = `<Tie origin="false" destination="true" />${stringNote(5, 3)}`;
  const result = importScore({
    notes: [stringNote(5, 3), tied, stringNote(5, 7)],
    beats: ["<Notes>0</Notes>", "<Notes>1 2</Notes>"],
  });
  // Both notes of the second beat want string 1. The tied one comes first in the beat and has a
  // partner to go on from, yet the struck fret 7 wins and the loss is reported once.
  expect(result.song.tracks[0]!.bars[0]!.voices[0]!.beats[1]!.notes).toEqual([{ string: 1, fret: 7 }]);
  expect(warningCounts(result)).toEqual({ "overlapping-note-approximated": 1 });
});

describe("drums", () => {
  // Gives only the number that is played in, not the one that sounds, so the importer has to find
  // the latter.
  const drum = (name: string, id: number): string =>
    `<Articulation><Name>${name}</Name><StaffLine>3</StaffLine><InputMidiNumbers>${id}</InputMidiNumbers></Articulation>`;
  const kit = `<InstrumentSet><Type>drumKit</Type><Elements><Element><Name>Snare</Name><Articulations>${drum("hit", 38)}${drum("rim", 91)}</Articulations></Element></Elements></InstrumentSet>`;
  const articulation = (value: number): string => `<InstrumentArticulation>${value}</InstrumentArticulation>`;

  test("are places in the kit; one that it lacks is added once", () => {
    // 1 is a place in the kit of two, the rim. 200 is no place in it, so it is taken as an id and
    // added at place 2, which both of its notes then share with a single warning.
    const result = importScore({ tracks: [kit], notes: [1, 200, 200].map(articulation) });
    const [track] = result.song.tracks;
    expect(track!.bars[0]!.voices[0]!.beats.map(({ notes }) => notes)).toEqual([
      [{ articulation: 1 }],
      [{ articulation: 2 }],
      [{ articulation: 2 }],
    ]);
    // A rim shot plays the snare when the file doesn't say what it plays.
    expect(track!.percussionArticulations).toMatchObject([
      { id: 38, outputMidiNumber: 38 },
      { id: 91, outputMidiNumber: 38 },
      { id: 200, outputMidiNumber: 127 },
    ]);
    expect(warningCounts(result)).toEqual({ "articulation-unknown": 1 });
  });

  test("of older files stand where the editor's own kit has them", () => {
    const element = (number: number): string =>
      properties(
        property("Element", `<Element>${number}</Element>`),
        property("Variation", "<Variation>0</Variation>"),
      );
    const drums = '<GeneralMidi table="Percussion" />';
    // The track brings no kit of its own, so the names and staff lines expected below can't come
    // from the file. Elements 0 and 1 are found by number, and as both are known there is nothing
    // to warn of.
    const result = importScore({ tracks: [drums], notes: [element(0), element(1)] });
    expect(result.song.tracks[0]!.percussionArticulations).toMatchObject([
      { elementType: "Kick Drum", staffLine: 7, outputMidiNumber: 36 },
      { elementType: "Snare", staffLine: 3, outputMidiNumber: 38 },
    ]);
    expect(result.warnings).toEqual([]);
  });
});
