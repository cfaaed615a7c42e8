import { type BeatModel, type NoteModel, type SongModel, updateBeat } from "@quavrelle/model";
import { anySong, at, song, withFields } from "@quavrelle/model/testing";
import fc from "fast-check";
import { expect, test } from "vitest";
import { createBeatTimes, sequenceDocument } from "./build-document.ts";
import type { SequenceEvent } from "./sequence-document.ts";
import { songPerformance } from "./song-performance.ts";
import { midiVelocity } from "./track-events.ts";

/** At 60 beats per minute a quarter note lasts a second. */
const slow = (text: string): SongModel => ({ ...song(text), tempoBpm: 60 });

/** The song with other fields in its second beat, or in that beat's first note. */
const changed = (model: SongModel, fields: object, noteFields: object): SongModel =>
  updateBeat(model, at(0, 1), (beat) => {
    const [first, ...others] = beat.notes;
    const notes = first ? [{ ...first, ...noteFields } as NoteModel, ...others] : [];
    return { ...beat, notes, ...fields } as BeatModel;
  });

const endsOf = (events: readonly SequenceEvent[]): ReadonlyMap<string, number> =>
  new Map(events.flatMap((event) => (event.kind === "noteOff" ? [[event.voiceId, event.at]] : [])));

const rounded = (seconds: number): number => Math.round(seconds * 1000) / 1000;

/** "64 0-1" is a key and when it sounds; ">66 0.5" slides there. */
function sounds(model: SongModel): string {
  const { events } = sequenceDocument(model);
  const ends = endsOf(events);
  return events
    .flatMap((event) => {
      if (event.kind === "noteOn") {
        return [`${event.key} ${rounded(event.at)}-${rounded(ends.get(event.voiceId)!)}`];
      }
      return event.kind === "reexcite" ? [`>${event.key} ${rounded(event.at)}`] : [];
    })
    .join(", ");
}

