import {
  type BeatModel,
  type CursorPosition,
  collapseTo,
  type EditState,
  getBeat,
  type SongModel,
  validateSong,
  validationErrors,
  voiceAt,
} from "@quavrelle/model";
import { anySong, at, deepFreeze, song, withFields } from "@quavrelle/model/testing";
import * as fc from "fast-check";
import { describe, expect, test } from "vitest";
import { clearBeats } from "./clipboard.ts";
import { extractBeats, parsePayload } from "./clipboard-payload.ts";
import { notesWithoutString } from "./copied-notes.ts";
import { pasteBeats } from "./paste.ts";
import { edited } from "./testing/edited.ts";

const copyOf = (model: SongModel, from = at(0), to: CursorPosition = from): string =>
  JSON.stringify(extractBeats(model, { anchor: from, focus: to }));

/** The song with the text pasted at the position; null when that does nothing. */
function pasted(text: string, model: SongModel, position = at(0)): EditState | null {
  const payload = parsePayload(text);
  return payload && edited(model, position, pasteBeats(payload));
}

const wholeFirstBar = (model: SongModel, trackIndex = 0): [CursorPosition, CursorPosition] => [
  at(0, 0, trackIndex),
  at(0, model.tracks[trackIndex]!.bars[0]!.voices[0]!.beats.length - 1, trackIndex),
];

describe("what survives a copy", () => {
  const rich = {
    text: "solo",
    lyrics: ["la"],
    slap: true,
    strum: { direction: "down", speed: "fast" },
    pickStroke: "up",
    grace: { type: "onBeat", duration: "eighth", notes: [{ string: 2, fret: 5 }] },
  };
  const note = {
    ...{ string: 2, fret: 7, tiedToPrevious: true, isTapping: true, ornament: "turn" },
    harmonic: { type: "natural" },
    bend: { type: "custom", points: [] },
  };
  const source = (fields: object, noteFields: object) =>
    withFields(song("q@1:5 q"), {
      "tracks[0].bars[0].voices[0].beats[0]": {
        duration: "eighth",
        ...fields,
        notes: [{ ...note, ...noteFields }],
      },
    });

  test("everything that a song may hold", () => {
    const model = source(rich, { accent: "tenuto" });
    expect(parsePayload(copyOf(model))?.beats).toEqual([
      { duration: "eighth", ...rich, notes: [{ ...note, accent: "tenuto" }] },
    ]);
  });

  test("all but the fields that no song may hold", () => {
    const broken = { tuplet: { numerator: 3, denominator: 1e300 }, chord: "Am" };
    const noteFields = { accent: "of another version", bend: { type: "bend", points: [{ offset: 99 }] } };
    const model = source({ ...rich, ...broken }, noteFields);
    const { bend, ...kept } = note;
    expect(parsePayload(copyOf(model))?.beats).toEqual([{ duration: "eighth", ...rich, notes: [kept] }]);
  });

  test("something of every valid beat: nothing voids its own copy", () => {
    fc.assert(
      fc.property(anySong, (model) => {
        const [from, to] = wholeFirstBar(model);
        const copy = parsePayload(copyOf(model, from, to));
        // A whole rest is copied as rests that last as long as its bar.
        const played = (beats: readonly BeatModel[] = []) => beats.filter(({ isRest }) => !isRest);
        expect(played(copy?.beats)).toHaveLength(played(voiceAt(model, from)?.beats).length);
        const changed = pasteBeats(copy!)({ model, selection: collapseTo(from) })!.model;
        expect(validationErrors(validateSong(changed))).toEqual([]);
      }),
    );
  });
});

const beat = (fields: object): string => {
  const payload = JSON.parse(copyOf(song("q@3:5")));
  return JSON.stringify({ ...payload, beats: [{ ...payload.beats[0], ...fields }] });
};

const bars = (...copied: readonly object[]): string =>
  JSON.stringify({ ...JSON.parse(copyOf(song("q"))), bars: copied });

