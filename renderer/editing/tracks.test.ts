/*
 * Tests the track commands from end to end: adding, removing, moving, settings and tuning. Most
 * cases run a command on a small song through `edited`, which gives null when nothing happens, or
 * the new model and selection. Expected songs are often written in the same short notation as the
 * input, so whole models can be compared. Two ideas return throughout: the staves of an instrument
 * act as one, and whatever points at a track or string by number must follow when those numbers
 * shift.
 */
import {
  type EditCommand,
  type SongModel,
  type TrackModel,
  validateSong,
  validationErrors,
} from "@quavrelle/model";
import { at, song, withFields } from "@quavrelle/model/testing";
import { describe, expect, test } from "vitest";
import { createPlaybackStore } from "../state/index.ts";
import { createScoreStore } from "./score-store.ts";
import { edited } from "./testing/edited.ts";
import {
  addTrack,
  hideFocusedTrackOnMultiTrack,
  moveTrack,
  moveTrackTo,
  removeTrack,
  renameTrack,
  setCapo,
  setStaffDisplay,
  setTrackBalance,
  setTrackColor,
  setTrackProgram,
  setTrackVisibleOnMultiTrack,
  setTrackVolume,
  setTransposition,
  setTuning,
  showAllTracksOnMultiTrack,
  toggleAutoLetRing,
} from "./tracks.ts";

/**
 * The piano takes up indexes 1 and 2, so passing it moves a neighbour by two places, not one.
 */
const band = song("guitar: w\npiano: w\nstaff: w\ndrums: w");
const namesOf = (model: SongModel | undefined) => model?.tracks.map(({ name }) => name).join(" ");

describe("adding", () => {
  test("both staves of a piano carry the given name, and the cursor goes there", () => {
    const added = edited(band, at(0), addTrack("grandPiano", " ピアノ "))!;
    // New tracks go behind the last one, at 4 and 5, and the spaces around the typed name are
    // gone.
    expect(namesOf(added.model)).toBe("Guitar Piano Piano Drums ピアノ ピアノ");
    expect(added.model.tracks[5]).toMatchObject({ staffOfPrevious: true, bars: [{ clef: "f4" }] });
    expect(validationErrors(validateSong(added.model))).toEqual([]);
    // The cursor lands on 4, the upper of the two new staves, not on the last track added.
    expect(added.selection.focus).toEqual(at(0, 0, 4));
  });

  test("the new bars are as long as the song's", () => {
    const waltz = song("3/4 +isAnacrusis q | h. | 7/8 h..");
    // Rests fill each bar by its own time signature: a half and a quarter make 3/4, and 4 + 2 + 1
    // eighths make 7/8. The pickup bar gets a single `rw`.
    expect(edited(waltz, at(0), addTrack("drums"))?.model).toEqual(
      song("3/4 +isAnacrusis q | h. | 7/8 h..\ndrums: rw | rh rq | rh rq re"),
    );
  });

  // Every plain object inherits `toString`, so a bare lookup by key would find a function here.
  // The cast gets the name past the type checker.
  test("an unknown preset adds nothing", () =>
    expect(edited(band, at(0), addTrack("toString" as never))).toBeNull());
});

describe("removing", () => {
  test("mute and multi-bar rests follow the tracks that stay", () => {
    const playback = createPlaybackStore();
    const store = createScoreStore(playback);
    store.replaceDocument({ ...song("w\nbass: w\ndrums: w"), perTrackMultiBarRest: [0, 2] });
    playback.toggleTrackMute(1);
    playback.toggleTrackMute(2);
    // Index 0 goes, so the mutes on 1 and 2 must become 0 and 1, or they would silence the wrong
    // tracks. The rests of [0, 2] lose the entry of the removed track and keep 2 as 1.
    store.apply(removeTrack(0));
    expect(playback.getState().mutedTracks).toEqual([0, 1]);
    expect(store.getState().model.perTrackMultiBarRest).toEqual([1]);
    store.apply(removeTrack(1));
    expect(store.getState().model).not.toHaveProperty("perTrackMultiBarRest");
  });

  test("an instrument goes with all its staves, and the cursor to the one above", () => {
    const removed = edited(band, at(0, 0, 2), removeTrack(1))!;
    expect(namesOf(removed.model)).toBe("Guitar Drums");
    expect(removed.selection.focus.trackIndex).toBe(0);
    // The cursor was in the drums at 3; with both piano staves gone, the drums are at 1 and the
    // cursor is still in them.
    expect(edited(band, at(0, 0, 3), removeTrack(2))?.selection.focus.trackIndex).toBe(1);
  });

  // Naming the second staff means the whole piano, which would leave a song without tracks.
  test("the last instrument stays", () =>
    expect(edited(song("piano: w\nstaff: w"), at(0), removeTrack(1))).toBeNull());
});

