/*
 * Reads the audio engine's present state and copies it into plain objects and arrays. Each readout
 * asks `getEngine()` anew when it is called, so nothing is kept between calls.
 */
import type { PedalChain } from "../../contracts/index.ts";
import { getEngine } from "../engine.ts";

/**
 * Keeps the order of the chain, and of each pedal only these two fields.
 */
const pedalsOf = (chain: PedalChain) => chain.map(({ type, model }) => ({ type, model }));

/** What the audio engine says of itself, as plain records. */
export const soundReadouts = {
  pedalboardLevel: () => getEngine().currentLevel(),
  pedalboardSpectrum: () => {
    const { sampleRate, bins } = getEngine().currentSpectrum();
    return { sampleRate, bins: [...bins] };
  },
  pedalboardChain: () => pedalsOf(getEngine().currentChain()),
  pedalboardTrackRoutes: () =>
    Object.fromEntries(
      [...getEngine().currentTrackRoutes()].map(([track, { instrument, chain }]) => [
        track,
        { instrument, chain: pedalsOf(chain) },
      ]),
    ),
  pedalboardChannelTones: () => Object.fromEntries(getEngine().currentChannelTones()),
  pedalboardChannelInstruments: () => Object.fromEntries(getEngine().currentChannelInstruments()),
  stringKernelSource: () => getEngine().stringKernelStatus(),
  drumKernelSource: () => getEngine().drumKernelStatus(),
};