test.each<[string, string, string, object?, object?]>([
  ["ties", "rh h@3:5~ | ~h~ ~q q@3:5", "60 2-7, 60 7-8"],
  ["a tie to another fret, which leads nowhere", "q@3:5 q@3:7+tiedToPrevious", "60 0-1, 62 1-2"],
  ["a legato slide", "q@3:5+slide=legato q@3:7 q@3:5", "60 0-2, >62 1, 60 2-3"],
  ["one with the palm on the strings", "q@3:5+isPalmMute+slide=legato q@3:7", "60 0-0.08, 62 1-2"],
  ["a shift slide", "q@3:5+slide=shift q@3:7", "60 0-1, 62 1-2"],
  [
    "ringing on, until the string is played again",
    "q@2:0+isLetRing q@1:0 q@2:1 q",
    "59 0-2, 64 1-2, 60 2-3, 64 3-4",
  ],
  [
    "ringing on, no longer than a bar",
    "q rq | 3/4 q@2:0+isLetRing q q | q",
    "64 0-1, 59 4-7, 64 5-6, 64 6-7, 64 7-8",
  ],
  ["a rest stops what rings", "q@2:0+isLetRing rq q", "59 0-1, 64 2-3"],
  [
    "a dead, a muted and a short note",
    "q+isDead q+isPalmMute q+isStaccato",
    "64 0-0.03, 64 1-1.08, 64 2-2.5",
  ],
  ["swung eighths", "+tripletFeel=triplet8th e e q", "64 0-0.667, 64 0.667-1, 64 1-2"],
  [
    "longer and shorter notes among them, each until the next one",
    "+tripletFeel=triplet8th q. e e s s q",
    "64 0-1.667, 64 1.667-2, 64 2-2.5, 64 2.5-2.75, 64 2.75-3, 64 3-4",
  ],
  [
    "swung eighths of a pickup, which ends a bar",
    "+isAnacrusis +tripletFeel=triplet8th e e e | w",
    "64 0.167-0.5, 64 0.5-1.167, 64 1.167-1.5, 64 1.5-5.5",
  ],
  ["ringing on beyond a pickup", "+isAnacrusis q@2:0+isLetRing | w@1:0", "59 0-4, 64 1-5"],
  ["a bar in free time, and the next one", "+isFreeTime w h | q", "64 0-4, 64 4-6, 64 6-7"],
  ["a tie into a swung beat", "+tripletFeel=triplet8th q~ ~e e", "64 0-1.667, 64 1.667-2"],
  [
    "a grace note before a swung beat",
    "+tripletFeel=triplet8th e@3:5 e@3:7",
    "60 0-0.542, 59 0.542-0.667, 62 0.667-1",
    { grace: { type: "beforeBeat", duration: "eighth", notes: [{ string: 3, fret: 4 }] } },
  ],
  ["a simile bar", "q q | +simileMark=simple rw", "64 0-1, 64 1-2, 64 4-5, 64 5-6"],
  ["half a double simile", "q | rw | +simileMark=firstOfDouble h", "64 0-1, 64 8-10"],
  ["a natural harmonic on its fret", "q@1:12+harmonic=natural q@1:7+harmonic=natural", "76 0-1, 83 1-2"],
  ["harmonics entered in the program", "q@1:5+harmonic=artificial q@1:3+harmonic=pinch", "81 0-1, 79 1-2"],
  [
    "a grace note takes its time from the beat before, and lasts until its own",
    "q@3:5 q@3:7",
    "60 0-0.875, 59 0.875-1, 62 1-2",
    { grace: { type: "beforeBeat", duration: "sixteenth", notes: [{ string: 3, fret: 4 }] } },
  ],
  [
    "a grace note leaves a short one half of its time",
    "t@3:5 q@3:7",
    "60 0-0.063, 59 0.063-0.125, 62 0.125-1.125",
    { grace: { type: "beforeBeat", duration: "eighth", notes: [{ string: 3, fret: 4 }] } },
  ],
  [
    "grace notes on the beat",
    "q@3:5 q@3:7",
    "60 0-1, 59 1-1.063, 60 1.063-1.125, 62 1.125-2",
    {
      grace: {
        type: "onBeat",
        duration: "sixteenth",
        notes: [{ string: 3, fret: 4 }],
        run: [{ notes: [{ string: 3, fret: 5 }] }],
      },
    },
  ],
  [
    "a slow strum",
    "q q@6:3,5:2,1:3",
    "64 0-1, 43 1-2, 47 1.029-2, 67 1.058-2",
    { strum: { direction: "down", speed: "slow" } },
  ],
  [
    "a slide out of an ornament, into a slow strum",
    "q@3:5+ornament=lowerMordent+slide=legato q@3:7,4:5+vibrato=slight",
    "60 0-0.125, 59 0.125-0.25, 60 0.25-2, 55 1-2, >62 1.029",
    { strum: { direction: "down", speed: "slow" } },
  ],
  [
    "a slow strum with the palm on the strings",
    "q q@6:3,5:2,1:3+isPalmMute",
    "64 0-1, 43 1-1.08, 47 1.029-1.109, 67 1.058-1.139",
    { strum: { direction: "down", speed: "slow" } },
  ],
  [
    "a slow strum of a chord that is partly held",
    "q@6:3,5:2 q@6:3",
    "43 0-2, 47 0-2, 60 1-2, 67 1.029-2",
    {
      strum: { direction: "down", speed: "slow" },
      notes: [
        { string: 6, fret: 3, tiedToPrevious: true },
        { string: 5, fret: 2, tiedToPrevious: true },
        { string: 2, fret: 1 },
        { string: 1, fret: 3 },
      ],
    },
  ],
  [
    "an arpeggio over a chord that is too short for it",
    "q 3(x@6:3,5:2,1:3)",
    "64 0-1, 67 1-1.042, 47 1.01-1.042, 43 1.021-1.042",
    { strum: { direction: "arpeggioUp", speed: "fast" } },
  ],
  ["a rasgueado", "q q@6:3,1:3", "64 0-1, 43 1-1.5, 67 1.125-1.5, 67 1.5-2, 43 1.625-2", { rasgueado: "ii" }],
  ["one on muted strings", "q q@6:3+isDead", "64 0-1, 43 1-1.03, 43 1.5-1.53", { rasgueado: "ii" }],
  [
    "a turn",
    "q q@1:0",
    "64 0-1, 65 1-1.083, 64 1.083-1.167, 62 1.167-1.25, 64 1.25-2",
    {},
    { ornament: "turn" },
  ],
  [
    "a short mordent",
    "q q@1:0+isStaccato",
    "64 0-1, 64 1-1.125, 65 1.125-1.25, 64 1.25-1.625",
    {},
    { ornament: "upperMordent" },
  ],
  [
    "a trill",
    "q q@1:0",
    "64 0-1, 64 1-1.25, 66 1.25-1.5, 64 1.5-1.75, 66 1.75-2",
    {},
    { trill: { fret: 2, speed: "sixteenth" } },
  ],
  [
    "a trill on a harmonic",
    "q q@1:12+harmonic=natural",
    "64 0-1, 76 1-1.5, 78 1.5-2",
    {},
    { trill: { fret: 14, speed: "eighth" } },
  ],
  ["a tremolo", "q q@1:0", "64 0-1, 64 1-1.5, 64 1.5-2", { tremoloPicking: "eighth" }],
  [
    "one that is no faster on a long note",
    "q h@1:0",
    "64 0-1, 64 1-1.5, 64 1.5-2, 64 2-2.5, 64 2.5-3",
    { tremoloPicking: "eighth" },
  ],
  [
    "one with the palm on the strings",
    "q q@1:0+isPalmMute",
    "64 0-1, 64 1-1.08, 64 1.5-1.58",
    { tremoloPicking: "eighth" },
  ],
  ["one that is slower than its note", "q s@1:0", "64 0-1, 64 1-1.25", { tremoloPicking: "eighth" }],
  [
    "a tremolo goes on through a tie, once",
    "q q@1:0~ ~q+tremoloPicking=eighth",
    "64 0-1, 64 1-1.5, 64 1.5-2, 64 2-2.5, 64 2.5-3",
    { tremoloPicking: "eighth" },
  ],
  [
    "a slapped guitar",
    "q@3:5+isLetRing q@1:0",
    "60 0-1, 40 1-1.063, 45 1-1.063, 50 1-1.063, 55 1-1.063, 59 1-1.063, 64 1-1.063",
    { deadSlapped: true },
  ],
])("%s", (_, text, expected, fields = {}, noteFields = {}) =>
  expect(sounds(changed(slow(text), fields, noteFields))).toBe(expected),
);

