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
  guitars.delete(0);
  rack.setTrackRoutes(guitars);
  expect([...rack.channelOutputs]).toEqual([
    [1, 2],
    [4, 3],
  ]);
});

test("without a free output, a track shares that of the same board, or plays through the default pedals", () => {
  const rack = createRack();
  const first = route(chainOf("eq3"));
  const routes = Array.from({ length: 15 }, (_, track) => (track === 0 ? first : route(chainOf("eq3"))));
  rack.setTrackRoutes(new Map([...routes, first, route(chainOf("eq3"))].entries()));
  expect(rack.channelOutputs.get(15)).toBe(rack.channelOutputs.get(0));
  expect(rack.channelOutputs.has(16)).toBe(false);
});
