/*
 * Checks which output PedalRack gives each track, and when the rack counts as resting. The first
 * four tests hand a fresh rack a map from track number to route and read channelOutputs back; the
 * last two wake it and read isResting. No test renders audio, so the tiny offline context is
 * enough.
 */
import { expect, test } from "vitest";
import { buildMasterSection } from "../engine/master-section.ts";
import { createPedalDefinition, type PedalChain } from "../pedals/pedal-modules.ts";
import { PedalRack } from "./pedal-rack.ts";
import type { TrackRoute } from "./routes.ts";

function createRack() {
  const context = new OfflineAudioContext(2, 128, 48_000);
  const master = buildMasterSection(context, 1, () => new Float32Array(1));
  return new PedalRack({ context, ...master });
}

/**
 * Each call builds a new list, and routes are compared by the identity of that list: two calls
 * with the same types make two different boards.
 */
const chainOf = (...types: Parameters<typeof createPedalDefinition>[0][]): PedalChain =>
  types.map((type) => createPedalDefinition(type));
const route = (chain: PedalChain, instrument: TrackRoute["instrument"] = "electricGuitar") => ({
  chain,
  instrument,
});

test("every track has pedals and an output of its own, and keeps them when another leaves", () => {
  const rack = createRack();
  const board = route(chainOf("distortion"));
  const guitars = new Map([0, 1, 4].map((track) => [track, board]));
  rack.setTrackRoutes(guitars);
  expect([...rack.channelOutputs]).toEqual([
    [0, 1],
    [1, 2],
    [4, 3],
  ]);
  // The map is changed in place, so the rack has to notice that a map it has already been given
  // lost a track. Outputs 2 and 3 stay put instead of moving up.
  guitars.delete(0);
  rack.setTrackRoutes(guitars);
  expect([...rack.channelOutputs]).toEqual([
    [1, 2],
    [4, 3],
  ]);
});

test("tracks share pedals in which nobody hears that they meet", () => {
  const rack = createRack();
  const outputsOf = (chain: PedalChain) => {
    rack.setTrackRoutes(new Map([0, 1].map((track) => [track, route(chain)])));
    return [0, 1].map((track) => rack.channelOutputs.get(track));
  };
  expect(outputsOf(chainOf("eq3", "reverb"))).toEqual([1, 1]);
  expect(outputsOf(chainOf("overdrive", "reverb"))).toEqual([1, 2]);
});

test("beyond fifteen tracks, a lone bass has pedals of its own, and guitars that play alike share theirs", () => {
  const rack = createRack();
  const [guitar, bass] = [route(chainOf("distortion")), route(chainOf("distortion"), "electricBass")];
  const tracks = [...Array.from({ length: 16 }, () => guitar), bass];
  // The first user of each board is served before any copy: tracks 0 and 16, then guitars 1 to 13.
  // Guitars 14 and 15 are left over and join track 0 at output 1.
  rack.setTrackRoutes(new Map(tracks.entries()));
  const outputs = tracks.map((_, track) => rack.channelOutputs.get(track));
  expect(outputs).toEqual([...Array.from({ length: 14 }, (_, index) => index + 1), 1, 1, 15]);
});

test("of more than fifteen different boards, the last plays through one of the same instrument", () => {
  const rack = createRack();
  // Every track gets a list of its own, so no two routes are the same. Tracks 0 to 14 fill the
  // fifteen places; 15, a bass, falls back to track 1 (output 2), and 16, a guitar, to track 0
  // (output 1).
  const routes = Array.from({ length: 17 }, (_, track) =>
    route(chainOf("eq3"), track % 2 ? "electricBass" : "electricGuitar"),
  );
  rack.setTrackRoutes(new Map(routes.entries()));
  expect([14, 15, 16].map((track) => rack.channelOutputs.get(track))).toEqual([15, 2, 1]);
});

test("drums and oscillators that go past all pedals wake none", () => {
  const rack = createRack();
  rack.wake(0, "percussion");
  rack.wake(0, "instrument");
  expect(rack.isResting).toBe(true);
  rack.wake(0, "string");
  expect(rack.isResting).toBe(false);
});

test("what sounds on a track that loses its pedals goes on through the default ones", () => {
  const rack = createRack();
  rack.setTrackRoutes(new Map([[0, route([])]]));
  rack.wake(0);
  rack.setTrackRoutes(new Map());
  expect(rack.isResting).toBe(false);
});