// The guitar holds the cursor and the rest entry in each row. Moving one step down takes it over
// both piano staves, from 0 to 2; bringing the drums to the top pushes it from 0 to 1.
test.each([
  ["down past a neighbour", moveTrack(0, 1), "Piano Piano Guitar Drums", 2],
  ["up, by any of its staves", moveTrack(2, -1), "Piano Piano Guitar Drums", 2],
  ["over several", moveTrackTo(0, 3), "Piano Piano Drums Guitar", 3],
  ["to the top", moveTrackTo(3, 0), "Drums Guitar Piano Piano", 1],
])("moving %s: the cursor stays in its track", (_, command, names, trackIndex) => {
  const moved = edited({ ...band, perTrackMultiBarRest: [0] }, at(0, 0, 0), command)!;
  expect(namesOf(moved.model)).toBe(names);
  expect(moved.selection.focus.trackIndex).toBe(trackIndex);
  expect(moved.model.perTrackMultiBarRest).toEqual([trackIndex]);
});

// Index 2 is the piano's own second staff, so moving the piano there from 1 is no move at all.
test.each([
  ["above the first", moveTrack(0, -1)],
  ["below the last", moveTrack(3, 1)],
  ["within an instrument", moveTrackTo(1, 2)],
  ["a track that is not there", moveTrack(7, -1)],
])("not moved: %s", (_, command) => expect(edited(band, at(0), command)).toBeNull());

const [guitar, piano, , drums] = [0, 1, 2, 3];

/** What the two staves of the piano get; the guitar and the drums stay as they are. */
test.each<[string, EditCommand, Partial<TrackModel>]>([
  ["a name", renameTrack(piano, " Organ "), { name: "Organ" }],
  ["a sound", setTrackProgram(2, 19), { midiProgram: 19 }],
  ["a colour", setTrackColor(piano, "#A0b1c2"), { color: "#A0b1c2" }],
  ["a volume", setTrackVolume(2, 16), { volume: 16 }],
  ["a balance", setTrackBalance(piano, 0), { balance: 0 }],
  ["hidden", setTrackVisibleOnMultiTrack(2, false), { isVisibleOnMultiTrack: false }],
])("all staves of an instrument share %s", (_, command, fields) => {
  const tracks = edited(band, at(0), command)?.model.tracks;
  expect(tracks).toEqual(
    band.tracks.map((track, at) => (at === 1 || at === 2 ? { ...track, ...fields } : track)),
  );
  expect(tracks?.[guitar]).toBe(band.tracks[guitar]);
});

test("a new instrument plays the whole song, whatever sounds a file changed to", () => {
  // Both the bank and the change in the middle of the bar would otherwise go on to override the
  // chosen sound. The expected track has neither, just the new program.
  const imported = withFields(band, {
    "tracks[0].midiBank": 128,
    "tracks[0].bars[0].soundChanges": [{ position: 0.5, midiProgram: 30 }],
  });
  const { model } = edited(imported, at(0), setTrackProgram(guitar, 24))!;
  expect(model.tracks[0]).toEqual({ ...band.tracks[0], midiProgram: 24 });
});

test.each<[string, EditCommand, EditCommand]>([
  ["volume", setTrackVolume(guitar, 3), setTrackVolume(guitar, 15)],
  ["balance", setTrackBalance(guitar, 3), setTrackBalance(guitar, 8)],
  ["colour", setTrackColor(guitar, "#000000"), setTrackColor(guitar, null)],
  ["capo", setCapo(guitar, 12), setCapo(guitar, 0)],
  ["ringing on", toggleAutoLetRing(guitar), toggleAutoLetRing(guitar)],
  [
    "transposition",
    setTransposition(piano, "transposition", -36),
    setTransposition(piano, "transposition", 0),
  ],
  ["visibility", hideFocusedTrackOnMultiTrack(), showAllTracksOnMultiTrack()],
  [
    "staves",
    setStaffDisplay(guitar, { showTablature: false, showSlash: true, standardNotationLineCount: 1 }),
    setStaffDisplay(guitar, { showTablature: true, showSlash: false, standardNotationLineCount: 5 }),
  ],
])("a default is not stored: %s", (_, change, reset) => {
  expect(edited(band, at(0), change)?.model).not.toEqual(band);
  // Undoing a setting by hand must give a song without any trace of it, not even a key that holds
  // undefined.
  expect(edited(band, at(0), change, reset)?.model).toStrictEqual(band);
});

/**
 * One instrument on two tracks: hiding it by either staff would leave nothing to show.
 */
const lonely: SongModel = song("piano: w\nstaff: w");

test("a new name ends the short one, which the page would go on to show", () => {
  const before = withFields(song("q"), { "tracks[0].shortName": "L.Gt." });
  const [track] = edited(before, at(0), renameTrack(0, "Ukulele"))!.model.tracks;
  expect(track).toMatchObject({ name: "Ukulele" });
  expect(track).not.toHaveProperty("shortName");
});