test.each([
  ["to the next line or space of the key", "piano: q@D4", "63 62 60 62"],
  ["to the same drum again", "drums: q@7", "42 42 42 42"],
])("a turn goes %s", (_, text, keys) => {
  const model = withFields(song(text), {
    "masterBars[0].keySignature": { accidentals: -3, mode: "major" },
    "tracks[0].bars[0].voices[0].beats[0].notes[0].ornament": "turn",
  });
  const played = sequenceDocument(model).events.flatMap((event) =>
    event.kind === "noteOn" ? [event.key] : event.kind === "drumHit" ? [event.gmNumber] : [],
  );
  expect(played.join(" ")).toBe(keys);
});

test("a chord is muted, short and loud as a whole", () => {
  const signs = { isPalmMute: true, accent: "heavy" };
  const { events } = sequenceDocument(changed(slow("q q@1:0,2:0,3:0"), {}, signs));
  const chord = events.flatMap((event) => (event.kind === "noteOn" && event.at === 1 ? [event] : []));
  expect(chord.map(({ velocity, articulation }) => [midiVelocity(velocity), articulation])).toEqual(
    Array(3).fill([127, { palmMute: true }]),
  );
});

test("both staves of a piano become an organ", () => {
  const soundChanges = [{ position: 0.5, midiProgram: 19 }];
  const model = withFields(slow("piano: w\nstaff: w\npiano: w"), {
    "tracks[0].bars[0].soundChanges": soundChanges,
  });
  const changes = sequenceDocument(model).events.filter(({ kind }) => kind === "soundChange");
  expect(changes).toMatchObject([
    { at: 2, trackIndex: 0 },
    { at: 2, trackIndex: 1, midiProgram: 19 },
  ]);
});

