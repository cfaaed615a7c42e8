import { readFileSync } from "node:fs";
import { type SongModel, updateBeat } from "@quavrelle/model";
import { at, deepFreeze, song, withFields } from "@quavrelle/model/testing";
import { beforeAll, describe, expect, test } from "vitest";
import { deriveGpArchive, type GpArchive, readGpArchive, writeGpArchive } from "../archive/archive.ts";
import { decodePartConfiguration } from "../archive/configurations.ts";
import { parseGpif } from "../gpif/document.ts";
import { archiveToModel } from "../import/song.ts";
import { replaceZipEntryData } from "../zip/write.ts";
import { archiveFromModel } from "./archive.ts";
import { archiveFromModelSeedless } from "./skeleton.ts";
import { writeSong } from "./song.ts";

const SCORE = "Content/score.gpif";
const textOf = (archive: GpArchive): string => new TextDecoder().decode(archive.scoreGpif);
const songIn = (archive: GpArchive): SongModel => archiveToModel(archive).song;

/** An archive with other content in some of its entries, or with further ones. */
function withEntries(archive: GpArchive, contents: Readonly<Record<string, string>>): GpArchive {
  const data = (name: string): Uint8Array => new TextEncoder().encode(contents[name]);
  const { container, entries } = archive;
  const known = entries.map((entry) =>
    entry.name in contents ? replaceZipEntryData(entry, data(entry.name)) : entry,
  );
  const added = Object.keys(contents)
    .filter((name) => entries.every((entry) => entry.name !== name))
    .map((name) => ({ name, isDirectory: false, data: data(name), preserved: null }));
  return deriveGpArchive({ ...container!, entries: [...known, ...added] });
}

describe("what nobody touched stays as it was", () => {
  const bytes = new Uint8Array(readFileSync(new URL("../../fixtures/hand-made.gp", import.meta.url)));
  let archive: GpArchive;
  let original: SongModel;
  beforeAll(async () => {
    archive = await readGpArchive(bytes);
    original = songIn(archive);
  });

  test("a song without changes gives its file back to the byte", async () => {
    expect(await writeGpArchive(archiveFromModel(original, archive).archive)).toEqual(bytes);
  });

  test("a new title changes one line of the score and no other entry", async () => {
    const {
      archive: exported,
      loss,
      replacedEntries,
    } = archiveFromModel({ ...original, title: "New" }, archive);
    expect([loss, replacedEntries]).toEqual([[], [SCORE]]);
    const before = textOf(archive).split("\n");
    const changed = textOf(exported)
      .split("\n")
      .filter((line, index) => line !== before[index]);
    expect(changed).toEqual([expect.stringContaining("<Title><![CDATA[New]]></Title>")]);
    const { entries } = await readGpArchive(await writeGpArchive(exported));
    expect(entries.filter(({ name }) => name !== SCORE)).toEqual(
      archive.entries.filter(({ name }) => name !== SCORE),
    );
  });

  test("a change at one place doesn't reach the others that share its row", () => {
    const changed = updateBeat(original, at(0, 0), (beat) => ({ ...beat, text: "here" }));
    const readBack = songIn(archiveFromModel(changed, archive).archive);
    const texts = readBack.tracks[0]!.bars.map(({ voices }) => voices[0]!.beats.map(({ text }) => text));
    expect(texts).toEqual([
      ["here", undefined, undefined, undefined],
      [undefined, undefined, undefined, undefined],
    ]);
  });

  test("a track without chords gets a place for them", () => {
    const changed = updateBeat(original, at(0, 0), (beat) => ({ ...beat, chord: { name: "Am" } }));
    const { archive: exported, loss } = archiveFromModel(changed, archive);
    expect(loss).toEqual([]);
    expect(songIn(exported).tracks[0]!.bars[0]!.voices[0]!.beats[0]!.chord?.name).toBe("Am");
  });

  test("the score that is written over doesn't change itself", () => {
    const document = parseGpif(archive.scoreGpif);
    deepFreeze(document.root);
    const changed = withFields(original, {
      title: "New",
      "tracks[0].name": "Other",
      "tracks[0].bars[0].voices[0].beats[1].notes[0].fret": 7,
    });
    expect(writeSong(document, changed, original).root).not.toBe(document.root);
  });

  test("characters that no XML may hold are left out", () => {
    const { archive: exported } = archiveFromModel({ ...original, title: "a\u000bb" }, archive);
    expect(songIn(exported).title).toBe("ab");
  });
});