// Rows without a third entry run on `band`. The limits show in pairs with the tests above: volume
// 16 and capo 12 are taken, 17 and 13 are not. Turning off tablature and standard notation
// together is refused, as is turning off the standard notation of the drums, since some staff has
// to stay.
test.each<[string, EditCommand, SongModel?]>([
  ["an empty name", renameTrack(guitar, "  ")],
  ["the same name", renameTrack(guitar, "Guitar ")],
  ["a track that is not there", renameTrack(9, "Nobody")],
  ["the usual volume", setTrackVolume(guitar, 15)],
  ["too loud", setTrackVolume(guitar, 17)],
  ["half a step of balance", setTrackBalance(guitar, 7.5)],
  ["a colour by name", setTrackColor(guitar, "red")],
  ["a capo on a piano", setCapo(piano, 2)],
  ["a capo beyond fret 12", setCapo(guitar, 13)],
  ["ringing on for a piano", toggleAutoLetRing(piano)],
  ["drums as a piano", setTrackProgram(drums, 1)],
  ["transposed drums", setTransposition(drums, "transposition", 2)],
  ["the last instrument hidden", setTrackVisibleOnMultiTrack(0, false), lonely],
  ["all shown already", showAllTracksOnMultiTrack()],
  ["a tablature for a piano", setStaffDisplay(piano, { showTablature: true, showSlash: true })],
  ["the usual staves", setStaffDisplay(guitar, { showTablature: true })],
  ["no staff at all", setStaffDisplay(guitar, { showTablature: false, showStandardNotation: false })],
  ["the last staff hidden", setStaffDisplay(drums, { showStandardNotation: false })],
  ["21 lines", setStaffDisplay(guitar, { standardNotationLineCount: 21 })],
])("nothing happens: %s", (_, command, model = band) => expect(edited(model, at(0), command)).toBeNull());

/**
 * Pitches as MIDI note numbers, from the lowest string to the highest. Going from six strings to
 * four loses strings 5 and 6.
 */
const guitarStrings = [40, 45, 50, 55, 59, 64];
const bassStrings = [28, 33, 38, 43];

// Notes are written as string:fret. In the first row 5:2 sounds at 45 + 2 = 47 and 6:3 at 40 + 3 =
// 43, so 5:2 takes string 4 and keeps its fret, while 6:3 is dropped. A moved note comes after
// those that stayed, and a note already on string 4 is not displaced. A beat that loses all its
// notes becomes a rest of the same length, so the bar stays full.
test.each([
  ["the highest note moves to the last string", "clamp", "q@6:3,5:2", "q@4:2"],
  ["behind those that stay", "clamp", "q@6:3,5:2,1:0", "q@1:0,4:2"],
  ["unless that string is taken", "clamp", "q@4:5,5:2", "q@4:5"],
  ["or all go", "delete", "q@6:3,1:0 q@5:2", "q@1:0 rq"],
] as const)("notes on lost strings: %s", (_, rule, before, after) => {
  const changed = edited(song(before), at(0), setTuning(0, bassStrings, rule))?.model;
  expect(changed?.tracks[0]?.bars).toEqual(song(after).tracks[0]?.bars);
});

test("grace notes follow the same rule, and bars without lost notes are kept", () => {
  const before = withFields(song("q | w"), {
    "tracks[0].bars[0].voices[0].beats[0].grace": {
      type: "beforeBeat",
      notes: [{ string: 6, fret: 1 }],
      duration: "sixteenth",
      run: [{ notes: [{ string: 2, fret: 3 }] }],
    },
  });
  const bars = edited(before, at(0), setTuning(0, bassStrings, "delete"))?.model.tracks[0]?.bars;
  // The first step loses its only note on string 6, so the step of the run moves up into its
  // place. A single step is left, and the duration goes from sixteenth to eighth.
  expect(bars?.[0]?.voices[0]?.beats[0]?.grace).toEqual({
    type: "beforeBeat",
    notes: [{ string: 2, fret: 3 }],
    duration: "eighth",
  });
  // The second bar must be the same object, so that code comparing bars by identity, as
  // changeBetween does, sees no edit there.
  expect(bars?.[1]).toBe(before.tracks[0]?.bars[1]);
});

test("the name of the old tuning goes, and the cursor stays on a string", () => {
  const named = withFields(song("q"), { "tracks[0].tuningName": "Standard" });
  const changed = edited(named, { ...at(0), string: 6 }, setTuning(0, bassStrings, "clamp"))!;
  expect(changed.model.tracks[0]).not.toHaveProperty("tuningName");
  // String 6 no longer exists, so the cursor goes to 4, the last string of the new tuning.
  expect(changed.selection.focus.string).toBe(4);
});

// The guitar already has `guitarStrings`, so the first row changes nothing. 128 is one above the
// highest MIDI note, and index 2 lies behind the last track of this two-track song.
test.each([
  ["the same strings", 0, guitarStrings],
  ["no strings", 0, []],
  ["eleven strings", 0, Array(11).fill(40)],
  ["a string out of range", 0, [40, 128]],
  ["drums", 1, guitarStrings],
  ["a track that is not there", 2, guitarStrings],
])("not tuned: %s", (_, trackIndex, tuning) =>
  expect(edited(song("w\ndrums: w"), at(0), setTuning(trackIndex, tuning, "clamp"))).toBeNull(),
);
