import {
  type BeatModel,
  createPresetSong,
  midiNumberOf,
  type NoteModel,
  notesOfBar,
  realValue,
  type SongModel,
  TRACK_PRESETS,
  type TrackPresetId,
  updateBeat,
  withTrueTies,
  writtenPitch,
} from "@quavrelle/model";
import { anySong, at, richSong, song, withFields } from "@quavrelle/model/testing";
import fc from "fast-check";
import { describe, expect, test } from "vitest";
import { entryData, type GpArchive, replaceGpArchiveEntries, SCORE_GPIF_ENTRY } from "../archive/archive.ts";
import { decodeBinaryStylesheet } from "../archive/stylesheet.ts";
import { parseGpif } from "../gpif/document.ts";
import { archiveToModel } from "../import/song.ts";
import { gpifDefects } from "../testing/defects.ts";
import { archiveFromModel } from "./archive.ts";
import { inFileTerms } from "./file-terms.ts";
import { diffValues, plainSpoken } from "./loss.ts";
import { archiveFromModelSeedless } from "./skeleton.ts";

const songIn = (archive: GpArchive): SongModel => archiveToModel(archive).song;
const scoreIn = (archive: GpArchive): string => new TextDecoder().decode(archive.scoreGpif);
const matches = (text: string, pattern: RegExp): readonly string[] =>
  Array.from(text.matchAll(pattern), ([, found]) => found!);

/** Writes the edited song over the file of the original one, where it must lose nothing. */
async function exported(original: SongModel, edit: (song: SongModel) => SongModel): Promise<string> {
  const { archive: seed } = await archiveFromModelSeedless(original);
  const edited = edit(songIn(seed));
  const { archive, loss } = archiveFromModel(edited, seed);
  expect(loss).toEqual([]);
  expect(gpifDefects(parseGpif(archive.scoreGpif))).toEqual([]);
  return scoreIn(archive);
}

test.each(Object.keys(TRACK_PRESETS) as TrackPresetId[])("a new song for %s loses nothing", async (id) => {
  const created = createPresetSong(id, { title: "New", trackName: "Mine" });
  const { archive, loss } = await archiveFromModelSeedless(created);
  expect(loss).toEqual([]);
  expect(songIn(archive)).toEqual(created);
  expect(matches(scoreIn(archive), /<Type>(Sound)</g)).toHaveLength(1);
  expect(gpifDefects(parseGpif(archive.scoreGpif))).toEqual([]);
});

test("a note tied into the second ending keeps the fret from before the first, and is struck when the repeat has gone", async () => {
  const written = song("w@1:5 | w@1:7 | w@1:5+tiedToPrevious");
  const played = withFields(written, {
    "masterBars[0].repeatStart": true,
    "masterBars[1].repeatEnd": { count: 2 },
    "masterBars[1].alternateEndings": [1],
    "masterBars[2].alternateEndings": [2],
  });
  const { archive, loss } = await archiveFromModelSeedless(played);
  expect(loss).toEqual([]);
  expect(songIn(archive).tracks[0]!.bars).toEqual(played.tracks[0]!.bars);
  const struck = archiveFromModel({ ...songIn(archive), masterBars: written.masterBars }, archive);
  expect(struck.loss).toEqual([]);
  expect(songIn(struck.archive).tracks[0]!.bars).toEqual(song("w@1:5 | w@1:7 | w@1:5").tracks[0]!.bars);
});

test("a new song's file shows elsewhere what is shown here", async () => {
  const { archive } = await archiveFromModelSeedless(song("w"));
  const sheet = decodeBinaryStylesheet(entryData(archive, "Content/BinaryStylesheet")!);
  expect(Object.fromEntries(sheet)).toMatchObject({
    "StandardNotation/hideDynamics": false,
    "System/bracketExtendMode": 1,
    "Header/Title": "%TITLE%",
    "Header/TitleAlignment": 1,
    "Footer/PageNumber": "%PAGE%/%PAGES%",
  });
});

