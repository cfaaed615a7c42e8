/*
 * Runs the commands that add, remove and move tracks, mostly on one four-track song, and compares
 * what comes out. A cursor goes in with the song; out comes null when the command is refused, or
 * else a new model with its selection. The piano is one instrument on two tracks, so several cases
 * ask that both staves act as one. The test of mutes goes through the score and playback stores
 * instead, since mutes are kept outside the song.
 */
import { type SongModel, validateSong, validationErrors } from "@quavrelle/model";
import { at, song } from "@quavrelle/model/testing";
import { describe, expect, test } from "vitest";
import { createPlaybackStore } from "../state/index.ts";
import { createScoreStore } from "./score-store.ts";
import { edited } from "./testing/edited.ts";
import { addTrack, moveTrack, moveTrackTo, removeTrack } from "./tracks.ts";

/**
 * Indexes are 0 for the guitar, 1 and 2 for the staves of the piano, 3 for the drums; the cases
 * below count on them.
 */
const band = song("guitar: w\npiano: w\nstaff: w\ndrums: w");
const namesOf = (model: SongModel | undefined) => model?.tracks.map(({ name }) => name).join(" ");

describe("adding", () => {
  test("both staves of a piano carry the given name, and the cursor goes there", () => {
    const added = edited(band, at(0), addTrack("grandPiano", " ピアノ "))!;
    expect(namesOf(added.model)).toBe("Guitar Piano Piano Drums ピアノ ピアノ");
    expect(added.model.tracks[5]).toMatchObject({ staffOfPrevious: true, bars: [{ clef: "f4" }] });
    expect(validationErrors(validateSong(added.model))).toEqual([]);
    expect(added.selection.focus).toEqual(at(0, 0, 4));
  });

  test("the new bars are as long as the song's", () => {
    const waltz = song("3/4 +isAnacrusis q | h. | 7/8 h..");
    expect(edited(waltz, at(0), addTrack("drums"))?.model).toEqual(
      song("3/4 +isAnacrusis q | h. | 7/8 h..\ndrums: rw | rh rq | rh rq re"),
    );
  });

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
    store.apply(removeTrack(0));
    // Tracks 1 and 2 become 0 and 1, so both mutes shift down. In the list of rests, 0 goes with
    // its track and 2 becomes 1.
    expect(playback.getState().mutedTracks).toEqual([0, 1]);
    expect(store.getState().model.perTrackMultiBarRest).toEqual([1]);
    store.apply(removeTrack(1));
    // With no entry left the field goes as well, rather than stay as an empty list.
    expect(store.getState().model).not.toHaveProperty("perTrackMultiBarRest");
  });

  test("an instrument goes with all its staves, and the cursor to the one above", () => {
    const removed = edited(band, at(0, 0, 2), removeTrack(1))!;
    expect(namesOf(removed.model)).toBe("Guitar Drums");
    expect(removed.selection.focus.trackIndex).toBe(0);
    expect(edited(band, at(0, 0, 3), removeTrack(2))?.selection.focus.trackIndex).toBe(1);
  });

  test("the last instrument stays", () =>
    expect(edited(song("piano: w\nstaff: w"), at(0), removeTrack(1))).toBeNull());
});

// The cursor and the list of rests both start on the guitar, so the last column is the index where
// the guitar ends up.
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

test.each([
  ["above the first", moveTrack(0, -1)],
  ["below the last", moveTrack(3, 1)],
  ["within an instrument", moveTrackTo(1, 2)],
  ["a track that is not there", moveTrack(7, -1)],
])("not moved: %s", (_, command) => expect(edited(band, at(0), command)).toBeNull());
