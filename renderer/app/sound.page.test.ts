/*
 * Runs the real stores against an engine on an offline audio context and reads back what the
 * engine was told to play. The stores are shared by all tests here, so each test puts back the
 * live state that it sets.
 */
import { collapseTo } from "@quavrelle/model";
import { at, song, withFields } from "@quavrelle/model/testing";
import { expect, onTestFinished, test } from "vitest";
import { scoreStore, setTrackProgram } from "../editing/index.ts";
import { followSong, PedalboardEngine, pedalboardStore } from "../sound/index.ts";
import { playbackStore } from "../state/index.ts";

/** An engine without speakers that follows the stores until the test ends. */
async function followingEngine(text: string) {
  scoreStore.replaceDocument(song(text));
  const context = new OfflineAudioContext(2, 128, 48_000);
  const engine = new PedalboardEngine({ createContext: () => context, autoResume: false });
  const ends = followSong(engine);
  // Registered before the engine is enabled, so the subscriptions end even if that fails.
  onTestFinished(() => {
    for (const end of ends) end();
  });
  await engine.enable();
  return engine;
}

/**
 * Gives one text for each routed track, such as "0 electricGuitar": the track's index, then its
 * instrument.
 */
const instrumentsOf = (engine: PedalboardEngine) =>
  [...engine.currentTrackRoutes()].map(([track, { instrument }]) => `${track} ${instrument}`);

// The piano, track 1, has no route, so the list goes from 0 to 2. The edit reaches the engine some
// time after the call, hence the polling.
test("the engine plays each track on the instrument that the song says", async () => {
  const engine = await followingEngine("guitar: w\npiano: w\nbass: w");
  expect(instrumentsOf(engine)).toEqual(["0 electricGuitar", "2 electricBass"]);
  expect(engine.currentChannelInstruments().get(0)?.sound).toBe("cleanGuitar");
  scoreStore.apply(setTrackProgram(0, 25));
  await expect.poll(() => instrumentsOf(engine)).toEqual(["0 steelGuitar", "2 electricBass"]);
});

// The message stands in for the player reaching a sound change: program 24 turns track 0 into a
// nylon guitar though the song itself is not edited. Stopping brings the song's own instrument
// back at once.
test("a change of sound inside the song holds until playback stops", async () => {
  const engine = await followingEngine("guitar: w");
  playbackStore.setIsPlaying(true);
  engine.handleMessages([{ kind: "trackSound", trackIndex: 0, program: 24 }], 0);
  expect(instrumentsOf(engine)).toEqual(["0 nylonGuitar"]);
  playbackStore.setIsPlaying(false);
  expect(instrumentsOf(engine)).toEqual(["0 electricGuitar"]);
});

// The second bar changes to program 24, so moving the cursor there gives the nylon guitar. Once
// playback starts the cursor no longer counts, and the track sounds as at the song's start until
// playback stops.
test("while nothing plays, live input sounds as the song does at the cursor", async () => {
  const engine = await followingEngine("guitar: w | w");
  scoreStore.replaceDocument(
    withFields(song("guitar: w | w"), {
      "tracks[0].bars[1].soundChanges": [{ position: 0, midiProgram: 24 }],
    }),
  );
  pedalboardStore.setState({ liveTrack: 0 });
  onTestFinished(() => pedalboardStore.setState({ liveTrack: null }));
  const soundNow = () => engine.currentChannelInstruments().get(0)?.sound;
  expect(soundNow()).toBe("cleanGuitar");
  scoreStore.setSelection(collapseTo(at(1)));
  expect(soundNow()).toBe("nylonGuitar");
  expect(engine.currentLiveInput()).toBe(0);
  playbackStore.setIsPlaying(true);
  expect(soundNow()).toBe("cleanGuitar");
  playbackStore.setIsPlaying(false);
  expect(soundNow()).toBe("nylonGuitar");
  // Without a live track the cursor has no say, even though it still stands in the second bar.
  pedalboardStore.setState({ liveTrack: null });
  expect(soundNow()).toBe("cleanGuitar");
});

// The empty chain has to be in the route right after the call, so the test reads it without
// polling.
test("a board that is turned while the song plays is heard at once", async () => {
  const engine = await followingEngine("guitar: w");
  pedalboardStore.setLivePedalboard({ kind: "song", sound: "cleanGuitar" }, { chain: [] });
  onTestFinished(pedalboardStore.clearLivePedalboards);
  expect(engine.currentTrackRoutes().get(0)?.chain).toEqual([]);
});

// Both knobs are turned to 0, but only the guitar gets an entry, with a cutoff of 600 Hz; the
// piano has none.
test("only strings have a tone knob", async () => {
  const engine = await followingEngine("guitar: w\npiano: w");
  for (const track of [0, 1]) playbackStore.setTrackTone(track, 0);
  onTestFinished(() => playbackStore.resetForDocument(scoreStore.getState().model));
  expect([...engine.currentChannelTones()]).toEqual([[0, 600]]);
});