const music = song(`
  guitar: q@1:5 q@2:3,3:2 h@6:0 | q q q q | w@4:2 | w
  bass: w | w | w | w`);

const onBeat = (beat: Partial<BeatModel>) => (edited: SongModel) =>
  updateBeat(edited, at(0, 0), (before) => ({ ...before, ...beat }));
const onNote = (note: Partial<NoteModel>) => (edited: SongModel) =>
  updateBeat(edited, at(0, 0), (before) => ({
    ...before,
    notes: before.notes.map((old) => ({ ...old, ...note }) as NoteModel),
  }));
const fields = (changes: Readonly<Record<string, unknown>>) => (edited: SongModel) =>
  withFields(edited, changes);

describe("edits that the file holds", () => {
  test.each<[string, (song: SongModel) => SongModel, ...string[]]>([
    ["a length of its own", onBeat({ duration: "eighth", dots: 1 }), '<AugmentationDot count="1"/>'],
    ["a tuplet", onBeat({ tuplet: { numerator: 3, denominator: 2 } }), '<PrimaryTuplet num="3" den="2"/>'],
    ["a tremolo", onBeat({ duration: "half", tremoloPicking: "sixteenth" }), "<Tremolo>1/4</Tremolo>"],
    ["a slow arpeggio", onBeat({ strum: { direction: "arpeggioUp", speed: "slow" } }), "<Arpeggio>Up<"],
    [
      "lyrics",
      onBeat({ lyrics: ["la", ""] }),
      "<Lyrics><Line><![CDATA[la]]></Line><Line><![CDATA[]]></Line>",
    ],
    [
      "a straight whammy with its middle",
      onBeat({
        whammy: {
          type: "dive",
          points: [
            { offset: 0, value: 0 },
            { offset: 60, value: -4 },
          ],
        },
      }),
      'middleValue="-50.000000" destinationValue="-100.000000" originOffset="0.000000" middleOffset1="50.000000"',
    ],
    [
      "a chord",
      onBeat({ chord: { name: "F#m/C#", firstFret: 2, strings: [2, 2, 2, 4, 4, 2], barreFrets: [2] } }),
      '<KeyNote step="F" accidental="Sharp"/><BassNote step="C" accidental="Sharp"/>',
    ],
    [
      "a chord with a barre that leaves out a string",
      onBeat({ chord: { name: "C", firstFret: 3, strings: [3, 5, 5, 5, 3, -1], barreFrets: [3] } }),
      '<Position finger="Index" fret="1" string="1"/><Position finger="Index" fret="1" string="5"/></Fingering>',
    ],
    [
      "a soft grace note in one beat",
      onBeat({
        dynamics: "pp",
        grace: { type: "onBeat", duration: "sixteenth", notes: [{ string: 1, fret: 3 }] },
      }),
      "<GraceNotes>OnBeat</GraceNotes><Dynamic>PP</Dynamic>",
    ],
    ["a tapped beat", onBeat({ tap: true }), '<Property name="Tapped"><Enable/></Property>'],
    [
      "a string held before it is let down",
      onNote({
        bend: {
          type: "prebendRelease",
          points: [
            { offset: 0, quarterTones: 4 },
            { offset: 30, quarterTones: 4 },
            { offset: 60, quarterTones: 0 },
          ],
        },
      }),
      '<Property name="BendMiddleValue"><Float>100.000000</Float>',
    ],
    ["accents", onNote({ accent: "heavy", isStaccato: true }), "<Accent>5</Accent>"],
    ["slides", onNote({ slide: { out: "legato", in: "fromBelow" } }), "<Flags>18</Flags>"],
    [
      "a natural harmonic at its node",
      onNote({ fret: 3, harmonic: { type: "natural" } }),
      "<HFret>3.200000</HFret>",
    ],
    ["a harmonic", onNote({ harmonic: { type: "pinch", artificialKey: 12 } }), "<HFret>12.000000</HFret>"],
    ["a trill", onNote({ trill: { fret: 7, speed: "sixteenth" } }), "<Trill>71</Trill>"],
    [
      "a bend",
      onNote({
        bend: {
          type: "bend",
          points: [
            { offset: 0, quarterTones: 0 },
            { offset: 60, quarterTones: 4 },
          ],
        },
      }),
      '<Property name="BendMiddleValue"><Float>50.000000</Float>',
      '<Property name="BendDestinationOffset"><Float>100.000000</Float>',
    ],
    [
      "a bend that is reached early and held",
      onNote({
        bend: {
          type: "bend",
          points: [
            { offset: 0, quarterTones: 0 },
            { offset: 15, quarterTones: 4 },
            { offset: 60, quarterTones: 4 },
          ],
        },
      }),
      '<Property name="BendDestinationOffset"><Float>25.000000</Float>',
    ],
    [
      "a string that is held, then bent",
      onNote({
        bend: {
          type: "bend",
          points: [
            { offset: 0, quarterTones: 0 },
            { offset: 30, quarterTones: 0 },
            { offset: 60, quarterTones: 4 },
          ],
        },
      }),
      '<Property name="BendMiddleValue"><Float>0.000000</Float>',
    ],
    [
      "a dive of a quarter tone",
      onBeat({
        whammy: {
          type: "dive",
          points: [
            { offset: 0, value: 0 },
            { offset: 60, value: -1 },
          ],
        },
      }),
      'middleValue="-12.500000"',
    ],
    [
      "a note more",
      (edited) =>
        updateBeat(edited, at(0, 0), (beat) => ({ ...beat, notes: [...beat.notes, { string: 4, fret: 0 }] })),
    ],
    [
      "a section with outer blanks",
      fields({ "masterBars[1].section": { text: " B " } }),
      "<![CDATA[ B ]]></Text></Section><Bars>",
    ],
    [
      "a key",
      fields({ "masterBars[1].keySignature": { accidentals: -3, mode: "minor" } }),
      "<AccidentalCount>-3</AccidentalCount><Mode>Minor</Mode><TransposeAs>Flats</TransposeAs>",
    ],
    [
      "a third ending behind the first two",
      fields({
        "masterBars[1]": { alternateEndings: [1, 2], repeatEnd: { count: 2 } },
        "masterBars[2].alternateEndings": [3],
      }),
      '<Repeat start="false" end="true" count="3"/>',
    ],
    [
      "directions",
      fields({ "masterBars[2].directions": ["segno", "daCoda"] }),
      "<Target>Segno</Target><Jump>DaCoda<",
    ],
    [
      "a fermata",
      fields({ "masterBars[0].fermata": [{ offset: 1000, type: "long" }] }),
      "<Offset>25/24</Offset>",
    ],
    [
      "the tempo",
      fields({ tempoBpm: 90, tempoLabel: "Slow" }),
      "<Text><![CDATA[Slow]]></Text>",
      "<Value>90 2</Value>",
    ],
    [
      "tempo changes",
      fields({ "masterBars[1].tempoChanges": [{ position: 0.5, bpm: 60, isLinear: true }] }),
      "<Linear>true</Linear><Bar>1</Bar><Position>0.5</Position>",
    ],
    [
      "another sound",
      fields({ "tracks[0].midiProgram": 30, "tracks[0].midiBank": 130 }),
      "<LSB>2</LSB>",
      "<MSB>1</MSB>",
    ],
    [
      "a later sound",
      fields({ "tracks[0].bars[2].soundChanges": [{ position: 0, midiProgram: 40 }] }),
      "<![CDATA[Electric Guitar 40/0]]>",
    ],
    ["volume and balance", fields({ "tracks[0].volume": 8, "tracks[0].balance": 0 })],
    ["a capo", fields({ "tracks[0].capo": 3 })],
    ["let ring everywhere", fields({ "tracks[0].autoLetRing": true }), "<LetRingThroughout/>"],
    [
      "display settings",
      fields({ hideDynamics: true, barNumberDisplay: "hide", multiTrackTrackNamePolicy: "allSystems" }),
    ],
    [
      "bars per system",
      fields({ defaultSystemsLayout: 4, systemsLayout: [2, 3], "tracks[1].defaultSystemsLayout": 5 }),
      "<ScoreSystemsDefaultLayout>4<",
      "<ScoreSystemsLayout>2 3<",
      "<SystemsDefautLayout>5<",
    ],
    ["a pickup bar", fields({ "masterBars[0].isAnacrusis": true }), "<Anacrusis/>"],
    [
      "a pedal that is pressed and lifted",
      fields({
        "tracks[0].bars[0].sustainPedals": [{ position: 0.5, type: "down" }],
        "tracks[0].bars[2].sustainPedals": [{ position: 0, type: "up" }],
      }),
      "<Type>SustainPedal</Type>",
      "<Value>0 1</Value>",
      "<Value>0 3</Value>",
    ],
    ["hidden tracks", fields({ "tracks[1].isVisibleOnMultiTrack": false, "tracks[0].showTablature": false })],
  ])("%s", async (_, edit, ...expected) => {
    const score = await exported(music, edit);
    for (const text of expected) expect(score).toContain(text);
  });
});