describe("tracks", () => {
  /** Something that only the file knows, in each track after its name. */
  const marked = (archive: GpArchive): GpArchive =>
    withEntries(archive, {
      [SCORE]: textOf(archive).replaceAll(
        /(<Name><!\[CDATA\[(\w+)\]\]><\/Name>)(\s*<ShortName>)/g,
        "$1<Mark>$2</Mark>$3",
      ),
    });
  const marksIn = (archive: GpArchive): readonly string[] =>
    Array.from(textOf(archive).matchAll(/<Mark>(\w+)<\/Mark>/g), ([, mark]) => mark!);
  const namesIn = ({ tracks }: SongModel): readonly string[] => tracks.map(({ name }) => name);

  const band = withFields(song("guitar: q@1:5 h.\npiano: w@C4\nstaff: w@C3\nbass: w"), {
    "tracks[0].name": "guitar",
    "tracks[1].name": "piano",
    "tracks[2].name": "piano",
    "tracks[3].name": "bass",
  });
  const [guitar, piano, lowerPiano, bass] = band.tracks as [never, never, never, never];
  const drums = { ...song("drums: q q h").tracks[0]!, name: "drums" };
  const lead = { ...song("guitar: q q h").tracks[0]!, name: "lead" };

  test.each([
    ["moved", [piano, lowerPiano, bass, guitar], ["piano", "bass", "guitar"]],
    ["removed", [piano, lowerPiano, bass], ["piano", "bass"]],
    ["added", [drums, guitar, piano, lowerPiano, bass], ["guitar", "piano", "bass"]],
    ["replaced", [drums, piano, lowerPiano, bass], ["piano", "bass"]],
    ["replaced by another kind of strings", [guitar, piano, lowerPiano, lead], ["guitar", "piano"]],
  ])("one that is %s leaves to each its own sounds", async (_, tracks, marks) => {
    const seed = marked((await archiveFromModelSeedless(band)).archive);
    expect(marksIn(seed)).toEqual(["guitar", "piano", "bass"]);
    const changed: SongModel = { ...band, tracks };
    const { archive, loss } = archiveFromModel(changed, seed);
    expect(loss).toEqual([]);
    expect(namesIn(songIn(archive))).toEqual(namesIn(changed));
    expect(marksIn(archive)).toEqual(marks);
    for (const name of marks)
      expect(textOf(archive)).toMatch(new RegExp(`\\[${name}\\]\\]></Name><Mark>${name}<`));
  });

  test("two alike keep their own sounds when one takes over the music of the other", async () => {
    const [riff] = song("guitar: q@1:3 h.").tracks as [never];
    const twins = (...tracks: readonly never[]): SongModel =>
      withFields({ ...band, tracks }, { "tracks[0].name": "twin", "tracks[1].name": "twin" });
    const { archive: seed } = await archiveFromModelSeedless(twins(guitar, riff));
    const { archive } = archiveFromModel(twins(riff, riff), seed);
    expect(textOf(archive)).toContain("<Bars>0 1</Bars>");
  });

  test("programs that know them by their place in the file alone find the right ones", async () => {
    const { archive: seed } = await archiveFromModelSeedless({
      ...band,
      tracks: [piano, lowerPiano, guitar],
    });
    const { archive } = archiveFromModel({ ...band, tracks: [bass, guitar, piano, lowerPiano] }, seed);
    const placesIn = (file: GpArchive) =>
      Array.from(
        textOf(file).matchAll(/<Track id="(\d+)">\s*<Name><!\[CDATA\[(\w+)/g),
        ([, ...place]) => place,
      );
    expect(placesIn(seed)).toEqual([
      ["0", "piano"],
      ["1", "guitar"],
    ]);
    expect(placesIn(archive)).toEqual([
      ["0", "bass"],
      ["1", "guitar"],
      ["2", "piano"],
    ]);
    expect(textOf(archive)).toContain("<Tracks>0 1 2</Tracks>");
  });

  test("new ones play on MIDI channels of their own", async () => {
    const { archive } = await archiveFromModelSeedless({
      ...band,
      tracks: [guitar, bass, drums, piano, lowerPiano],
    });
    const channels = textOf(archive).matchAll(/<PrimaryChannel>(\d+)</g);
    expect(Array.from(channels, ([, channel]) => Number(channel)).sort((a, b) => a - b)).toEqual([
      0, 2, 4, 9,
    ]);
  });

  test("a distorted guitar on a staff stays there", async () => {
    const solo = withFields(song("piano: w@C4"), { "tracks[0].midiProgram": 30 });
    const { archive, loss } = await archiveFromModelSeedless(solo);
    expect(loss).toEqual([]);
    expect(songIn(archive).tracks[0]!.tuning).toBeUndefined();
  });

  test("newer files lose the copies of their views, which would say something else", async () => {
    const { archive } = await archiveFromModelSeedless(band);
    const newer = withEntries(archive, {
      [SCORE]: textOf(archive).replace("</GPIF>", "<ScoreViews/></GPIF>"),
      "Content/ScoreViews/0.gpsv": "view",
      "Content/Stylesheets/score.gpss": "style",
    });
    const retitled = archiveFromModel({ ...band, title: "New" }, newer);
    expect(retitled.archive.entries).toHaveLength(newer.entries.length);
    expect(retitled.loss).toEqual([]);
    const shrunk = archiveFromModel({ ...band, tracks: [guitar] }, newer);
    expect(shrunk.archive.entries).toHaveLength(archive.entries.length);
    expect(textOf(shrunk.archive)).not.toContain("ScoreViews");
    expect(shrunk.loss).toEqual([]);
  });
});

test("bits that the song doesn't know survive in the flags of a view", async () => {
  const { archive } = await archiveFromModelSeedless(song("w"));
  const entry = "Content/PartConfiguration";
  const flags =
    "\u0000\u0000\u0000\u0002\u0000\u0000\u0000\u0000\u0001\u0013\u0000\u0000\u0000\u0000\u0001\u0013\u0000\u0000\u0000\u0000";
  const seed = withEntries(archive, { [entry]: flags });
  const hidden = withFields(songIn(seed), { "tracks[0].showTablature": false });
  const { archive: exported, loss } = archiveFromModel(hidden, seed);
  expect(loss).toEqual([]);
  expect([...exported.partConfiguration!].filter((byte) => byte > 2)).toEqual([0x11, 0x11]);
});

test("views show of new tracks what each instrument has, and join the rests of those that ask for it", async () => {
  const { archive } = await archiveFromModelSeedless({
    ...song("piano: w\nstaff: w\nguitar: w\ndrums: w"),
    perTrackMultiBarRest: [2],
  });
  const { scoreViews } = decodePartConfiguration(archive.partConfiguration!);
  expect(
    scoreViews.map(({ isMultiRest, trackFlags }) => [isMultiRest, ...trackFlags.map(({ raw }) => raw)]),
  ).toEqual([
    [false, 1, 3, 1],
    [false, 1],
    [true, 3],
    [false, 1],
  ]);
  expect(songIn(archive).perTrackMultiBarRest).toEqual([2]);
});

test("a new note of a detuned guitar is spelled in the key in which the file writes it, as if in tune", async () => {
  const flats = { "masterBars[0].keySignature": { accidentals: -2, mode: "major" } };
  const { archive } = await archiveFromModelSeedless(withFields(song("q@1:1 rq rh"), flats));
  const seed = withEntries(archive, {
    [SCORE]: textOf(archive).replace(/(TransposedPitch"><Pitch><Step>)F(.*?<Octave>)\d/, "$1G$25"),
  });
  const score = textOf(archiveFromModel(withFields(song("q@1:1 q@1:7 rh"), flats), seed).archive);
  const written = score.matchAll(/TransposedPitch"><Pitch><Step>(.)<\/Step><Accidental>(.?)</g);
  expect(Array.from(written, ([, step, accidental]) => step! + accidental)).toEqual(["G", "C#"]);
});

test("lyrics that stand with a track stay with their notes", async () => {
  const { archive } = await archiveFromModelSeedless(song("q q rq q"));
  const seed = withEntries(archive, {
    [SCORE]: textOf(archive).replace("<Line>\n<Text><![CDATA[]]>", "<Line>\n<Text>Hel-lo world"),
  });
  const sung = withFields(songIn(seed), {
    "tracks[0].bars[0].voices[0].beats[2]": { duration: "quarter", notes: [{ string: 1, fret: 0 }] },
  });
  const { archive: exported, loss } = archiveFromModel(sung, seed);
  expect(loss).toEqual([]);
  expect(songIn(exported).tracks[0]!.bars[0]!.voices[0]!.beats.map(({ lyrics }) => lyrics?.[0])).toEqual([
    "Hel-",
    "lo",
    undefined,
    "world",
  ]);
});

test("a hammer-on that leads nowhere stays in the file until a note comes for it", async () => {
  const { archive } = await archiveFromModelSeedless(song("q@1:5 q@2:3 q@1:7 rq | q@2:0"));
  const marked = textOf(archive).replace(
    /(<Fret>7<\/Fret><\/Property>)/,
    '$1<Property name="HopoOrigin"><Enable/></Property>',
  );
  const seed = withEntries(archive, { [SCORE]: marked });
  const original = songIn(seed);
  const hammersAfter = (fields: Readonly<Record<string, unknown>>) => {
    const exported = archiveFromModel(withFields(original, fields), seed);
    expect(exported.loss).toEqual([]);
    return [...textOf(exported.archive).matchAll(/HopoOrigin/g)].length;
  };
  const beats = "tracks[0].bars[0].voices[0].beats";
  expect(
    hammersAfter({ [`${beats}[0].notes[0].fret`]: 6, "tracks[0].bars[1].voices[0].beats[0].text": "x" }),
  ).toBe(1);
  expect(hammersAfter({ [`${beats}[3]`]: { duration: "quarter", notes: [{ string: 1, fret: 8 }] } })).toBe(0);
});

test.each([
  ["the later of two hammer-ons", "q@1:5+hammerPullToNext=true q@1:7 h@1:8", 1],
  ["all hammer-ons", "q@1:5 q@1:7 h@1:8", 0],
  ["the first note", "rq q@1:7+hammerPullToNext=true h@1:8", 1],
])("without %s, no note says any more that it was reached by one", async (_, edited, count) => {
  const hammered = song("q@1:5+hammerPullToNext=true q@1:7+hammerPullToNext=true h@1:8");
  const { archive: seed } = await archiveFromModelSeedless(hammered);
  const score = textOf(archiveFromModel(song(edited), seed).archive);
  expect([...score.matchAll(/HopoDestination/g)]).toHaveLength(count);
});

test("a stem that somebody chose stays so when the notes are written elsewhere", async () => {
  const { archive } = await archiveFromModelSeedless(song("w@1:1"));
  const chosen = "<TransposedPitchStemOrientation>Upward</TransposedPitchStemOrientation>";
  const seed = withEntries(archive, {
    [SCORE]: textOf(archive).replace(
      /<TransposedPitchStemOrientation>.*?<\/TransposedPitchStemOrientation>/,
      `${chosen}<TransposedPitchStemOrientationUserDefined/>`,
    ),
  });
  const original = songIn(seed);
  const stemIn = (music: SongModel) => music.tracks[0]!.bars[0]!.voices[0]!.beats[0]!.beamDirection;
  expect(stemIn(original)).toBe("up");
  const beat = "tracks[0].bars[0].voices[0].beats[0]";
  const raised = withFields(original, {
    [`${beat}.computedBeamDirection`]: undefined,
    [`${beat}.notes[0].fret`]: 12,
  });
  expect(stemIn(songIn(archiveFromModel(raised, seed).archive))).toBe("up");
});

test("the double bar at the end of a file goes when the song goes on", async () => {
  const { archive } = await archiveFromModelSeedless(song("w@1:1"));
  const seed = withEntries(archive, {
    [SCORE]: textOf(archive).replace("<Bars>0</Bars>", "<DoubleBar/><Bars>0</Bars>"),
  });
  expect(songIn(seed).masterBars).toEqual(songIn(archive).masterBars);
  const { archive: exported } = archiveFromModel(song("w@1:1 | w@1:2"), seed);
  expect(songIn(exported).masterBars.some(({ isDoubleBar }) => isDoubleBar)).toBe(false);
});

test("a note goes without the vibrato that the bar gave to its beat", async () => {
  const { archive } = await archiveFromModelSeedless(song("h@1:5,2:3 h"));
  const shaken = '<Properties><Property name="VibratoWTremBar"><Strength>Wide</Strength></Property>';
  const seed = withEntries(archive, {
    [SCORE]: textOf(archive).replace(/(<Beat [^>]*>(?:(?!<Properties>).)*)<Properties>/s, `$1${shaken}`),
  });
  const note = "tracks[0].bars[0].voices[0].beats[0].notes[1]";
  const still = withFields(songIn(seed), { [`${note}.vibrato`]: undefined });
  const { archive: exported, declined } = archiveFromModel(still, seed);
  expect(declined).toEqual([]);
  expect(
    songIn(exported).tracks[0]!.bars[0]!.voices[0]!.beats[0]!.notes.map(({ vibrato }) => vibrato),
  ).toEqual(["wide", undefined]);
});

test("whoever opens a file with a recording learns that it stays there, unheard", async () => {
  const { archive } = await archiveFromModelSeedless(song("w"));
  const codes = (entries: Readonly<Record<string, string>>) =>
    archiveToModel(withEntries(archive, entries)).warnings.map(({ code }) => code);
  expect(codes({ "Content/Assets/take.mp3": "music" })).toEqual(["recording-left-out"]);
  expect(codes({ "Content/Assets/": "" })).toEqual([]);
});

describe("a recording beside the music, with its volume, goes with the bars", () => {
  const automation = (type: string, bar: number, value: string): string =>
    `<Automation><Type>${type}</Type><Bar>${bar}</Bar><Position>0</Position><Value>${value}</Value></Automation>`;
  const syncPoint = (played: number, written: number, occurrence: number): string =>
    automation(
      "SyncPoint",
      played,
      `<BarIndex>${written}</BarIndex><BarOccurrence>${occurrence}</BarOccurrence>`,
    );
  const recording = [
    "<BackingTrack><RSE><ChannelStrip><Automations>",
    ...[0, 2, 3].map((bar) => automation("DSPParam_12", bar, `0.${bar}`)),
    "</Automations></ChannelStrip></RSE><Automations>",
    syncPoint(0, 0, 0) + syncPoint(2, 1, 1) + syncPoint(4, 3, 0),
    "</Automations></BackingTrack>",
  ].join("");
  const [first, repeated, third, last] = ["w@1:1", ": w@1:2 :", "w@1:3", "w@1:4"];

  test.each([
    ["as it was", [first, repeated, third, last], "0.0@0 0.2@2 0.3@3", "0=0 2=1 4=3"],
    ["a bar more at the start", ["w@1:9", first, repeated, third, last], "0.0@0 0.2@3 0.3@4", "1=1 3=2 5=4"],
    ["a bar less before another volume", [first, repeated, last], "0.0@0 0.3@2", "0=0 2=1 3=2"],
    ["a bar less where a volume begins", [first, repeated, third], "0.0@0 0.2@2", "0=0 2=1"],
    ["the first bar less", [repeated, third, last], "0.0@0 0.2@1 0.3@2", "1=0 3=2"],
    ["the repeat signs less", [first, "w@1:2", third, last], "0.0@0 0.2@2 0.3@3", "0=0 3=3"],
  ])("%s", async (_, bars, volumes, syncPoints) => {
    const { archive } = await archiveFromModelSeedless(song([first, repeated, third, last].join(" | ")));
    const seed = withEntries(archive, {
      [SCORE]: textOf(archive).replace("<MasterBars>", `${recording}<MasterBars>`),
    });
    const edited = { ...song(bars.join(" | ")), title: "New" };
    const score = textOf(archiveFromModel(edited, seed).archive);
    const found = (pattern: RegExp) =>
      Array.from(score.matchAll(pattern), ([, bar, value]) => [bar, value] as const);
    expect(
      found(/DSPParam_12<\/Type><Bar>(\d)<.*?<Value>(.*?)</g)
        .map(([bar, value]) => `${value}@${bar}`)
        .join(" "),
    ).toBe(volumes);
    expect(
      found(/SyncPoint<\/Type><Bar>(\d)<.*?<BarIndex>(\d)</g)
        .map(([played, written]) => `${played}=${written}`)
        .join(" "),
    ).toBe(syncPoints);
  });
});