test.each([
  ["other text", "hello"],
  ["nothing", "null"],
  ["5 MB of brackets", "[".repeat(5_000_000)],
  ["another version", copyOf(song("q")).replace('"formatVersion":1', '"formatVersion":2')],
  ["a rest with notes", beat({ isRest: true })],
  ["a beat without notes", beat({ notes: [] })],
  ["two notes on a string", beat({ notes: [3, 3].map((string, fret) => ({ string, fret })) })],
  ["a note of two forms", beat({ notes: [{ string: 1, fret: 1, octave: 4, tone: 2 }] })],
  [
    "beats of two instruments",
    beat({
      notes: [
        { octave: 4, tone: 2 },
        { string: 1, fret: 1 },
      ],
    }),
  ],
  ["a bar of five voices", bars({ voices: Array(5).fill([]) })],
  ["a bar without voices", bars({ ticks: 3840 })],
  ["an endless bar", bars({ ticks: 1e300, voices: [[]] })],
  ["no note value", beat({ duration: "long" })],
  ["a pitch above all", beat({ notes: [{ octave: 10, tone: 8 }] })],
])("%s is no copy", (_, text) => expect(parsePayload(text)).toBeNull());

test("more beats can be copied than one bar can hold", () => {
  const model = song(Array(300).fill("s ".repeat(16)).join("| "));
  expect(parsePayload(copyOf(model, at(0), at(299, 15)))?.beats).toHaveLength(4800);
});

test.each([
  ["a beat over rests takes its time", "q@2:5", "rw | q", at(0), "q@2:5 rq rh | q", at(0)],
  ["over shorter rests too", "h", "re re rq rh", at(0), "h rh", at(0)],
  ["as much time as they last", "e e e e e e e e", "q q q q | h h", at(0), "e e e e e e e e | h h", at(0, 7)],
  ["a beat that is partly covered ends in rests", "e@1:1", "q h q", at(0, 1), "q e@1:1 re rq q", at(0, 1)],
  ["a whole rest is one of its bar, with its text", "3/4 rw+text=tacet", "w", at(0), "rw+text=tacet", at(0)],
  ["triplets stay whole", "e@1:1", "3(q q q) h", at(0), "e@1:1 3(rs q q) h", at(0)],
  ["a part of one is completed", "3(e@1:1 e)", "q h q", at(0, 1), "q 3(e@1:1 e re) rq q", at(0, 2)],
  [
    "also one that lasts as long as a rest",
    "6(s@1:1 s s)",
    "q h.",
    at(0),
    "6(s@1:1 s s rs rs rs) h.",
    at(0, 2),
  ],
  [
    "wherever in another one it lands",
    "3(e@1:1 e e)",
    "3(e e e) q h",
    at(0, 2),
    "3(e e e@1:1 e e re) h",
    at(0, 4),
  ],
  ["unless plain beats follow it", "3(q@1:1 e) q", "3(e e e) q h", at(0, 1), "3(q@1:1 e) q h", at(0, 2)],
  ["what doesn't go on with a triplet", "q@1:1", "q 3(e e e) h", at(0, 2), "q q@1:1 h", at(0, 1)],
  ["or with any part of one", "3(q@1:1)", "5(q q q q q)", at(0), "3(q@1:1 rq rq) rh", at(0)],
  ["and leaves nothing of it", "e@1:1", "q 3(e e e) h", at(0, 3), "q e@1:1 re h", at(0, 1)],
  ["a beat is cut at the bar line", "h@1:1", "h. q | w", at(0, 1), "h. q@1:1~ | ~q@1:1 rq rh", at(1)],
  [
    "of a drum the stroke stays",
    "drums: h@2",
    "drums: h. q | w",
    at(0, 1),
    "drums: h. q@2 | rq rq rh",
    at(1),
  ],
  [
    "a pickup takes as much as it holds",
    "q q",
    "+isAnacrusis q | rw",
    at(0),
    "+isAnacrusis q | q rq rh",
    at(1),
  ],
  [
    "new bars are added at the end of all tracks",
    "9/4 h.@1:1 h.@1:2 h@1:3",
    "h.\nbass: 3/4 +clef=f4 h.",
    at(0),
    "h.@1:1 | h.@1:2 | h@1:3 rq\nbass: 3/4 +clef=f4 h. | +clef=f4 rh rq | +clef=f4 rh rq",
    at(2),
  ],
  [
    "a triplet begins where all of it has room",
    "3(e@1:1 e@1:2 e@1:3) h",
    "h. e e | w",
    at(0, 2),
    "h. e e | 3(e@1:1 e@1:2 e@1:3) h rq",
    at(1, 3),
  ],
  ["a beat longer than the bar is not lost", "3(w)", "2/4 rh | h", at(0), "2/4 3(w) | h", at(0)],
  [
    "a second voice grows with the first",
    "w@1:1 w@1:2",
    "q q h / w",
    at(0, 0, 0, 1),
    "q q h / w@1:1 w@1:2",
    at(0, 1, 0, 1),
  ],
  ["behind the last beat goes on in the next bar", "q@1:1", "w | h h", at(0, 1), "w | q@1:1 rq h", at(1)],
])("pasting: %s", (_, copied, before, position, after, cursor) => {
  const source = song(copied);
  const result = pasted(copyOf(source, ...wholeFirstBar(source)), song(before), position);
  expect(result?.model).toEqual(song(after));
  expect(result?.selection).toEqual(collapseTo(cursor));
});