const FIRST_BEATS = "tracks[0].bars[0].voices[0].beats";
const chord = { name: "Am", strings: [0, 1, 2, 2, 0, -1] };
const bend = {
  type: "bend",
  points: [
    { offset: 0, quarterTones: 0 },
    { offset: 60, quarterTones: 4 },
  ],
};

test.each<[string, before: Readonly<Record<string, unknown>>, changes: Readonly<Record<string, unknown>>]>([
  [
    "a trill goes on leading to its fret in another tuning",
    { [`${FIRST_BEATS}[0].notes[0].trill`]: { fret: 7, speed: "sixteenth" } },
    { "tracks[0].tuning": [38, 43, 48, 53, 57, 62], "tracks[0].tuningName": "Down" },
  ],
  [
    "a bent note stays tied when one comes in before it",
    { [`${FIRST_BEATS}[1].notes`]: [{ string: 1, fret: 5, tiedToPrevious: true, bend }] },
    {
      [`${FIRST_BEATS}[0].notes`]: [
        { string: 1, fret: 5 },
        { string: 2, fret: 5 },
      ],
    },
  ],
  [
    "a grace note comes between two tied notes",
    {
      [`${FIRST_BEATS}[0].notes`]: [{ string: 1, fret: 5 }],
      [`${FIRST_BEATS}[1].notes`]: [{ string: 1, fret: 5, tiedToPrevious: true }],
    },
    {
      [`${FIRST_BEATS}[1].grace`]: {
        type: "beforeBeat",
        duration: "eighth",
        notes: [{ string: 1, fret: 3 }],
      },
    },
  ],
  [
    "a note goes on with its grace note",
    { [`${FIRST_BEATS}[0].notes`]: [{ string: 1, fret: 5 }] },
    {
      [`${FIRST_BEATS}[1]`]: {
        duration: "quarter",
        notes: [{ string: 1, fret: 7, tiedToPrevious: true }],
        grace: { type: "beforeBeat", duration: "eighth", notes: [{ string: 1, fret: 7, bend }] },
      },
    },
  ],
  [
    "a chord gets another name at one of its beats",
    { [`${FIRST_BEATS}[0].chord`]: chord, [`${FIRST_BEATS}[1].chord`]: chord },
    { [`${FIRST_BEATS}[1].chord.name`]: "A minor" },
  ],
  [
    "the tempo changes twice at a place where it changed once",
    {
      "masterBars[0].tempoChanges": [
        { position: 0.25, bpm: 80 },
        { position: 0.5, bpm: 90 },
      ],
    },
    {
      "masterBars[0].tempoChanges": [
        { position: 0.5, bpm: 90 },
        { position: 0.5, bpm: 60 },
      ],
    },
  ],
  ["nobody wrote the words any more", { words: "Somebody", music: "Somebody" }, { words: undefined }],
  [
    "transposing tracks keep their keys when the first one goes",
    { "masterBars[1].keySignature": { accidentals: 2, mode: "major" }, "tracks[1].displayTransposition": -2 },
    { "tracks[0].displayTransposition": -12 },
  ],
])("%s", async (_, before, changes) => {
  await exported(withFields(music, before), fields(changes));
});

