/*
 * Puts the electric guitar piece together as one constant: master bars for the form, a chain of
 * effects for the sound, and one track that joins the section builders in playing order. The tempo
 * and the delay time depend on each other: at 72 beats a minute a quarter lasts 833.3 ms, and
 * three quarters of that is the 625 in the chain. If one changes, the other has to follow.
 */
import type { PedalSlotModel, SongModel } from "@quavrelle/model";
import { masterBarList, ritardando, slot } from "../writing/index.ts";
import { buildIntro, buildOutro } from "./frame.ts";
import { buildB, buildBridge } from "./middle.ts";
import { buildA, buildADoublePrime, buildAPrime } from "./verses.ts";

/**
 * The section starts are running sums of what the builders return: 4 bars of intro, five sections
 * of 8 and 4 of outro give 1, 5, 13, 21, 29, 37, 45 and a total of 48. A builder that changes its
 * length shifts the later labels. The slowing on 47 and the fermata on 48 fall on the outro's p
 * and pp bars.
 */
const buildMasterBars = () =>
  masterBarList(48, {
    1: { keySignature: { accidentals: 4, mode: "major" }, section: { text: "Intro" } },
    5: { section: { text: "A" } },
    13: { section: { text: "A'" } },
    21: { section: { text: "B" } },
    29: { section: { text: "Bridge" } },
    37: { section: { text: "A''" } },
    45: { section: { text: "Outro" } },
    47: { tempoChanges: [ritardando(60)] },
    48: { fermata: [{ offset: 0, type: "long" }] },
  });

/** The delay repeats after a dotted eighth at the song's tempo. */
const chain: readonly PedalSlotModel[] = [
  slot("rosewood-compressor", "compressor", "standard", {
    threshold: -36,
    ratio: 4,
    attack: 0.003,
    release: 0.25,
    makeup: 13,
  }),
  slot("rosewood-ampsim", "ampsim", "us", { gain: 3, bass: 0, mid: 0, treble: 2, presence: 4, master: 1.3 }),
  slot("rosewood-cabinet", "cabinet", "standard", { irId: 2, mix: 1 }),
  slot("rosewood-chorus", "chorus", "standard", { rate: 0.8, depth: 3, mix: 0.3 }),
  slot("rosewood-delay", "delay", "standard", { time: 625, feedback: 0.35, tone: 3200, mix: 0.22 }),
  slot("rosewood-reverb", "reverb", "shimmer", { size: 2.6, shimmer: 0.45, mix: 0.3 }),
];

/** Chord melody for one clean electric guitar. */
export const rosewoodLetters: SongModel = {
  title: "Rosewood Letters",
  subtitle: "Quavrelle sample score",
  artist: "Quavrelle",
  music: "Quavrelle",
  copyright: "© Quavrelle",
  tempoBpm: 72,
  tempoLabel: "Relaxed",
  masterBars: buildMasterBars(),
  pedalboards: { cleanGuitar: { chain } },
  tracks: [
    {
      name: "Electric Guitar",
      shortName: "Gtr.",
      color: "#63d9c1",
      midiProgram: 27,
      tuning: [40, 45, 50, 55, 59, 64],
      autoLetRing: true,
      displayTransposition: -12,
      volume: 13,
      bars: [
        ...buildIntro(),
        ...buildA(),
        ...buildAPrime(),
        ...buildB(),
        ...buildBridge(),
        ...buildADoublePrime(),
        ...buildOutro(),
      ],
    },
  ],
};