test("whole bars pasted far into a bar that is too long leave none out behind it", () => {
  const source = song("h@1:1 h / rh h@2:4");
  const result = pasted(copyOf(source, ...wholeFirstBar(source)), song("w w w q q"), at(0, 4))!;
  expect(Array.from(result.model.tracks[0]!.bars)).not.toContain(undefined);
});

test("voices stay together behind a copied bar that is too long", () => {
  const source = song("q q q h / h@5:1 h@5:2 | w@1:1 / w@5:3");
  const result = pasted(copyOf(source, at(0), at(1)), song("h h | w | w"), at(0, 1));
  expect(result?.model).toEqual(
    song("h q q / rh h@5:1 | q h q@1:1~ / h@5:2 rq q@5:3~ | ~h.@1:1 rq / ~h.@5:3 rq"),
  );
});

test("a lute has more strings than any guitar", () => {
  const lute = withFields(song("q@13:2"), { "tracks[0].tuning": Array.from({ length: 13 }, () => 40) });
  expect(pasted(copyOf(lute), lute)?.model).toEqual(lute);
});

test("notes of strings that the track lacks are dropped, grace notes too", () => {
  const sevenStrings = withFields(song("q@7:1,2:3 e@7:1+dynamics=p"), {
    "tracks[0].tuning": [35, 40, 45, 50, 55, 59, 64],
    "tracks[0].bars[0].voices[0].beats[0].grace": {
      type: "onBeat",
      duration: "eighth",
      notes: [{ string: 7, fret: 3 }],
    },
  });
  const result = pasted(copyOf(sevenStrings, ...wholeFirstBar(sevenStrings)), song("q q"));
  expect(result?.model).toEqual(song("q@2:3 re+dynamics=p re"));
});

test.each([
  ["from a guitar to a bass", "q@5:3,6:5", "bass: q", "bass: q@3:3,4:5"],
  ["from a bass to a guitar", "bass: q@4:3", "q", "q@6:3"],
])("tablature goes to the same open strings %s", (_, from, to, after) =>
  expect(pasted(copyOf(song(from)), song(to))?.model).toEqual(song(after)),
);

test.each([
  ["half a step down", [39, 44, 49, 54, 58, 63]],
  ["to drop B", [35, 42, 47, 52, 56, 61]],
])("a bass gets a guitar's low strings also when that is tuned %s", (_, tuning) => {
  const riff = withFields(song("q@4:5,6:3"), { "tracks[0].tuning": tuning });
  expect(pasted(copyOf(riff), song("bass: q"))?.model).toEqual(song("bass: q@2:5,4:3"));
});

test("tablature stays as it is on a guitar that is tuned a fourth lower", () => {
  const baritone = withFields(song("q"), { "tracks[0].tuning": [35, 40, 45, 50, 54, 59] });
  const result = pasted(copyOf(song("q@1:5,6:3")), baritone)!;
  expect(result.model.tracks[0]!.bars).toEqual(song("q@1:5,6:3").tracks[0]!.bars);
});