test.each([
  ["a repeat", { "[0].repeatStart": true, "[1].repeatEnd": { count: 2 } }, "30@6 27@8 30@14"],
  ["a D.C.", { "[2].directions": ["daCapo"] }, "30@6 27@12 30@18"],
  ["a D.S.", { "[1].directions": ["segno"], "[2].directions": ["dalSegno"] }, "30@6 27@12 30@14"],
  [
    "an ending that is passed over",
    { "[1].alternateEndings": [1], "[1].repeatEnd": { count: 2 }, "[2].alternateEndings": [2] },
    "30@6 27@8 30@12",
  ],
])("each bar has the sound that holds there as written, also after %s", (_, signs, expected) => {
  const model = withFields(slow("w | w | w"), {
    "tracks[0].midiProgram": 27,
    "tracks[0].bars[1].soundChanges": [{ position: 0.5, midiProgram: 30 }],
    ...Object.fromEntries(Object.entries(signs).map(([path, value]) => [`masterBars${path}`, value])),
  });
  const played = sequenceDocument(model).events.flatMap((event) =>
    event.kind === "soundChange" ? [`${event.midiProgram}@${event.at}`] : [],
  );
  expect(played.join(" ")).toBe(expected);
});

test("a passage that slows down at its end is repeated at the tempo with which it began", () => {
  const model = withFields(slow("w | : w | w : | w"), {
    "masterBars[2].tempoChanges": [{ position: 0.5, bpm: 30 }],
  });
  expect(sounds(model)).toBe("64 0-4, 64 4-8, 64 8-14, 64 14-18, 64 18-24, 64 24-32");
});

test("the music slows down where a ritardando is written, and again when it is repeated", () => {
  const model = withFields(slow("|: q q q q : | w"), {
    "masterBars[0].tempoChanges": [{ position: 0, bpm: 60, isLinear: true }],
    "masterBars[1].tempoChanges": [{ position: 0, bpm: 30 }],
  });
  const { markers } = sequenceDocument(model);
  const beats = markers.map(({ at: time }, index) => rounded((markers[index + 1]?.at ?? Number.NaN) - time));
  expect(beats.slice(0, 4)).toEqual([1.051, 1.21, 1.426, 1.736]);
  expect(beats.slice(4, 8)).toEqual(beats.slice(0, 4));
});

test.each([
  [
    "a tie leads into the ending that is played",
    "|: q h.@1:5~ | ~w~ :| ~w",
    "64 0-1, 69 1-8, 64 8-9, 69 9-16",
  ],
  [
    "one into the second ending is not held through the first",
    "|: q h.@1:5~ | :2 | ~w",
    "64 0-1, 69 1-4, 64 8-9, 69 9-16",
  ],
  [
    "nor does what stands in the first lead into the second",
    "|: q h.@1:5 | w@1:5~ :| ~w",
    "64 0-1, 69 1-4, 69 4-8, 64 8-9, 69 9-16",
  ],
  [
    "a tie that only leads there from the first is struck",
    "|: q h.@1:5 | w@1:7~ :| ~w",
    "64 0-1, 69 1-4, 71 4-8, 64 8-9, 69 9-12, 71 12-16",
  ],
  [
    "nor is one held from a note that has ended before the repeat",
    "|: q@1:5 h. | w@2:0 :| w@1:5+tiedToPrevious",
    "69 0-1, 64 1-4, 59 4-8, 69 8-9, 64 9-12, 69 12-16",
  ],
])("%s", (_, text, expected) => {
  const model = slow(text);
  const masterBars = model.masterBars.map((bar, index) =>
    index ? { ...bar, alternateEndings: [index] } : bar,
  );
  expect(sounds({ ...model, masterBars })).toBe(expected);
});

test.each([
  ["a tie", "w@1:5+tiedToPrevious", "69 0-20"],
  ["a rest", "rw", "69 0-16"],
  ["another string", "w@2:0", "69 0-16, 59 16-20"],
])("a note is held all through a repeated bar, up to a second ending with %s", (_, second, expected) => {
  for (const ring of ["", "+isLetRing"]) {
    const held = `w@1:5+tiedToPrevious${ring}`;
    const model = withFields(slow(`w@1:5${ring} |: ${held} | ${held} :| ${second}`), {
      "masterBars[2].alternateEndings": [1],
      "masterBars[3].alternateEndings": [2],
    });
    expect(sounds(model)).toBe(expected);
  }
});

