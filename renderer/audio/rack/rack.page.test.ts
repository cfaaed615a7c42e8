/*
 * Checks which string output a track is given, by reading the rack's map from track to output;
 * nothing is rendered. Routes are shared by the identity of their chain, not by equal pedals, so
 * it matters whether a test reuses a chain or builds a new one.
 */
import { expect, test } from "vitest";
import type { PedalChain } from "../../contracts/index.ts";
import { createPedalDefinition } from "../effects/index.ts";
import { buildMasterSection } from "../master/master-section.ts";
import type { TrackRoute } from "../routes.ts";
import { PedalRack } from "./pedal-rack.ts";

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

test("tracks with the same pedals and instrument share an output, and keep it when one leaves", () => {
  const rack = createRack();
  const [clean, loud] = [chainOf("reverb"), chainOf("distortion")];
  rack.setDefaultChain(clean);
  rack.setTrackRoutes(
    new Map([
      [0, route(clean)],
      [1, route(loud)],
      [2, route(clean, "nylonGuitar")],
      [4, route(loud)],
    ]),
  );
  // Track 0 uses the default chain and has no entry; track 2 has that chain too, but another
  // instrument, and so gets output 2.
  expect([...rack.channelOutputs]).toEqual([
    [1, 1],
    [2, 2],
    [4, 1],
  ]);
  rack.setTrackRoutes(
    new Map([
      [2, route(clean, "nylonGuitar")],
      [4, route(loud)],
    ]),
  );
  // Track 4 is now the first with its route, yet stays on output 1.
  expect([...rack.channelOutputs]).toEqual([
    [2, 2],
    [4, 1],
  ]);
});

test("the seventeenth board plays its worklet strings through the default pedals", () => {
  const rack = createRack();
  // Each track gets a newly built chain, so no two can share.
  rack.setTrackRoutes(new Map(Array.from({ length: 17 }, (_, track) => [track, route(chainOf("eq3"))])));
  expect([...rack.channelOutputs.keys()]).toEqual(Array.from({ length: 15 }, (_, track) => track));
});
