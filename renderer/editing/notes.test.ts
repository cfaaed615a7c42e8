import type { EditCommand, Selection } from "@quavrelle/model";
import { at, song, withFields } from "@quavrelle/model/testing";
import { expect, test } from "vitest";
import {
  addPercussionNote,
  addPitchedNote,
  deleteNote,
  deleteNoteAt,
  setFret,
  setNoteArticulation,
  setNotePitch,
} from "./notes.ts";
import { toggleDead } from "./techniques.ts";
import { cursor, edited, range } from "./testing/edited.ts";

const secondVoice: Selection = { anchor: at(0, 0, 0, 1), focus: at(0, 0, 0, 1) };

test.each<[string, string, Selection, EditCommand, string | null]>([
  ["a rest becomes a note", "rq+dynamics=pp", cursor(0, 2), setFret(40), "q@2:40+dynamics=pp"],
  ["of another length if asked", "rq", cursor(0), setFret(0, "half", 1), "h."],
  ["a chord grows", "q@1:3", cursor(0, 6), setFret(5, "half"), "q@1:3,6:5"],
  ["a note moves with its techniques", "q@3:5+isDead", cursor(0, 3), setFret(7), "q@3:7+isDead"],
  ["the same fret", "q@3:5", cursor(0, 3), setFret(5), null],
  ["no fret 41", "q", cursor(0), setFret(41), null],
  ["no fret below the nut", "q", cursor(0), setFret(-1), null],
  ["no half frets", "q", cursor(0), setFret(2.5), null],
  ["no seventh string", "q", cursor(0, 7), setFret(5), null],
  ["no frets on a piano", "piano: q", cursor(0), setFret(5), null],
  ["an empty voice is filled", "w /", secondVoice, setFret(0, "eighth"), "w / e rh rq re"],
  ["as far as the meter goes", "6/8 h. /", secondVoice, setFret(0), "6/8 h. / q rh"],
  ["but not in free time", "+isFreeTime w /", secondVoice, setFret(0, "eighth"), "+isFreeTime w / e"],
  ["a drum more", "drums: q@0", cursor(0), addPercussionNote(at(0), 2), "drums: q@0,2"],
  ["a drum on a rest", "drums: rq", cursor(0), addPercussionNote(at(0), 2), "drums: q@2"],
  ["a drum that is there", "drums: q@0", cursor(0), addPercussionNote(at(0), 0), null],
  ["a drum that the kit lacks", "drums: q@0", cursor(0), addPercussionNote(at(0), 500), null],
  ["a key more", "piano: q@C4", cursor(0), addPitchedNote(at(0), 5, 4), "piano: q@C4,E4"],
  ["a key above all", "piano: q@C4", cursor(0), addPitchedNote(at(0), 10, 8), null],
  ["a key on a guitar", "q", cursor(0), addPitchedNote(at(0), 5, 4), null],
  [
    "another drum, as loud",
    "drums: q@0,1+isGhost",
    cursor(0),
    setNoteArticulation(at(0), 1, 2),
    "drums: q@0,2+isGhost",
  ],
  ["another drum that is there", "drums: q@0,1", cursor(0), setNoteArticulation(at(0), 1, 0), null],
  ["another key", "piano: q@C4,E4", cursor(0), setNotePitch(at(0), 1, 5, 7), "piano: q@C4,G4"],
  ["another key that is there", "piano: q@C4,E4", cursor(0), setNotePitch(at(0), 1, 5, 0), null],
])("notes: %s", (_, before, selection, command, after) =>
  expect(edited(before, selection, command)?.model ?? null).toStrictEqual(after && song(after)),
);

test.each<[string, string, Selection, EditCommand, string | null, string?]>([
  ["one of a chord", "q@1:3,6:5", cursor(0, 6), deleteNote(), "q@1:3", "command.deleteNote"],
  ["the last one", "q+dynamics=pp", cursor(0), deleteNote(), "rq+dynamics=pp", "command.deleteNote"],
  ["none on that string", "q", cursor(0, 2), deleteNote(), null],
  [
    "with how it was played",
    "q+text=slow+pickStroke=down",
    cursor(0),
    deleteNote(),
    "rq+text=slow",
    "command.deleteNote",
  ],
  ["strokes of a rest", "rq+pickStroke=down", cursor(0), deleteNote(), "rq", "command.deleteNote"],
  ["a range", "q@1:3,6:5 rh e", range(0, 2), deleteNote(), "rq rh re", "command.deleteSelection"],
  ["a silent voice", "w / rh rh", secondVoice, deleteNote(), "w", "command.deleteBeat"],
  ["no voice that plays elsewhere in its bar", "w / rh h@3:5", secondVoice, deleteNote(), null],
  ["a beat of drums", "drums: q@0,1 q", cursor(0), deleteNote(), "drums: rq q", "command.deleteNote"],
  ["by its index", "drums: q@0,1", cursor(0), deleteNoteAt(at(0), 0), "drums: q@1", "command.deleteNote"],
  ["by an index that is not there", "drums: q@0,1", cursor(0), deleteNoteAt(at(0), 2), null],
])("notes are deleted: %s", (_, before, selection, command, after, label) => {
  const result = edited(before, selection, command);
  expect(result?.model ?? null).toStrictEqual(after && song(after));
  expect(result?.label).toBe(label);
});

test("deleting a range leaves the cursor on its first beat", () => {
  const selection = { anchor: at(1, 1), focus: { ...at(0, 1), string: 3 } };
  const result = edited("h h | h h", selection, deleteNote());
  expect(result?.selection).toEqual(cursor(1, 3));
});

test("where only slashes are shown, keys mean all notes of the beat", () => {
  const slashes = (beats: string) =>
    withFields(song(beats), {
      "tracks[0].showSlash": true,
      "tracks[0].showStandardNotation": false,
      "tracks[0].showTablature": false,
    });
  const chord = slashes("h@1:3,6:5 h");
  expect(edited(chord, cursor(0, 3), toggleDead())?.model).toEqual(slashes("h@1:3,6:5+isDead h"));
  expect(edited(chord, cursor(0, 3), deleteNote())?.model).toEqual(slashes("rh h"));
});

test("a new fret keeps the bend", () => {
  const bend = { type: "bend", points: [{ offset: 0, quarterTones: 4 }] };
  const note = "tracks[0].bars[0].voices[0].beats[0].notes[0]";
  const model = withFields(song("q@1:5"), { [`${note}.bend`]: bend });
  expect(setFret(7)({ model, selection: cursor(0) })?.model).toStrictEqual(
    withFields(song("q@1:7"), { [`${note}.bend`]: bend }),
  );
});

test("frets typed at one place are one step of the history", () => {
  const keyOf = (selection: Selection) => edited("q q", selection, setFret(9))?.coalesceKey;
  expect(keyOf(cursor(1, 2))).toBe("fret:0.0.0.1:2");
});