test("what nobody touched is spelled by the new key, and its stem drawn for the new clef", async () => {
  const { archive: written } = await archiveFromModelSeedless(song("piano: q@A#4 | q@A#5 | q@A#5"));
  const drawn = scoreIn(written).replaceAll(
    "<TransposedPitchStemOrientation>Undefined<",
    "<TransposedPitchStemOrientation>Upward<",
  );
  const seed = replaceGpArchiveEntries(
    written,
    new Map([["Content/score.gpif", new TextEncoder().encode(drawn)]]),
  );
  const edited = withFields(songIn(seed), {
    "masterBars[0].keySignature": { accidentals: -1, mode: "major" },
    "tracks[0].bars[0].clef": "f4",
  });
  const { archive, loss } = archiveFromModel(edited, seed);
  expect(loss).toEqual([]);
  expect(songIn(archive)).toEqual(edited);
});

test("the pedal and the sounds of a piano may stand at either hand", async () => {
  const pedal = (staff: number, bar: number) => `tracks[${staff}].bars[${bar}].sustainPedals`;
  const [down, up] = [0, 0.5].map((position) => [{ position, type: position === 0 ? "down" : "up" }]);
  const soundChanges = [{ position: 0, midiProgram: 6 }];
  const hands = withFields(song("piano: w | w | w\nstaff: w | w | w"), {
    [pedal(1, 0)]: down,
    [pedal(0, 1)]: down,
    [pedal(0, 2)]: up,
    [pedal(1, 2)]: [{ position: 0.75, type: "up" }],
    "tracks[1].bars[1].soundChanges": soundChanges,
  });
  const { archive, loss } = await archiveFromModelSeedless(hands);
  expect(loss).toEqual([]);
  expect(songIn(archive).tracks[0]!.bars).toMatchObject([
    { sustainPedals: down },
    { soundChanges },
    { sustainPedals: [{ position: 0.75, type: "up" }] },
  ]);
});

