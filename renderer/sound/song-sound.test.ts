/*
 * Checks which pedals and which instrument each track of a song is routed through, and when its
 * mix is sent to the engine. Boards carry their origin as the id of their only pedal, so a route
 * printed as text shows which board won. The later tests look at how boards are read and ordered,
 * and at what `setMix` sends again.
 */
import type { PedalboardModel, SongModel } from "@quavrelle/model";
import { song, withFields } from "@quavrelle/model/testing";
import { describe, expect, test } from "vitest";
import { chainForBoard } from "./boards/boards.ts";
import {
  EMPTY_LIVE_PEDALBOARDS,
  type LivePedalboards,
  livePedalboardEntries,
  type PedalboardScope,
  withLivePedalboard,
} from "./boards/pedalboard-store.ts";
import type { PedalboardEngine } from "./engine/pedalboard-engine.ts";
import { createPedalDefinition, type PedalChain } from "./pedals/pedal-modules.ts";
import { type HeardSong, setMix, trackInstrumentAssignments, trackRackRoutes } from "./song-sound.ts";

/** A board of one pedal, which tells where it was found. */
const board = (id: string): PedalboardModel => ({ chain: [createPedalDefinition("delay", { id })] });
const defaults = new Map<string, PedalChain>();
/**
 * Gives the same chain object each time a sound is asked for, as chains are also compared by
 * identity.
 */
const defaultChainOf = (sound: string) => {
  const chain = defaults.get(sound) ?? board(`default ${sound}`).chain;
  defaults.set(sound, chain);
  return chain;
};
/**
 * Tracks 0 to 4 in this order; the tests below address them by index. Program 27 makes track 0 a
 * clean guitar.
 */
const band = withFields(song("guitar: w\nbass: w\ndrums: w\npiano: w\nstaff: w"), {
  "tracks[0].midiProgram": 27,
});
const cleanGuitar: PedalboardScope = { kind: "song", sound: "cleanGuitar" };
/**
 * The id names only the kind of scope, so two live tracks would both read "live track".
 */
const liveWith = (...scopes: readonly PedalboardScope[]) =>
  scopes.reduce(
    (live, scope) => withLivePedalboard(live, scope, board(`live ${scope.kind}`)),
    EMPTY_LIVE_PEDALBOARDS,
  );

/**
 * A track without a route leaves no line, so a position in the result is not always a track index.
 * An empty chain leaves nothing behind the colon. `programs` maps a track index to the program
 * that it plays at the moment.
 */
const routesOf = (
  model: SongModel,
  live: LivePedalboards = EMPTY_LIVE_PEDALBOARDS,
  programs?: Map<number, number>,
) =>
  [...trackRackRoutes(model, defaultChainOf, live, programs)].map(
    ([trackIndex, { chain, instrument }]) => `${trackIndex} ${instrument}: ${chain.map(({ id }) => id)}`,
  );

// The cases climb in precedence, and the boards that should lose stay in place: the track's own
// board has to win over both the saved and the live board of the song.
describe("a guitar plays through", () => {
  const songBoard = withFields(band, { pedalboards: { cleanGuitar: board("song") } });
  const trackBoard = withFields(songBoard, { "tracks[0].pedalboard": board("track") });
  test.each([
    ["the sound's default", band, EMPTY_LIVE_PEDALBOARDS, "default cleanGuitar"],
    ["the song's board of its sound", songBoard, EMPTY_LIVE_PEDALBOARDS, "song"],
    ["that board as it is being edited", songBoard, liveWith(cleanGuitar), "live song"],
    ["its own board", trackBoard, liveWith(cleanGuitar), "track"],
    [
      "its own board as it is being edited",
      trackBoard,
      liveWith({ kind: "track", trackIndex: 0 }),
      "live track",
    ],
  ])("%s", (_, model, live, expected) => {
    expect(routesOf(model, live)[0]).toBe(`0 electricGuitar: ${expected}`);
  });
});

test("drums and keyboards have pedals only where they have a board, which all their staves share", () => {
  expect(routesOf(band)).toHaveLength(2);
  // The first two lines are guitar and bass. The board is set for track 3 alone, yet track 4, the
  // other staff, gets it too.
  expect(routesOf(band, liveWith({ kind: "track", trackIndex: 3 })).slice(2)).toEqual([
    "3 synthesized: live track",
    "4 synthesized: live track",
  ]);
});