test.each([
  [
    "is tied into it",
    "w@1:5~ |: ~w@1:5 | h@1:5 h@1:7 :|",
    "69 0-8, 69 8-10, 71 10-12, 69 12-16, 69 16-18, 71 18-20",
  ],
  [
    "is tied over its first beat",
    "w@1:5 |: h@2:0 h@1:5+tiedToPrevious~ | ~w@1:5 :|",
    "69 0-12, 59 4-6, 59 12-14, 69 14-20",
  ],
  ["is tied over all of it", "w@1:5 |: rw :| w@1:5+tiedToPrevious", "69 0-8, 69 12-16"],
  [
    "slides into it",
    "w@1:5+slide=legato |: w@1:7~ | ~h@1:7 h@2:0 :|",
    "69 0-10, >71 4, 59 10-12, 71 12-18, 59 18-20",
  ],
  [
    "is tied into it and slides on",
    "w@1:5 |: h@1:5+tiedToPrevious+slide=legato h@1:7 :|",
    "69 0-8, >71 6, 69 8-12, >71 10",
  ],
])("what %s is struck when a repeated passage begins anew", (_, text, expected) =>
  expect(sounds(slow(text))).toBe(expected),
);

test.each([
  ["sounds on there under a grace note", "onBeat", 3, "69 0-12, 59 4-4.125, 59 8-8.125"],
  ["is struck after one on its string", "onBeat", 1, "69 0-8, 68 4-4.125, 68 8-8.125, 69 8.125-12"],
  ["is struck after one before the beat", "beforeBeat", 1, "69 0-7.875, 68 3.875-4, 68 7.875-8, 69 8-12"],
])("what lasts until a repeated passage begins anew %s", (_, type, string, expected) => {
  const grace = { type, duration: "eighth", notes: [{ string, fret: 4 }] };
  const model = withFields(slow("w@1:5~ |: ~w@1:5 :|"), {
    "tracks[0].bars[1].voices[0].beats[0].grace": grace,
  });
  expect(sounds(model)).toBe(expected);
});

test.each([
  [
    "a tremolo goes on where it is tied to",
    "|: h h@1:5+tremoloPicking=quarter~ : | ~h rh",
    "64 0-2, 69 2-3, 69 3-4, 64 4-6, 69 6-7, 69 7-8, 69 8-9, 69 9-10",
  ],
  [
    "a string rings until it is played again",
    "|: h h@1:5+isLetRing : | w@2:0",
    "64 0-2, 69 2-4, 64 4-6, 69 6-10, 59 8-12",
  ],
])("at a repeat sign %s", (_, text, expected) => expect(sounds(slow(text))).toBe(expected));

test("loudness comes from dynamics, accents and the left hand", () => {
  const { events } = sequenceDocument(
    song(
      "q+dynamics=mf+accent=heavy q+dynamics=p+isGhost q@3:5+hammerPullToNext q@3:7 | q+dynamics=fff+accent=heavy",
    ),
  );
  const velocities = events.flatMap((event) =>
    event.kind === "noteOn" ? [midiVelocity(event.velocity)] : [],
  );
  expect(velocities).toEqual([111, 31, 95, 79, 127]);
});

test.each([
  [
    "to the dynamics behind it",
    "q+dynamics=p+crescendo=crescendo q+dynamics=p+crescendo=crescendo q",
    [47, 71, 95],
  ],
  ["a little, where none are written", "q+crescendo=decrescendo q+crescendo=decrescendo q", [95, 87, 95]],
  ["over a rest", "h+dynamics=p+crescendo=crescendo h+dynamics=p+crescendo=crescendo | rw | w", [47, 71, 95]],
  [
    "back from where the one before it ended",
    "q+dynamics=p+crescendo=crescendo q+dynamics=p+crescendo=crescendo q+dynamics=p+crescendo=decrescendo q+dynamics=p+crescendo=decrescendo | w+dynamics=p",
    [47, 55, 63, 55, 47],
  ],
  [
    "strike by strike through a roll",
    "drums: h@1+tremoloPicking=quarter+dynamics=p+crescendo=crescendo h@1+dynamics=ff",
    [47, 79, 111],
  ],
  [
    "the left hand, too",
    "piano: h+dynamics=p+crescendo=crescendo h+dynamics=p+crescendo=crescendo | w\nstaff: rq q rq q | w",
    [47, 59, 71, 83, 95, 95],
  ],
])("a hairpin leads %s", (_, text, velocities) => {
  const { events } = sequenceDocument(song(text));
  const played = events.flatMap((event) => ("velocity" in event ? [midiVelocity(event.velocity)] : []));
  expect(played).toEqual(velocities);
});

