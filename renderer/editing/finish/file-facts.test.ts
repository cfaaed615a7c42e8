import { collapseTo, type EditCommand, type SongModel } from "@quavrelle/model";
import { at, song, withFields } from "@quavrelle/model/testing";
import { expect, test } from "vitest";
import { createPlaybackStore } from "../../state/index.ts";
import { deleteBar } from "../bar-list.ts";
import { setClef, setKeySignature } from "../bars.ts";
import { setOttava } from "../beats.ts";
import { enterRest } from "../input-length.ts";
import { setFret } from "../notes.ts";
import { createScoreStore } from "../score-store.ts";
import { setCapo, setTransposition, setTuning } from "../tracks.ts";

const inSecondVoice =
  (command: EditCommand): EditCommand =>
  ({ model }) =>
    command({ model, selection: collapseTo(at(0, 0, 0, 1)) });

const HALF_STEP_DOWN = [39, 44, 49, 54, 58, 63];

test.each<[string, EditCommand, boolean, boolean]>([
  ["another fret", setFret(2), false, false],
  ["another tuning", setTuning(0, HALF_STEP_DOWN, "delete"), false, false],
  ["another tuning of other strings", setTuning(0, [38, 45, 50, 55, 59, 64], "delete"), true, false],
  ["a capo", setCapo(0, 1), false, false],
  ["another octave", setTransposition(0, "displayTransposition", 12), true, false],
  ["another transposition", setTransposition(0, "displayTransposition", -2), false, false],
  ["another key", setKeySignature({ accidentals: 3, mode: "major" }), false, false],
  ["the relative minor", setKeySignature({ accidentals: 0, mode: "minor" }), true, true],
  ["another clef", setClef("f4"), true, false],
  ["an octave sign", setOttava("8va"), true, false],
  ["a second voice", inSecondVoice(enterRest()), true, false],
])("what a file says of spelling and stems, after %s", (_, command, keepsSpelling, keepsStem) => {
  const imported = song("w@1:1+accidental=flat+computedBeamDirection=up | w");
  const { accidental, stem } = facts(edited(imported, command));
  expect([accidental, stem]).toEqual([keepsSpelling ? "flat" : undefined, keepsStem ? "up" : undefined]);
});

test("a bar that goes leaves the others their spellings and stems", () => {
  const imported = withFields(song("w | w | w@1:1+accidental=flat+computedBeamDirection=up"), {
    "masterBars[2].keySignature": { accidentals: 3, mode: "major" },
  });
  const { bars } = edited(imported, deleteBar()).tracks[0]!;
  expect(bars[1]).toBe(imported.tracks[0]!.bars[2]);
});

test("a natural harmonic is touched at its new fret, a trill moves along, also where they are tied on", () => {
  const before = withFields(song("h@1:12+harmonic=natural~ ~h+harmonic=natural | h@2:5~ ~h"), {
    "tracks[0].bars[0].voices[0].beats[0].notes[0].harmonic.artificialKey": 12,
    "tracks[0].bars[0].voices[0].beats[1].notes[0].harmonic.artificialKey": 12,
    "tracks[0].bars[1].voices[0].beats[0].notes[0].trill": { fret: 7, speed: "sixteenth" },
    "tracks[0].bars[1].voices[0].beats[1].notes[0].trill": { fret: 7, speed: "sixteenth" },
  });
  const harmonic = edited(before, setFret(7));
  expect(harmonic.tracks[0]!.bars[0]).toEqual(
    song("h@1:7+harmonic=natural~ ~h+harmonic=natural").tracks[0]!.bars[0],
  );
  const trilled = edited(before, setFret(10), { ...at(1), string: 2 });
  const notes = trilled.tracks[0]!.bars[1]!.voices[0]!.beats.flatMap((beat) => beat.notes);
  expect(notes.map(({ fret, trill }) => [fret, trill?.fret])).toEqual([
    [10, 12],
    [10, 12],
  ]);
});

const facts = ({ tracks }: SongModel) => {
  const beat = tracks[0]!.bars[0]!.voices[0]!.beats[0]!;
  return { accidental: beat.notes[0]?.accidental, stem: beat.computedBeamDirection };
};

function edited(before: SongModel, command: EditCommand, place = at(0)): SongModel {
  const store = createScoreStore(createPlaybackStore());
  store.replaceDocument(before);
  store.setSelection({ anchor: place, focus: place });
  expect(store.apply(command)).toBe(true);
  return store.getState().model;
}
