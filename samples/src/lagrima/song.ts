/*
 * Puts the guitar piece together as one constant, built when the module loads. Master bars hold
 * metre, keys, repeats and jumps, while the single track holds the notes. The two lists are
 * matched by position, so bars added to a section also need room among the master bars.
 */
import type { SongModel } from "@quavrelle/model";
import { masterBarList, slot } from "../writing/index.ts";
import { buildSectionA, buildSectionB } from "./sections.ts";

/**
 * Two repeated halves, bars 1 to 8 and 9 to 16. The jump on bar 16 goes back to bar 1, and that
 * last pass ends at the Fine on bar 8, in the major key.
 */
const buildMasterBars = () =>
  masterBarList(16, {
    1: {
      timeSignature: { numerator: 3, denominator: 4 },
      keySignature: { accidentals: 4, mode: "major" },
      repeatStart: true,
    },
    8: { repeatEnd: { count: 2 }, directions: ["fine"] },
    9: { keySignature: { accidentals: 1, mode: "minor" }, repeatStart: true },
    16: { repeatEnd: { count: 2 }, directions: ["daCapoAlFine"] },
  });

/** A prelude for the classical guitar: E major, E minor, and back to the beginning. */
export const lagrima: SongModel = {
  title: "Lágrima",
  subtitle: "Quavrelle sample score",
  music: "Francisco Tárrega",
  tab: "Quavrelle",
  copyright: "Music in the public domain. Arrangement and tablature © Quavrelle",
  tempoBpm: 66,
  tempoLabel: "Andante",
  masterBars: buildMasterBars(),
  pedalboards: {
    nylonGuitar: {
      chain: [
        slot("lagrima-compressor", "compressor", "standard", {
          threshold: -30,
          ratio: 2.5,
          attack: 0.01,
          release: 0.3,
          makeup: 13,
        }),
        slot("lagrima-eq", "eq3", "standard", { low: -1, mid: 0, midFreq: 800, high: -1 }),
        slot("lagrima-reverb", "reverb", "hall", { size: 2.4, damp: 0.55, mix: 0.24 }),
      ],
    },
  },
  tracks: [
    {
      name: "Classical Guitar",
      shortName: "Gtr.",
      color: "#88aef2",
      midiProgram: 24,
      tuning: [40, 45, 50, 55, 59, 64],
      displayTransposition: -12,
      bars: [...buildSectionA(), ...buildSectionB()],
    },
  ],
};
