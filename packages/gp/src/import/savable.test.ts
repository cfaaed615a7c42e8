/*
 * Makes many damaged copies of one densely filled score and checks that each copy which still
 * imports gives a song that `repairAndValidate` finds no errors in. A copy differs from the score
 * in a single place, where one number is replaced or one element is cut out. Copies that the
 * importer refuses count as passing, so the unchanged score is tested first to show that the
 * fixture itself opens and saves.
 */
import { repairAndValidate } from "@quavrelle/model";
import { expect, test } from "vitest";
import {
  GUITAR,
  importXml,
  properties,
  property,
  scoreXml,
  stringNote,
  tuning,
  xProperties,
} from "../testing/score.ts";

/**
 * The bar and position are numbers too, so the number test also varies where each automation
 * stands.
 */
const automation = (type: string, value: string): string =>
  `<Automation><Type>${type}</Type><Bar>0</Bar><Position>0.5</Position><Value>${value}</Value></Automation>`;
const float = (name: string, value: number): string => property(name, `<Float>${value}</Float>`);

/**
 * Numbers stand here both as text and in attributes, and the number pattern in the tests below
 * reaches both.
 */
const guitar = [
  GUITAR,
  "<Color>1 2 3</Color><SystemsDefautLayout>4</SystemsDefautLayout><SystemsLayout>2</SystemsLayout>",
  "<Sounds><Sound><Name>S</Name><MIDI><LSB>0</LSB><MSB>1</MSB><Program>25</Program></MIDI></Sound></Sounds>",
  "<RSE><ChannelStrip><Parameters>0 0 0 0 0 0 0 0 0 0 0 0.5 0.7</Parameters></ChannelStrip></RSE>",
  "<Transpose><Chromatic>2</Chromatic><Octave>-1</Octave></Transpose><InstrumentSet><LineCount>4</LineCount></InstrumentSet>",
  `<Automations>${automation("Sound", ";S;")}${automation("SustainPedal", "0 1")}</Automations>`,
  properties(
    tuning(38, 45, 50, 55, 59, 64),
    property("CapoFret", "<Fret>2</Fret>"),
    property(
      "DiagramCollection",
      '<Items><Item id="1" name="F"><Diagram stringCount="6" baseFret="1"><Fret string="0" fret="1" /></Diagram></Item></Items>',
    ),
  ),
].join("");
const drums =
  "<InstrumentSet><Type>drumKit</Type><Elements><Element><Name>Snare</Name><Articulations><Articulation><StaffLine>3</StaffLine><InputMidiNumbers>38</InputMidiNumbers><OutputMidiNumber>38</OutputMidiNumber></Articulation></Articulations></Element></Elements></InstrumentSet>";

/** A little of everything that a file says with numbers. */
const XML = scoreXml({
  score:
    "<ScoreSystemsDefaultLayout>4</ScoreSystemsDefaultLayout><ScoreSystemsLayout>2 3</ScoreSystemsLayout>",
  masterTrack: `<Automations>${automation("Tempo", "120 2")}</Automations>`,
  tracks: [guitar, drums],
  masterBars: [
    [
      '<Bars>0 1</Bars><Time>6/8</Time><Repeat start="false" end="true" count="2" />',
      "<Key><AccidentalCount>2</AccidentalCount></Key><AlternateEndings>1 2</AlternateEndings>",
      "<Fermatas><Fermata><Offset>1/2</Offset><Length>0.5</Length></Fermata></Fermatas>",
      xProperties({ 1124139010: 8, 1124139264: 4, 1124139265: 2, 1124073984: 2 }),
    ].join(""),
  ],
  bars: [`<Voices>0 -1</Voices>${xProperties({ 1124139520: 2 })}`, "<Voices>1</Voices>"],
  voices: ["<Beats>0 1</Beats>", "<Beats>2</Beats>"],
  beats: [
    "<GraceNotes>OnBeat</GraceNotes><Notes>0</Notes>",
    `<Notes>1 2</Notes><Chord>1</Chord><Timer>3</Timer><Whammy originValue="0" middleValue="-50" middleOffset1="20" middleOffset2="30" destinationValue="-100" destinationOffset="100" />${properties(property("BarreFret", "<Fret>3</Fret>"), property("BarreString", "<String>1</String>"))}`,
    "<Notes>3</Notes>",
  ],
  notes: [
    stringNote(4, 3),
    `<Trill>67</Trill><Accent>1</Accent>${stringNote(
      3,
      5,
      property("Bended"),
      float("BendMiddleValue", 100),
      float("BendMiddleOffset1", 20),
      float("BendDestinationOffset", 90),
      property("HarmonicType", "<HType>Natural</HType>"),
      property("HarmonicFret", "<HFret>2.4</HFret>"),
    )}`,
    stringNote(2, 5),
    "<InstrumentArticulation>0</InstrumentArticulation>",
  ],
  rhythms: ['<NoteValue>Eighth</NoteValue><AugmentationDot count="1" /><PrimaryTuplet num="3" den="2" />'],
});

/** The text with one match of the pattern replaced, for every match. */
const variantsOf = (pattern: RegExp, replacement: string): readonly string[] =>
  Array.from(
    XML.matchAll(pattern),
    ({ 0: found, index }) => XML.slice(0, index) + replacement + XML.slice(index + found.length),
  );

/** The errors that would keep the song of a score from being saved, unless it doesn't even open. */
function savingErrors(xml: string): readonly unknown[] {
  // Declared outside the `try` so that only the import may fail quietly; an exception from
  // `repairAndValidate` still fails the test.
  let song: ReturnType<typeof importXml>["song"];
  try {
    song = importXml(xml).song;
  } catch {
    // A refused file leaves no song that could fail to save, so it adds no errors.
    return [];
  }
  // Returns the errors themselves rather than a count, so a failed expectation shows what was
  // wrong.
  return repairAndValidate(song).errors;
}

test("the score itself opens without a warning", () => {
  // This must come first: `savingErrors` would also return an empty list for a score that doesn't
  // import, but here the exception fails the test.
  expect(importXml(XML).warnings).toEqual([]);
  expect(savingErrors(XML)).toEqual([]);
});

// Covers zero, a negative, values far outside usual ranges, an integer too large to be held
// exactly, and a word that `Number` accepts but `parseInt` doesn't.
test.each(["0", "-1", "5000", "-5000", "99999999999999999999", "Infinity"])(
  "what opens can be saved, whichever number is %s",
  (number) => {
    // The lookarounds need a delimiter on both sides, so digits in names such as `middleOffset1`
    // stay as they are. They consume nothing, so `6/8` gives two variants, one for each number.
    const variants = variantsOf(/(?<=[>"/ ])-?\d+(\.\d+)?(?=["</ ])/g, number);
    // Without variants the next expectation would hold trivially, so this fails if the pattern
    // stops matching the fixture.
    expect(variants.length).toBeGreaterThan(100);
    expect(variants.flatMap(savingErrors)).toEqual([]);
  },
);

test("what opens can be saved, whatever is missing", () => {
  // The first alternative takes an element that holds only text, the second a self-closing one. An
  // element with child elements is never cut out whole; only its innermost parts go, one at a
  // time.
  const variants = variantsOf(/<(\w+)[^>]*>[^<]*<\/\1>|<\w+[^>]*\/>/g, "");
  expect(variants.length).toBeGreaterThan(50);
  expect(variants.flatMap(savingErrors)).toEqual([]);
});