const tuned = (text: string, fields: object): SongModel =>
  withFields(song(text), { "tracks[0]": { ...song(text).tracks[0], ...fields } });

test("keyboard notes sound where they are pasted as they did, frets stay frets", () => {
  const lower = { transposition: 2 };
  const keys = pasted(copyOf(tuned("piano: q@C4,E4", lower)), song("piano: q"))!;
  expect(keys.model).toEqual(song("piano: q@A#3,D4"));
  expect(pasted(copyOf(keys.model), tuned("piano: q", lower))?.model).toEqual(tuned("piano: q@C4,E4", lower));
  expect(pasted(copyOf(tuned("q@3:5", lower)), song("q"))?.model).toEqual(song("q@3:5"));
});

test.each([
  ["stay behind where notes are written at another pitch", -2, undefined],
  ["come along an octave away", -12, { name: "Am" }],
])("chord names %s", (_, displayTransposition, chord) => {
  const melody = withFields(song("piano: q@A4"), {
    "tracks[0].bars[0].voices[0].beats[0].chord": { name: "Am" },
  });
  const beat = getBeat(pasted(copyOf(melody), tuned("piano: q", { displayTransposition }))!.model, at(0));
  expect(beat?.notes).toEqual(getBeat(melody, at(0))?.notes);
  expect(beat?.chord).toEqual(chord);
});

test.each([
  ["q@2:5,6:3", "bass: q", "some"],
  ["q@2:5", "bass: q", "all"],
  ["q@6:3", "bass: q", "none"],
  ["piano: q", "piano: q", "none"],
  ["drums: q", "drums: q", "none"],
])("of %s on %s, %s of the notes lack a string", (from, to, lacking) => {
  const payload = parsePayload(copyOf(song(from)))!;
  expect(notesWithoutString(payload, song(to).tracks[0])).toBe(lacking);
});

test.each([
  ["strings", "q", "piano: q"],
  ["strings", "q", "drums: q"],
  ["a piano", "piano: q", "q"],
  ["drums", "drums: q", "q"],
])("beats of %s don't fit other instruments (%s → %s)", (_, from, to) =>
  expect(pasted(copyOf(song(from)), song(to))).toBeNull(),
);

describe("drums", () => {
  const drums = song("drums: q@2,5");
  const withKit = (change: (kit: readonly { id: number }[]) => readonly object[]): SongModel =>
    withFields(drums, {
      "tracks[0].percussionArticulations": change(drums.tracks[0]!.percussionArticulations!),
    });
  const drumsOf = (state: EditState | null) =>
    state && (getBeat(state.model, at(0)) as BeatModel).notes.map((note) => note.articulation);

  test("they are found in another kit by what they are", () => {
    const reversed = withKit((kit) => kit.toReversed());
    const count = reversed.tracks[0]!.percussionArticulations!.length;
    expect(drumsOf(pasted(copyOf(drums), reversed))).toEqual([count - 3, count - 6]);
  });

  test("without one of them nothing is pasted", () => {
    expect(
      pasted(
        copyOf(drums),
        withKit((kit) => kit.toSpliced(5, 1)),
      ),
    ).toBeNull();
  });

  test("two ways to hit one drum stay apart within a kit", () => {
    const ambiguous = withKit((kit) => kit.with(5, { ...kit[5], id: kit[2]!.id }));
    expect(drumsOf(pasted(copyOf(ambiguous), ambiguous))).toEqual([2, 5]);
  });
});

test("cutting leaves rests of the same length, and nothing else", () => {
  const model = song("q+dynamics=p+text=solo re+text=tacet 3(e e e)");
  const selection = { anchor: at(0, 0), focus: at(0, 2) };
  const result = clearBeats()({ model: deepFreeze(model), selection });
  expect(result?.model).toEqual(song("rq+dynamics=p re+text=tacet 3(re e e)"));
  expect(result?.selection).toEqual(collapseTo(at(0)));
  expect(clearBeats()({ ...result!, selection })).toMatchObject({
    model: result!.model,
    selection: collapseTo(at(0)),
  });
  expect(clearBeats()(result!)).toBeNull();
});