test("a renamed chord gets the notes of its name, unless that says the same", async () => {
  const before = withFields(music, { [`${FIRST_BEATS}[0].chord`]: { ...chord, name: "F#m7" } });
  const keyAfter = async (name: string) =>
    matches(await exported(before, fields({ [`${FIRST_BEATS}[0].chord.name`]: name })), /<KeyNote (.*?)\/>/g);
  expect(await keyAfter("F♯m7")).toEqual(['step="F" accidental="Sharp"']);
  expect(await keyAfter("B♭m7")).toEqual(['step="B" accidental="Flat"']);
});

test("a typed grace note is one beat of the file, not two", async () => {
  const grace = { type: "beforeBeat", duration: "sixteenth", notes: [{ string: 1, fret: 3 }] } as const;
  expect(matches(await exported(music, onBeat({ grace })), /<(GraceNotes)>/g)).toHaveLength(1);
});

test("a further string leaves every note on its own", async () => {
  const score = await exported(
    music,
    fields({ "tracks[0].tuning": [35, 40, 45, 50, 55, 59, 64], "tracks[0].tuningName": "Seven" }),
  );
  expect(matches(score, /<String>(\d)</g).slice(0, 4)).toEqual(["6", "5", "4", "1"]);
});

test("every bar says its time signature, and is beamed by it", async () => {
  const score = await exported(
    music,
    fields({
      "masterBars[0].timeSignature": { numerator: 4, denominator: 4 },
      "masterBars[2].timeSignature": { numerator: 3, denominator: 4 },
      "masterBars[3].timeSignature": { numerator: 3, denominator: 4 },
    }),
  );
  expect(matches(score, /<Time>(.*?)</g)).toEqual(["4/4", "4/4", "3/4", "3/4"]);
});

