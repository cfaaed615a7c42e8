/*
 * Checks that a song survives being written to a file and read back, and that anything else fails
 * with a stated message instead of a stray error. Most cases turn a song into text, change one
 * part of the envelope or the model, and read it again through `deserializeSong`. Further tests
 * cover the lift from format version 1, trills stored as pitches, and the time that odd or huge
 * files take.
 */
import fc from "fast-check";
import { describe, expect, test } from "vitest";
import type { SongModel } from "../records/song.ts";
import { anySong } from "../testing/any-song.ts";
import { song } from "../testing/notation.ts";
import { deepFreeze } from "../testing/places.ts";
import { richSong } from "../testing/rich-song.ts";
import { withFields } from "../testing/with-fields.ts";
import {
  deserializeSong,
  NewerFormatVersionError,
  normalizeTrillUnits,
  serializeSong,
  songBytesInSteps,
} from "./native-file.ts";

/**
 * A fixed time and app version keep the written text the same on every run, so it can be compared
 * exactly.
 */
const written = { savedAt: new Date("2026-01-31T12:00:00Z"), appVersion: "1.2.3" };
const text = (model: SongModel): string => serializeSong(model, written);

/** The message with which reading the text fails; undefined when it succeeds. */
function failureOf(file: string): string | undefined {
  // Turning the error into a value lets one helper serve both tables of expected messages and the
  // timing loop, where success is allowed too.
  try {
    deserializeSong(file);
    return undefined;
  } catch (error) {
    return (error as Error).message;
  }
}
const reopened = (model: SongModel): SongModel => deserializeSong(text(model)).song;

