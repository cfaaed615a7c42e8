/*
 * Runs the commands that change the settings of a track and checks three rules on one four-track
 * song. A setting reaches all staves of an instrument, whichever staff was named; going back to a
 * default leaves the song as it was before; and a value that is refused or changes nothing gives
 * null. The cursor is on the guitar throughout, which matters just to the command that hides the
 * focused track.
 */
import type { EditCommand, SongModel, TrackModel } from "@quavrelle/model";
import { at, song } from "@quavrelle/model/testing";
import { expect, test } from "vitest";
import { edited } from "./testing/edited.ts";
import {
  hideFocusedTrackOnMultiTrack,
  renameTrack,
  setCapo,
  setStaffDisplay,
  setTrackBalance,
  setTrackColor,
  setTrackProgram,
  setTrackVisibleOnMultiTrack,
  setTrackVolume,
  setTransposition,
  showAllTracksOnMultiTrack,
  toggleAutoLetRing,
} from "./tracks.ts";

const band = song("guitar: w\npiano: w\nstaff: w\ndrums: w");
/**
 * The gap skips index 2, the second staff of the piano. Cases that pass a literal 2 reach the
 * instrument by that staff.
 */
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
  // Tracks 1 and 2 both get the fields. The callback's `at` is an index and hides the imported
  // helper of that name.
  expect(tracks).toEqual(
    band.tracks.map((track, at) => (at === 1 || at === 2 ? { ...track, ...fields } : track)),
  );
  // The same object, not just an equal one: keepTies and trackChange pass over tracks that are
  // identical before and after.
  expect(tracks?.[guitar]).toBe(band.tracks[guitar]);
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
  // Strict equality also fails on a key left behind as undefined, so the reset has to take the key
  // out.
  expect(edited(band, at(0), change, reset)?.model).toStrictEqual(band);
});

const lonely: SongModel = song("piano: w\nstaff: w");

// Several rows lie just beyond a value accepted above: volume 17 after 16, capo 13 after 12.
// "Guitar " counts as the same name because names are trimmed. The tablature refused for a piano
// takes the slash setting of the same call with it.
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
  ["21 lines", setStaffDisplay(guitar, { standardNotationLineCount: 21 })],
])("nothing happens: %s", (_, command, model = band) => expect(edited(model, at(0), command)).toBeNull());