test("notes are written as they sound, whatever accidental they were given", async () => {
  const score = await exported(
    withFields(song("guitar: q@2:2 q@2:3 h@1:0"), { "tracks[0].displayTransposition": -12 }),
    fields({ "tracks[0].bars[0].voices[0].beats[1].notes[0].accidental": "sharp" }),
  );
  const spelled = matches(
    score,
    /"ConcertPitch"><Pitch><Step>(.<\/Step><Accidental>.?<\/Accidental><Octave>\d)</g,
  );
  const written = matches(
    score,
    /"TransposedPitch"><Pitch><Step>(.<\/Step><Accidental>.?<\/Accidental><Octave>\d)</g,
  );
  const plain = (texts: readonly string[]) => texts.map((text) => text.replaceAll(/<.*?>/g, ""));
  expect(matches(score, /"Midi"><Number>(\d+)</g)).toEqual(["61", "62", "64"]);
  expect(plain(spelled)).toEqual(["C#5", "D5", "E5"]);
  expect(plain(written)).toEqual(["C#6", "D6", "E6"]);
});

test("another transposition writes all notes elsewhere", async () => {
  const score = await exported(song("w@1:1"), fields({ "tracks[0].displayTransposition": 2 }));
  expect(matches(score, /<(Chromatic>\d)</g)).toEqual(["Chromatic>2"]);
  expect(matches(score, /"TransposedPitch"><Pitch><Step>(.<\/Step><Accidental>.?)</g)).toEqual([
    "D</Step><Accidental>#",
  ]);
});

test("an inserted bar and a new beat leave what the song doesn't know where it was", async () => {
  const { archive: seed } = await archiveFromModelSeedless(music);
  const opened = songIn(seed);
  const [track] = opened.tracks;
  const bars = track!.bars.toSpliced(1, 0, {
    voices: [{ beats: [{ duration: "whole", notes: [{ string: 1, fret: 1 }] }] }],
  });
  const rowsOf = (archive: GpArchive) => matches(scoreIn(archive), /<Bars>([\d ]+)</g);
  const { archive, loss } = archiveFromModel(
    {
      ...opened,
      masterBars: opened.masterBars.toSpliced(1, 0, {}),
      tracks: [
        { ...track!, bars },
        { ...opened.tracks[1]!, bars: opened.tracks[1]!.bars.toSpliced(1, 0, { voices: [{ beats: [] }] }) },
      ],
    },
    seed,
  );
  expect(loss).toEqual([]);
  expect(rowsOf(archive).toSpliced(1, 1)).toEqual(rowsOf(seed));
});

test("what the file has no words for is reported where it is", async () => {
  const { archive: seed } = await archiveFromModelSeedless(music);
  const changed = withFields(songIn(seed), {
    systemBreaks: [2],
    "tracks[1].transposition": 12,
    "tracks[0].bars[1].barNumberDisplay": "hide",
    "tracks[0].bars[2].barNumberDisplay": "hide",
  });
  const { declined, loss } = archiveFromModel(changed, seed);
  expect(declined).toEqual(["systemBreaks", "tracks[].bars[].barNumberDisplay", "tracks[].transposition"]);
  expect(loss).toMatchObject([
    { code: "export-lost-systemBreaks", count: 1, sampleLocations: [] },
    {
      code: "export-bar-changed",
      count: 2,
      params: { field: "tracks[].bars[].barNumberDisplay" },
      sampleLocations: [at(1), at(2)].map(({ string: _, ...place }) => place),
    },
    { code: "export-track-changed", count: 1, sampleLocations: [{ trackIndex: 1, barIndex: 0 }] },
  ]);
});

