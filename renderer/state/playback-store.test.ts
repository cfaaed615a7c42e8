import { song } from "@quavrelle/model/testing";
import { expect, test } from "vitest";
import { createPlaybackStore } from "./playback-store.ts";

test("another document stops playback and brings its own mutes; speed and metronome stay", () => {
  const store = createPlaybackStore();
  store.setPlaybackSpeed(3);
  store.toggleMetronome();
  store.toggleLoop();
  store.setIsPlaying(true);
  store.setTrackTone(0, 40);
  store.toggleTrackMute(2);
  store.toggleTrackMute(0);
  expect(store.getState().mutedTracks).toEqual([2, 0]);

  const { tracks, ...others } = song("w\nw\nw");
  store.resetForDocument({
    ...others,
    tracks: [
      { ...tracks[0]!, isSolo: true },
      { ...tracks[1]!, isMute: true },
    ],
  });
  expect(store.getState()).toEqual({
    mutedTracks: [1],
    soloTracks: [0],
    toneKnobs: {},
    isPlaying: false,
    playbackSpeed: 2,
    isLoopEnabled: false,
    isMetronomeOn: true,
    isCountInOn: false,
  });
  store.setPlaybackSpeed(0.1);
  expect(store.getState().playbackSpeed).toBe(0.25);
});