test("a track that changes its sound inside the song changes its pedals too", () => {
  // Track 0 now plays program 30, while the model still says 27.
  const programs = new Map([[0, 30]]);
  expect(routesOf(band, undefined, programs)[0]).toBe("0 electricGuitar: default distortionGuitar");
  const profiles = trackInstrumentAssignments(band, programs).map(({ profile }) => profile?.sound);
  expect(profiles).toEqual(["distortionGuitar", "fingerBass", undefined, undefined, undefined]);
});

test("a violin on tablature has no pedals, but keeps a way of its own where it turns into a guitar", () => {
  const violin = withFields(band, { "tracks[0].midiProgram": 40 });
  expect(routesOf(violin)).toEqual(["1 electricBass: default fingerBass"]);
  // The change to a guitar comes half way through the bar. Until then the track has a route with
  // an empty chain, where the unchanging violin has none.
  const changing = withFields(violin, {
    "tracks[0].bars[0].soundChanges": [{ position: 0.5, midiProgram: 27 }],
  });
  expect(routesOf(changing)[0]).toBe("0 synthesized: ");
  expect(routesOf(changing, undefined, new Map([[0, 27]]))[0]).toBe("0 electricGuitar: default cleanGuitar");
});

test("a clean guitar on a staff sounds the same where it turns into a distorted one", () => {
  const changing = withFields(song("piano: w"), {
    "tracks[0].midiProgram": 27,
    "tracks[0].bars[0].soundChanges": [{ position: 0.5, midiProgram: 30 }],
  });
  // The song's own program first, then the distorted guitar, then program 0, which empties the
  // chain but keeps the route.
  const played = [undefined, new Map([[0, 30]]), new Map([[0, 0]])];
  expect(played.flatMap((programs) => routesOf(changing, undefined, programs))).toEqual([
    "0 electricGuitar: default cleanGuitar",
    "0 electricGuitar: default distortionGuitar",
    "0 synthesized: ",
  ]);
});

test("an unchanged board keeps its chain, by which the engine knows it", () => {
  const model = withFields(band, { pedalboards: { cleanGuitar: board("song") } });
  const chain = () => trackRackRoutes(model, defaultChainOf, EMPTY_LIVE_PEDALBOARDS).get(0)?.chain;
  // `toBe` compares identity: a copy with equal pedals would fail.
  expect(chain()).toBe(chain());
});

test("pedals from a later version are passed over, and unknown models played by the first of their type", () => {
  const chain = [
    { ...createPedalDefinition("delay"), type: "looper" },
    { ...createPedalDefinition("reverb"), model: "cave" },
  ];
  expect(chainForBoard({ chain }).map(({ type, model }) => [type, model])).toEqual([["reverb", "hall"]]);
});

test("boards edited during playback are written in the order of sounds and tracks", () => {
  const live = liveWith(
    { kind: "track", trackIndex: 10 },
    { kind: "song", sound: "percussion" },
    { kind: "track", trackIndex: 2 },
    cleanGuitar,
  );
  // Tracks are ordered as numbers, since as text 10 would come before 2. The second value of a
  // scope is its sound or its track index, as `kind` is written first.
  expect(livePedalboardEntries(live).map(({ scope }) => Object.values(scope)[1])).toEqual([
    "cleanGuitar",
    "percussion",
    2,
    10,
  ]);
});

test("a volume that is being tried out stays until the tracks change", () => {
  const set: unknown[] = [];
  // Notes only which fields are sent for track 0, not their values.
  const setMixer = (track: number, state: object) => track === 0 && set.push(Object.keys(state));
  const engine = { setMixer, setChannelTone() {} } as unknown as PedalboardEngine;
  const heard = { song: band, mutedTracks: [], soloTracks: [], toneKnobs: {} } as unknown as HeardSong;
  setMix(engine, heard);
  // The third argument is what was heard before. With the same `tracks` array only `muted` is
  // sent, so a gain that is being tried out is not overwritten.
  setMix(engine, { ...heard, mutedTracks: [1] }, heard);
  // A copied array with the same tracks counts as a change, and all three fields are sent again.
  setMix(engine, { ...heard, song: { ...band, tracks: [...band.tracks] } }, heard);
  expect(set).toEqual([["gain", "pan", "muted"], ["muted"], ["gain", "pan", "muted"]]);
});