test("a bar under a simile mark is empty in the file, and what it holds is named as left out", async () => {
  const marked = withFields(song("q@1:5 q q q | w@1:7+text=Verse | h h"), {
    "tracks[0].bars[1].simileMark": "simple",
    "tracks[0].bars[2].simileMark": "secondOfDouble",
  });
  const { archive, loss } = await archiveFromModelSeedless(marked);
  const [first, second, third] = songIn(archive).tracks[0]!.bars;
  expect([first!.voices[0]!.beats.length, second, third!.voices[0]!.beats.length]).toMatchObject([
    4,
    { simileMark: "simple", voices: [{ beats: [] }] },
    2,
  ]);
  const place = { count: 1, sampleLocations: [{ barIndex: 1 }] };
  const warnings = ["hiddenNotes", "text"].map((what) => ({ code: `export-lost-${what}`, ...place }));
  expect(loss).toMatchObject(warnings);
  expect(archiveFromModel(marked, archive)).toMatchObject({ replacedEntries: [], loss: warnings });
});

test("notes that the file has under a simile mark stay there", async () => {
  const { archive } = await archiveFromModelSeedless(song("q@1:5 q q q | w@1:7 | h h"));
  const marked = scoreIn(archive).replace(/<Bar id="1">/, "$&<SimileMark>Simple</SimileMark>");
  const seed = replaceGpArchiveEntries(
    archive,
    new Map([[SCORE_GPIF_ENTRY, new TextEncoder().encode(marked)]]),
  );
  const edited = withFields(songIn(seed), { "tracks[0].bars[2].voices[0].beats[0].notes[0].fret": 9 });
  expect(songIn(archiveFromModel(edited, seed).archive)).toEqual(edited);
});

test.each([
  ["strings", "q@1:3 q@6:0 q@2:5 q@5:12+harmonic=natural", 2],
  ["keyboard notes", "piano: q@C4 q@E4 q@B2 q@F#5", -3],
])(
  "%s that are transposed in sound alone come back sounding and written as before",
  async (_, text, transposition) => {
    const before = withFields(song(text), { "tracks[0].transposition": transposition });
    const after = songIn((await archiveFromModelSeedless(before)).archive);
    const pitches = ({ tracks: [track] }: SongModel) =>
      notesOfBar(track!.bars[0]!).map((note) => [
        realValue(note, track!)! - (track!.transposition ?? 0),
        writtenPitch(note, track!),
        note.fret,
      ]);
    expect(pitches(after)).toEqual(pitches(before));
  },
);

test("a note that is transposed beyond the last key is that key in the file, which is told", async () => {
  const high = withFields(song("piano: q@C5 q@B8 h"), { "tracks[0].transposition": -12 });
  const { archive, loss } = await archiveFromModelSeedless(high);
  expect(notesOfBar(songIn(archive).tracks[0]!.bars[0]!).map(midiNumberOf).slice(0, 2)).toEqual([84, 127]);
  expect(loss).toMatchObject([
    { code: "export-note-changed", count: 1, sampleLocations: [{ beatIndex: 1 }] },
    { code: "export-track-changed" },
  ]);
});

test("a keyboard's tied notes sound on beside others, and keep their pitch where they can't", async () => {
  const notes = (...tones: readonly number[]) => tones.map((tone) => ({ octave: 5, tone }));
  const tied = { octave: 5, tone: 2, tiedToPrevious: true };
  const before = withFields(song("piano: q q q q"), {
    [`${FIRST_BEATS}[0].notes`]: notes(2),
    [`${FIRST_BEATS}[1].notes`]: [...notes(3), tied],
    [`${FIRST_BEATS}[2].notes`]: notes(1),
    [`${FIRST_BEATS}[3].notes`]: [tied],
  });
  const { archive } = await archiveFromModelSeedless(before);
  const [first, second, , last] = songIn(archive).tracks[0]!.bars[0]!.voices[0]!.beats;
  expect([first, second, last]).toMatchObject([
    { notes: notes(2) },
    { notes: [...notes(3), tied] },
    { notes: notes(2) },
  ]);
});