test("a hammer-on is heard as the finger that lands, not as a pick", () => {
  const { events } = sequenceDocument(song("q@3:5+hammerPullToNext q@3:7 q@3:5"));
  const taps = events.flatMap((event) => (event.kind === "noteOn" ? [event.articulation?.tap] : []));
  expect(taps).toEqual([undefined, true, undefined]);
});

test("a trill sounds as its notes do when they are written with hammer-ons and pull-offs", () => {
  const struck = (model: SongModel) =>
    sequenceDocument(model).events.flatMap((event) =>
      event.kind === "noteOn" ? [[event.at, event.key, event.velocity, event.articulation]] : [],
    );
  const slurred = "e@3:5+hammerPullToNext e@3:7+hammerPullToNext e@3:5+hammerPullToNext e@3:7";
  const trill = changed(song("q h@3:5"), {}, { trill: { fret: 7, speed: "eighth" } });
  expect(struck(trill)).toEqual(struck(song(`q ${slurred}`)));
});

test.each([
  ["", "40 47 52"],
  ["+pickStroke=up", "52 47 40"],
])("the hand meets the strings of a chord one after the other%s", (stroke, keys) => {
  const { events } = sequenceDocument(song(`w@4:2,5:2,6:0${stroke}`));
  expect(events.flatMap((event) => (event.kind === "noteOn" ? [event.key] : [])).join(" ")).toBe(keys);
});

test("a note sounds before the song's first bar when it is a grace note", () => {
  const model = changed(slow("rq q"), {}, {});
  const grace = { type: "beforeBeat", duration: "eighth", notes: [{ string: 3, fret: 4 }] } as const;
  const early = updateBeat(model, at(0, 0), () => ({
    ...model.tracks[0]!.bars[0]!.voices[0]!.beats[1]!,
    grace,
  }));
  // The lead-in is played at 120.
  expect(sounds(early)).toBe("59 0-0.063, 64 0.063-1.063, 64 1.063-2.063");
  expect(sequenceDocument(early).markers[0]?.at).toBe(0.0625);
});

/** What moves pitches: "v1 2" bends a voice by semitones, "-2" the whole track; "!0" lets the whammy bar go. */
const bends = (model: SongModel): readonly string[] =>
  sequenceDocument(model).events.flatMap((event) => {
    if (event.kind !== "bend") return [];
    const mark = event.supply ? { release: "!", redeclare: "=" }[event.supply] : "";
    return [`${rounded(event.at)}: ${event.voiceId ? `${event.voiceId} ` : ""}${mark}${event.semitones}`];
  });

test("a bend goes its way in small steps, through the notes tied to it", () => {
  const bend = {
    type: "bend",
    points: [
      { offset: 0, quarterTones: 0 },
      { offset: 60, quarterTones: 2 },
    ],
  };
  const steps = bends(changed(slow("q q~ ~q"), {}, { bend }));
  expect(steps.slice(0, 3)).toEqual(["1: v1 0", "1: v1 0", "1.15: v1 0.0742"]);
  expect(steps.at(-1)).toBe("3: v1 1");
});

test("the bend of a grace note has arrived when the note begins that is tied to it", () => {
  const bend = { type: "bend", points: [0, 60].map((offset) => ({ offset, quarterTones: offset / 15 })) };
  const grace = { type: "beforeBeat", duration: "eighth", notes: [{ string: 3, fret: 7, bend }] };
  const steps = bends(changed(slow("q h@3:7"), { grace }, { tiedToPrevious: true }));
  expect(steps.at(-1)).toBe("1: v1 2");
});

