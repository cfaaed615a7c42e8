/*
 * Describes the effect chains that colour the instruments. Each chain is an ordered list of slots,
 * from the first effect to the last. Three boards are keyed by sound, and the piano's stands on
 * its own. The two guitar delays share one time constant, so they echo in step.
 */
import type { PedalboardModel, PedalboardsBySound } from "@quavrelle/model";
import { slot } from "../writing/index.ts";

/** A dotted eighth at the song's tempo, in milliseconds. */
const DOTTED_EIGHTH = 341;

/**
 * On the guitars and bass the compressor comes first and the cabinet follows the amp; delay and
 * reverb, where present, come after the cabinet. Only the lead has an overdrive in front of its
 * amp. The delay time is a fixed number of milliseconds: 341 is three quarters of a beat at 132
 * quarters a minute, so another tempo needs another value.
 */
export const PEDALBOARDS: PedalboardsBySound = {
  distortionGuitar: {
    chain: [
      slot("scarlet-lead-comp", "compressor", "standard", {
        threshold: -26,
        ratio: 5,
        attack: 0.003,
        release: 0.25,
        makeup: 6,
      }),
      slot("scarlet-lead-drive", "overdrive", "standard", { drive: 14, tone: 3000, level: 0.75 }),
      slot("scarlet-lead-amp", "ampsim", "standard", {
        gain: 12,
        bass: 0,
        mid: 3,
        treble: 2,
        presence: 5,
        master: 0.9,
      }),
      slot("scarlet-lead-cab", "cabinet", "standard", { irId: 0, mix: 1 }),
      slot("scarlet-lead-delay", "delay", "standard", {
        time: DOTTED_EIGHTH,
        feedback: 0.3,
        tone: 3200,
        mix: 0.2,
      }),
      slot("scarlet-lead-reverb", "reverb", "hall", { size: 2.2, damp: 0.5, mix: 0.18 }),
    ],
  },
  overdriveGuitar: {
    chain: [
      slot("scarlet-rhythm-comp", "compressor", "standard", {
        threshold: -12,
        ratio: 2,
        attack: 0.01,
        release: 0.2,
        makeup: 1,
      }),
      slot("scarlet-rhythm-amp", "ampsim", "standard", {
        gain: 8.4,
        bass: 0,
        mid: 2,
        treble: 1,
        presence: 4,
        master: 1.5,
      }),
      slot("scarlet-rhythm-cab", "cabinet", "standard", { irId: 1, mix: 1 }),
      slot(
        "scarlet-rhythm-delay",
        "delay",
        "standard",
        { time: DOTTED_EIGHTH, feedback: 0.3, tone: 4000, mix: 0.25 },
        true,
      ),
      slot("scarlet-rhythm-reverb", "reverb", "hall", { size: 1.2, damp: 0.55, mix: 0.15 }),
    ],
  },
  pickBass: {
    chain: [
      slot("scarlet-bass-comp", "compressor", "standard", {
        threshold: -24,
        ratio: 4,
        attack: 0.003,
        release: 0.25,
        makeup: 4,
      }),
      slot("scarlet-bass-amp", "ampsim", "bass", {
        gain: 4,
        bass: 2,
        mid: 1,
        treble: 0,
        presence: 3,
        master: 0.8,
      }),
      slot("scarlet-bass-cab", "cabinet", "standard", { irId: 3, mix: 1 }),
    ],
  },
};

/**
 * Exported as a single board instead of an entry in the map above, so whoever uses it must attach
 * it to the piano directly.
 */
export const PIANO_PEDALBOARD: PedalboardModel = {
  chain: [slot("scarlet-piano-reverb", "reverb", "plate", { size: 1.6, damp: 0.4, mix: 0.2 })],
};