test("a keyboard's note that is tied to the last of its own grace notes keeps its pitch", async () => {
  const beat = `${FIRST_BEATS}[0]`;
  const held = { octave: 4, tone: 11 };
  const grace = { type: "beforeBeat", duration: "eighth", notes: [{ octave: 3, tone: 0 }] };
  const edited = withFields(song("piano: w"), {
    [`${beat}.notes`]: [{ ...held, tiedToPrevious: true }],
    [`${beat}.grace`]: { ...grace, run: [{ notes: [held] }] },
  });
  const { archive: seed } = await archiveFromModelSeedless(
    withFields(song("piano: rw"), { [`${beat}.grace`]: { ...grace, notes: [{ octave: 5, tone: 0 }, held] } }),
  );
  const { archive } = archiveFromModel(edited, seed);
  expect(songIn(archive).tracks[0]!.bars[0]!.voices[0]!.beats[0]!.notes).toMatchObject([held]);
});

test("every field of a song comes back from its file, but for those that no file holds", async () => {
  const { declined } = await archiveFromModelSeedless(richSong);
  expect(declined).toEqual([
    "masterBars[].barLineLeft",
    "masterBars[].barLineRight",
    "masterBars[].beamingRule",
    "masterBars[].displayScale",
    "masterBars[].isAnacrusis",
    "masterBars[].isDoubleBar",
    "masterBars[].timeSignatureCommon",
    "pageTexts[].hidden",
    "pedalboards",
    "systemBreaks",
    "tracks[].bars[].barNumberDisplay",
    "tracks[].bars[].keySignature",
    "tracks[].bars[].voices[].beats[].computedBeamDirection",
    "tracks[].bars[].voices[].beats[].grace.notes[].bend",
    // A slide needs somewhere to go.
    "tracks[].bars[].voices[].beats[].notes[].slide.out",
    "tracks[].chords",
    "tracks[].isMute",
    "tracks[].isSolo",
    "tracks[].pedalboard",
    "tracks[].showStandardNotation",
    "tracks[].standardNotationLineCount",
    "tracks[].systemBreaks",
    "tracks[].transposition",
  ]);
});

/** Fields for which the file has no words, or not for each of their values at each place. */
const UNSAID = [
  ...["pageTexts", "pedalboards", "systemBreaks"],
  ...["timeSignatureCommon", "isDoubleBar", "isAnacrusis", "barLineLeft", "barLineRight", "beamingRule"],
  ...["isMute", "isSolo", "midiBank", "transposition", "displayTransposition", "standardNotationLineCount"],
  ...["chords", "pedalboard", "displayScale", "sustainPedals", "soundChanges", "keySignature"],
  ...["tuningName", "barNumberDisplay", "tap", "timer", "tremoloPicking", "chord", "isTapping", "fingering"],
];

/** Where random songs hold what no file can: such fields, curves of any shape, and links that lead nowhere. */
const UNCERTAIN = new RegExp(
  `\\b(${UNSAID.join("|")}|whammy|bend|slide|hammerPullToNext|tiedToPrevious|accidental|dynamics|computedBeamDirection)\\b|\\.notes\\[\\]\\.(fret|harmonic\\.artificialKey)$`,
);

test("any song goes over the file of any other", { tags: ["long"] }, async () => {
  await fc.assert(
    fc.asyncProperty(anySong, anySong, async (mine, other) => {
      const { archive: seed } = await archiveFromModelSeedless(other);
      const { archive, declined } = archiveFromModel(mine, seed);
      const readBack = songIn(archive);
      const lost = diffValues(plainSpoken(inFileTerms(withTrueTies(mine))), plainSpoken(readBack)).map(
        ({ path }) => path.replaceAll(/\[\d+\]/g, "[]"),
      );
      expect(lost.filter((path) => !UNCERTAIN.test(path))).toEqual([]);
      const isTold = (path: string) =>
        declined.some((field) => path.startsWith(field) || field.startsWith(path));
      expect(lost.filter((path) => !isTold(path))).toEqual([]);
      expect(gpifDefects(parseGpif(archive.scoreGpif))).toEqual([]);
      expect(archiveFromModel(readBack, archive).archive).toBe(archive);
    }),
    { numRuns: 25 },
  );
});