test.each([
  ["of its note", "h h@3:5+tremoloPicking=eighth", 1],
  ["of a note that it goes on into", "h@3:5+tremoloPicking=eighth~ ~h", 4],
])("every strike of a tremolo follows the bend %s", (_, text, first) => {
  const bend = { type: "bend", points: [0, 60].map((offset) => ({ offset, quarterTones: offset / 15 })) };
  const steps = bends(changed(slow(text), {}, { bend }));
  const starts = [0, 0.4492, 0.9004, 1.5].map(
    (semitones, index) => `${2 + index / 2}: v${first + index} ${semitones}`,
  );
  expect(steps).toEqual(expect.arrayContaining(starts));
  expect(steps.at(-1)).toBe(`4: v${first + 3} 2`);
});

/** The furthest that a voice is moved between two times, in semitones. */
function farthest(model: SongModel, from: number, to: number): number {
  const { events } = sequenceDocument(model);
  const moved = events.flatMap((event) =>
    event.kind === "bend" && event.at >= from && event.at < to ? [event.semitones] : [],
  );
  return moved.reduce((most, semitones) => (Math.abs(semitones) > Math.abs(most) ? semitones : most), 0);
}

test.each([
  ["a slight vibrato swells", "q q@3:5+vibrato=slight", 1, 0.15, 0.3],
  ["a wide vibrato goes on through a tie", "q q@3:5+vibrato=wide~ ~q+vibrato=wide", 2, 0.75, 0.75],
])("%s", (_, text, start, early, late) => {
  const model = slow(text);
  expect(farthest(model, start, start + 0.25)).toBeCloseTo(early, 1);
  expect(farthest(model, start + 0.5, start + 1)).toBeCloseTo(late, 2);
});

test.each([
  ["a legato slide glides to its end, from where the new key counts", "legato", 2, [0, 1, 2, 0]],
  ["a shift slide glides, and its end is struck", "shift", 2, [0, 1, 2]],
  ["a slide out leaves the note downwards", "outDown", 2, [0, -1, -2, -3, -4, -5]],
])("%s", (_, out, end, semitones) => {
  const model = changed(slow("q q@3:5 q@3:7"), {}, { slide: { out } });
  const moves = sequenceDocument(model).events.flatMap((event) => (event.kind === "bend" ? [event] : []));
  expect(moves.slice(1).map((event) => event.semitones)).toEqual(semitones);
  expect(moves[2]!.at).toBeGreaterThan(end - 0.3);
});

test("a slide into a note starts some frets away, as far as the neck allows", () => {
  const from = (place: string) =>
    farthest(changed(slow(`q q@${place}`), {}, { slide: { in: "fromBelow" } }), 1, 2);
  expect([from("3:5"), from("3:1")]).toEqual([-3, -1]);
});

test("a bent string is let go where a slide ends", () => {
  const points = [0, 60].map((offset) => ({ offset, quarterTones: offset / 15 }));
  const model = changed(slow("q q@3:5+slide=legato q@3:7"), {}, { bend: { type: "bend", points } });
  expect(bends(model).slice(-2)).toEqual(["2: v1 2", "2: v1 0"]);
});

const dive = {
  type: "dive",
  points: [
    { offset: 0, value: 0 },
    { offset: 60, value: -2 },
  ],
};

test("a whammy bar that is left pressed is told again in each bar, and let go with the last note", () => {
  const moves = bends(changed(slow("h q~ | ~w | rw"), { whammy: dive }, {}));
  expect(moves.at(-3)).toBe("3: -1");
  expect(moves.slice(-2)).toEqual(["4: =-1", "8: !0"]);
});

test.each([
  ["follows it", "q q q+vibrato=slight", [0, 0, 0]],
  ["is slid to", "q q@3:5+slide=legato q@3:7", [0, 0, 0]],
  ["sounds beside one that rings on", "q q@1:5+isLetRing q@3:5+vibrato=slight", [0, 0, 0]],
  ["is played again", "|: h+vibrato=slight h : | w", [0, 0, 0, 0, 0]],
  [
    "is struck again and again",
    "q h+tremoloPicking=eighth q+vibrato=slight",
    [0, 0, -0.225, -0.449, -0.75, 0],
  ],
])("after a dive the whammy bar is where the score has it for a note that %s", (_, text, expected) => {
  const { events } = sequenceDocument(changed(slow(text), { whammy: dive }, {}));
  const moves = events.flatMap((event) => (event.kind === "bend" && !event.voiceId ? [event] : []));
  const heard = events.flatMap((event) =>
    event.kind === "noteOn" || event.kind === "reexcite"
      ? [moves.findLast((move) => move.at <= event.at)?.semitones ?? 0]
      : [],
  );
  expect(heard.map(rounded)).toEqual(expected);
});