test("the file says what it is before it holds the song", () => {
  const file = serializeSong(song("w"), { ...written, view: { scoreViewMode: "single" } });
  // Comparing the keys as a list also checks their order, which `toEqual` would not do for two
  // objects.
  expect(Object.keys(JSON.parse(file))).toEqual([
    "format",
    "formatVersion",
    "savedAt",
    "appVersion",
    "model",
    "view",
  ]);
  expect(file).toMatch(
    /^\{\n {2}"format": "quavrelle",\n {2}"formatVersion": 2,\n {2}"savedAt": "2026-01-31T12:00:00.000Z",/,
  );
  expect(deserializeSong(file).view).toEqual({ scoreViewMode: "single" });
  expect(JSON.parse(text(song("w")))).not.toHaveProperty("view");
});

// The second song has 500 bars so that the work spans several steps; its title needs more than one
// byte for some characters, and its undefined artist must be left out.
test.each([
  ["with every field", richSong],
  ["of several steps", { ...song("q q q q | ".repeat(500)), title: "Öl 🎸", artist: undefined }],
])("a song %s has the same file in steps, without the indentation", (_, model) => {
  const steps = songBytesInSteps(model as SongModel, written);
  // The bytes are the generator's return value, which a `for...of` loop would discard, so it is
  // driven by hand until `done`.
  let step = steps.next();
  while (!step.done) step = steps.next();
  expect(new TextDecoder().decode(step.value)).toBe(JSON.stringify(JSON.parse(text(model as SongModel))));
});

test("a saved song opens as the same song", () => {
  // `toStrictEqual` also tells a missing key from one that is undefined, so reading may not add
  // empty fields.
  expect(reopened(richSong)).toStrictEqual(richSong);
  fc.assert(
    fc.property(anySong, (model) => {
      expect(reopened(deepFreeze(model))).toStrictEqual(model);
    }),
  );
});

describe("what is no readable file", () => {
  // The given fields come last and win. One that is undefined is left out by `JSON.stringify`, so
  // `formatVersion: undefined` stands for a file without a version.
  const envelope = (fields: object): string =>
    JSON.stringify({ format: "quavrelle", formatVersion: 2, model: song("w"), ...fields });

  test.each([
    ["", expect.stringMatching(/^not valid JSON: ./)],
    ["{", expect.stringMatching(/^not valid JSON: ./)],
    ["5", "not a Quavrelle file (root is not a JSON object)"],
    ["null", "not a Quavrelle file (root is not a JSON object)"],
    ["[]", "not a Quavrelle file (format mismatch)"],
    [envelope({ format: "other" }), "not a Quavrelle file (format mismatch)"],
    [envelope({ formatVersion: undefined }), "invalid formatVersion: undefined"],
    [envelope({ formatVersion: 1.5 }), "invalid formatVersion: 1.5"],
    [envelope({ formatVersion: 0 }), "invalid formatVersion: 0"],
    [envelope({ formatVersion: "2" }), "invalid formatVersion: 2"],
    [envelope({ formatVersion: 3 }), "saved by a newer Quavrelle (formatVersion 3); please update the app"],
    [envelope({ model: null }), "file has no model"],
    [
      envelope({ model: { title: 1, masterBars: [], tracks: {} } }),
      'file contents failed validation: [invalid-field] {"field":"title"} / [invalid-field] {"field":"tempoBpm"} / [invalid-field] {"field":"tracks"}',
    ],
  ])("%s", (file, message) => {
    // `toEqual` is needed for the `stringMatching` entries: the engine words its own JSON errors,
    // so only the start of those messages is fixed.
    expect(failureOf(file)).toEqual(message);
  });

  test("a later program's file is told apart", () => {
    const read = () => deserializeSong(envelope({ formatVersion: 3 }));
    expect(read).toThrow(NewerFormatVersionError);
    expect(read).toThrow(
      expect.objectContaining({
        name: "NewerFormatVersionError",
        formatVersion: 3,
        code: "newer-format-version",
      }),
    );
  });
});

test.each([[undefined], [null], ["single"], [{ scoreViewMode: "both" }]])(
  "the view %j counts as none",
  (view) => {
    // An undefined view disappears from the text, so the first case is a file without a view; the
    // others hold a value that is no valid view and fall back to the default.
    const file = JSON.stringify({ ...JSON.parse(text(song("w"))), view });
    expect(deserializeSong(file).view).toEqual({ scoreViewMode: "multi" });
  },
);

describe("a file of the first version", () => {
  const chain = (id: string) => ({ chain: [{ id, type: "t", model: "m", bypass: false, params: {} }] });
  // The envelope is put together here because `serializeSong` writes version 2.
  const open = (model: SongModel, fields: object) =>
    deserializeSong(JSON.stringify({ format: "quavrelle", formatVersion: 1, model: { ...model, ...fields } }))
      .song;

  test("gives its one pedal chain to each string sound that has none", () => {
    // Program 24 turns the guitar into the `nylonGuitar` sound. With the bass that makes two
    // string sounds; the piano has no strings and gets no chain.
    const nylonAndBass = withFields(song("guitar: w\nbass: w\npiano: w"), { "tracks[0].midiProgram": 24 });
    const opened = open(nylonAndBass, { pedalboard: chain("old") });
    expect(opened).toStrictEqual({
      ...nylonAndBass,
      pedalboards: { nylonGuitar: chain("old"), fingerBass: chain("old") },
    });
    const own = { fingerBass: chain("own") };
    // The song's own chains are spread over the migrated ones, so only the nylon guitar takes the
    // old chain.
    expect(open(nylonAndBass, { pedalboard: chain("old"), pedalboards: own }).pedalboards).toEqual({
      nylonGuitar: chain("old"),
      fingerBass: chain("own"),
    });
  });

  test("keeps the chain for a clean guitar when it has no strings", () => {
    // Without a string sound the migration falls back to `cleanGuitar`, so the stored chain is not
    // lost.
    const opened = open(song("drums: w"), { pedalboard: chain("old") });
    expect(opened.pedalboards).toEqual({ cleanGuitar: chain("old") });
  });
});

describe("trills stored as pitches", () => {
  test.each([
    [71, 0, 7],
    [7, 0, 7],
    [90, 0, 90],
    [73, 2, 7],
  ])("%i with capo %i is fret %i", (stored, capo, fret) => {
    const trill = "tracks[0].bars[0].voices[0].beats[0].notes[0].trill";
    // The open string sounds at 64 here: 71 is fret 7, and 73 with capo 2 is 73 - 64 - 2 = 7. A
    // capo of 0 spreads nothing, so the track gets no capo field.
    const before = withFields(song("w@1:5"), {
      [trill]: { fret: stored, speed: "sixteenth" },
      ...(capo && { "tracks[0].capo": capo }),
    });
    const { song: after, converted } = normalizeTrillUnits(before);
    expect(after.tracks[0]!.bars[0]!.voices[0]!.beats[0]!.notes[0]!.trill).toEqual({
      fret,
      speed: "sixteenth",
    });
    expect(converted).toBe(stored === fret ? 0 : 1);
    // With nothing to convert, the very same song comes back and the count is 0.
    expect(after === before).toBe(stored === fret);
  });
});

describe("a hostile file", () => {
  /** The paths of all fields and entries below a value. */
  const pathsBelow = (value: unknown, path = ""): string[] =>
    typeof value !== "object" || value === null
      ? []
      : Object.entries(value).flatMap(([key, child]) => {
          const own = Array.isArray(value) ? `${path}[${key}]` : `${path && `${path}.`}${key}`;
          // A record's own path is listed as well as those below it, so whole lists and records
          // get replaced too, not just single values.
          return [own, ...pathsBelow(child, own)];
        });

  /** Files of a song with a gap in one place, to be filled with anything that JSON can say. */
  const GAP = '"the gap"';
  // The song holds the bare text and writing it adds the quotes again, so `GAP` can be found in
  // the file exactly as it is spelt.
  const gapped = (path: string): string => text(withFields(richSong, { [path]: JSON.parse(GAP) }));
  /** One place for each field of each track; its bars, beats and notes are all alike. */
  const places = new Map(
    pathsBelow(richSong).map((path) => [path.replace(/(?<!tracks)\[\d+\]/g, "[]"), path]),
  );
  // Paths that differ only in indexes other than the track's share one key, such as
  // `tracks[1].bars[]`, and the Map keeps the last of them. The extra name tries a field that the
  // model does not know.
  const everyGap = ["aFieldOfLaterVersions", ...places.values()].map(gapped);

  const STATED =
    /^(not valid JSON: |not a Quavrelle file|invalid formatVersion: |saved by a newer|file has no model|file contents failed validation: \[)/;

  /** Reads the file, saves its song and opens it again, unless that fails as it may; gives the milliseconds of work. */
  function timeToRead(file: string): number {
    // The clock would count what other programs do meanwhile.
    const start = process.cpuUsage();
    const failure = failureOf(file);
    // A file that opens must also survive saving and reopening. One that fails must do so with a
    // known message, so a stray TypeError from inside the reader fails the test.
    if (failure === undefined) expect(reopened(deserializeSong(file).song)).toBeDefined();
    else expect(failure).toMatch(STATED);
    const { user, system } = process.cpuUsage(start);
    // `cpuUsage` counts microseconds.
    return (user + system) / 1000;
  }

  // `1e999` is valid JSON but parses to Infinity. The record with `toString` and `valueOf` set to
  // numbers throws as soon as something turns it into a string.
  test.each<[what: string, hostile: string]>([
    ...["null", "[]", "{}", '"x"', "-1", "1.5", "1e999", "[null]"].map((json): [string, string] => [
      json,
      json,
    ]),
    ["a record that poses as a text", '{"toString":1,"valueOf":1}'],
    ["nesting too deep to write", `${"[".repeat(1e4)}${"]".repeat(1e4)}`],
  ])("with %s in any place", (_, hostile) => {
    const files = everyGap.map((file) => file.replace(GAP, hostile));
    // A busy machine may be slow for a while; a file that is slow each time is at fault.
    const isSlow = (file: string): boolean => Array.from({ length: 10 }).every(() => timeToRead(file) > 100);
    // `every` stops at the first run of 100 ms or less, so a quick file is read once and only one
    // that is slow ten times in a row is listed.
    expect(files.filter(isSlow)).toEqual([]);
  });

  test("with many of everything", () => {
    // `Array.from` fills the list with undefined entries; `map` would skip the holes of `new
    // Array(20_000)`.
    const many = Array.from({ length: 20_000 });
    const { tracks, ...rest } = song("w");
    const bars = many.map(() => ({ voices: [{ beats: [] }] }));
    const file = text({
      ...rest,
      masterBars: many.map(() => ({ alternateEndings: [1] })),
      tracks: [
        { ...tracks[0]!, bars: [{ voices: many.map(() => ({ beats: [] })) }, ...bars] },
        ...many.map(() => ({ ...tracks[0]!, staffOfPrevious: true as const, bars: [] })),
      ],
    });
    // Either outcome is accepted here, only the time counts. Work that grows with the square of a
    // list would take 400 million steps for 20,000 entries.
    expect(timeToRead(file)).toBeLessThan(5000);
  });
});
