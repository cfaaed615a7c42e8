import { type BeatModel, type SongModel, updateBeat } from "@quavrelle/model";
import { at, song, withFields } from "@quavrelle/model/testing";
import { sequenceDocument } from "@quavrelle/sequence";
import { expect, test } from "vitest";
import { type SoundingState, soundingStateOf, TrackSounds } from "./sounding.ts";

/** At 60 beats per minute a quarter note lasts a second. */
function stateAt(model: SongModel, seconds: number, trackIndex = 0): SoundingState {
  const document = sequenceDocument({ ...model, tempoBpm: 60 });
  return soundingStateOf(model, trackIndex, (index) => new TrackSounds(document, index).beatsAt(seconds));
}

/** "3:5" for each note that sounds on a neck, and what else is told of it. */
function notesAt(model: SongModel, seconds: number): readonly string[] {
  return stateAt(model, seconds).soundingNotes.map(({ string, fret, ...rest }) => {
    const told = Object.entries(rest).map(([name, value]) => `${name}=${JSON.stringify(value)}`);
    return [`${string}:${fret}`, ...told].join(" ");
  });
}

test.each<[string, string, number, readonly string[]]>([
  ["a note from its start", "q@3:5 q@3:7", 1, ["3:7"]],
  ["a note that rings on beside the next one", "q@3:5+isLetRing q@2:1", 1.5, ["3:5", "2:1"]],
  ["a rest", "q@3:5 rq", 1, []],
  ["a slide on its way", "q@3:5+slide=legato q@3:7", 0.5, ["3:5 slideToFret=7"]],
  ["a slide that has arrived", "q@3:5+slide=legato q@3:7+slide=legato q@3:9", 2, ["3:9"]],
  ["a pull-off", "q@3:7+hammerPullToNext q@3:5", 1, ['3:5 hammer={"fromFret":7,"kind":"pull"}']],
  ["a muted note", "q@3:7+isPalmMute", 0, ["3:7 palmMute=true"]],
])("the neck shows %s", (_, text, seconds, notes) => expect(notesAt(song(text), seconds)).toEqual(notes));

test("the neck shows the beat's time and barre, and the bar's other notes faintly", () => {
  const model = updateBeat(song("q@3:5,2:5 h@1:7 q@3:5 | q@1:1"), at(0, 0), (beat) => ({
    ...beat,
    barre: { fret: 5 },
  }));
  expect(stateAt(model, 0.5)).toMatchObject({
    barres: [{ fret: 5, shape: "full" }],
    barNotes: [{ string: 1, fret: 7 }],
    beatWindow: { start: 0, end: 1 },
  });
});

test("grace notes are shown in their turn", () => {
  const grace: BeatModel["grace"] = {
    type: "beforeBeat",
    duration: "eighth",
    notes: [{ string: 3, fret: 4 }],
  };
  const model = updateBeat(song("q@3:5 q@3:7"), at(0, 1), (beat) => ({ ...beat, grace }));
  expect([0.8, 0.9, 1].map((seconds) => notesAt(model, seconds)[0])).toEqual(["3:5", "3:4", "3:7"]);
});

test("drums and keys shine as loud as they are played, on all staves of a piano", () => {
  const model = song("piano: q@C4,E4\nstaff: q@C4,C3\ndrums: q@0+dynamics=fff / q@0,1+dynamics=mf");
  expect(stateAt(model, 0, 2)).toMatchObject({
    soundingNotes: [],
    hits: [
      { articulation: 0, velocity: 127 },
      { articulation: 1, velocity: 79 },
    ],
    keys: [],
  });
  expect(stateAt(model, 0, 1).keys.map(({ midi }) => midi)).toEqual([60, 64, 48]);
  const lower = withFields(model, { "tracks[0].transposition": 12 });
  expect(stateAt(lower, 0, 1).keys.map(({ midi }) => midi)).toEqual([48, 52, 60]);
});