test.each([
  ["4/4 w", [0, 1, 2, 3]],
  ["6/8 h.", [0, 1.5]],
  ["3/8 q.", [0]],
  ["7/8 h e q", [0, 0.5, 1, 1.5, 2, 2.5, 3]],
  ["2/2 w", [0, 2]],
])("the metronome in %s", (text, beats) =>
  expect(sequenceDocument(slow(text)).beatGrid.map((beat) => beat.at)).toEqual(beats),
);

test("the cursor finds every beat that starts, and the head of each bar, every time it is played", () => {
  const { markers } = sequenceDocument(slow("|: h h : | rw\npiano: q h q | w"));
  const places = markers.map(({ at: time, bar, repeatPass, address }) =>
    [time, bar, repeatPass, address && `${address.trackIndex}:${address.beatIndex}`].join(" "),
  );
  expect(places).toEqual([
    ...["0 0 0 0:0", "1 0 0 1:1", "2 0 0 0:1", "3 0 0 1:2"],
    ...["4 0 1 0:0", "5 0 1 1:1", "6 0 1 0:1", "7 0 1 1:2"],
    "8 1 0 0:0",
  ]);
});

test("a swung beat ends where the next one starts", () => {
  const model = slow("+tripletFeel=triplet8th e e e e h | w");
  const timesOf = createBeatTimes(model, songPerformance(model));
  expect([0, 1, 2].map((beat) => timesOf(at(0, beat)))).toEqual([
    { start: 0, end: expect.closeTo(2 / 3) },
    { start: expect.closeTo(2 / 3), end: 1 },
    { start: 1, end: expect.closeTo(5 / 3) },
  ]);
});

test("beats begin exactly when they are shown and heard", () => {
  const model = { ...song("q q q q | ".repeat(30)), tempoBpm: 132 };
  const timesOf = createBeatTimes(model, songPerformance(model));
  const markers = sequenceDocument(model).markers;
  expect(markers.map(({ address }) => timesOf(address!)?.start)).toEqual(markers.map((marker) => marker.at));
});

test("a voice is silent up to the end of its bar", () => {
  const model = slow("h q | 3/4 h.");
  expect(createBeatTimes(model, songPerformance(model))(at(0, 2))).toEqual({ start: 3, end: 4 });
  expect(createBeatTimes(model, songPerformance(model))(at(1, 0, 0, 1))).toEqual({ start: 4, end: 7 });
  const within = { ...at(1, 0, 0, 1), offset: 960 };
  expect(createBeatTimes(model, songPerformance(model))(within)).toEqual({ start: 5, end: 7 });
});

test("a small song that repeats beyond all measure is refused before it fills the memory", () => {
  const chords = "s@1:0,2:0,3:0,4:0,5:0,6:0 ".repeat(16);
  const endless = song(`|: w | |: w | |: ${chords} :30 | w :30 | w :30`);
  expect(() => sequenceDocument(endless)).toThrow("too long to be played");
});

test("every voice starts, is bent and ends in this order, whatever the song", () => {
  fc.assert(
    fc.property(anySong, (model) => {
      const { events, duration, markers, beatGrid } = sequenceDocument(model);
      const live = new Map<string, number>();
      for (const event of events) {
        if (event.kind === "noteOn") live.set(event.voiceId, event.at);
        if (event.kind === "noteOff") {
          expect(event.at).toBeGreaterThan(live.get(event.voiceId) ?? Number.POSITIVE_INFINITY);
          live.delete(event.voiceId);
        }
      }
      expect([...live]).toEqual([]);
      for (const list of [events, markers, beatGrid]) {
        const times = list.map(({ at: time }) => time);
        expect(times).toEqual(times.toSorted((a, b) => a - b));
        expect(times.every((time) => time >= 0 && Number.isFinite(time))).toBe(true);
      }
      // Where no pass plays any ending there is nothing to hear.
      expect(duration > 0).toBe(markers.length > 0);
    }),
  );
});
