/*
 * Checks that a stretch rendered from the middle of a song matches the same stretch of the song
 * rendered from its start. A short notation becomes a score in scoresOf, bandOf wraps it for
 * rendering, and compare renders both ways and returns the peak and the largest deviation. Each
 * test wants the peak audible and the deviation tiny.
 */
import { song, withFields } from "@quavrelle/model/testing";
import { sequenceDocument } from "@quavrelle/sequence";
import { expect, test } from "vitest";
import { QUANTUM } from "../nodes.ts";
import { createPedalDefinition, type PedalChain } from "../pedals/pedal-modules.ts";
import { BandSound } from "./band-sound.ts";
import { HeldNotes } from "./held-notes.ts";
import { SAMPLE_RATE, scoreOf, type TrackScore } from "./score.ts";

const createContext = (frames: number) => new OfflineAudioContext(2, frames, SAMPLE_RATE);

/** What the first track of a song plays. */
const scoresOf = (model: ReturnType<typeof song>, chain: PedalChain = []) =>
  scoreOf(
    sequenceDocument(model),
    {
      song: model,
      voiceType: "subtractive",
      masterGain: 1,
      // No default pedals: a track has only the chain that a test passes in, which is laid on
      // track 0.
      defaultChainFor: () => [],
      livePedalboards: { song: new Map(), tracks: new Map(chain.length > 0 ? [[0, { chain }]] : []) },
      mutedTracks: [],
      soloTracks: [],
      toneKnobs: {},
    },
    createContext(QUANTUM),
  );

/**
 * The kernel can be null because scoresOf picks the subtractive voice and the songs have no drums.
 */
const bandOf = (scores: readonly TrackScore[], heldNotes: readonly HeldNotes[] = []) =>
  new BandSound({
    scores,
    parts: [{ track: 0, mixer: { gain: 1, pan: 0.5, muted: false }, toneCutoffHz: null }],
    masterGain: 1,
    defaultChain: [],
    kernel: null,
    wasmBytes: null,
    heldNotes,
  });

/** How loud a piece from the middle of a song is, and how far it is from the same piece of the whole song. */
async function compare(inPieces: BandSound, asWhole: BandSound) {
  const options = { createContext, onFrames: () => {} };
  const end = 1500 * QUANTUM;
  const middle = 1200 * QUANTUM;
  // Were the piece to begin at frame 0, it would be the whole song again and the comparison would
  // prove nothing.
  expect(inPieces.beginFor(middle)).toBeGreaterThan(0);
  const [whole] = await asWhole.render(0, end, options);
  const [piece] = await inPieces.render(middle, end, options);
  // Frame 0 of the piece is frame 1200 * QUANTUM of the whole. A missing sample in the whole gives
  // NaN, which fails the limit too.
  const difference = piece!.map((sample, frame) => Math.abs(sample - whole![middle + frame]!));
  return { loudest: Math.max(...piece!), difference: Math.max(...difference) };
}

/** A song, rendered as a whole and again from its middle on. */
async function renderTwice(model: ReturnType<typeof song>, chain: PedalChain = []) {
  const band = bandOf(await scoresOf(model, chain));
  return compare(band, band);
}

test("a song in pieces is the song as a whole, also through pedals that echo and move by themselves", async () => {
  const { loudest, difference } = await renderTwice(song("piano: q@C4,E4 q@G4 h@C5 | w@C4"), [
    createPedalDefinition("chorus"),
    createPedalDefinition("modulation", { model: "tremolo" }),
    { ...createPedalDefinition("delay"), params: { time: 100, feedback: 0.3 } },
  ]);
  // Two silent renders would also agree, so the sound has to be there first. Against a peak of
  // 0.01, the limit of 1e-4 is one percent.
  expect(loudest).toBeGreaterThan(0.01);
  expect(difference).toBeLessThan(1e-4);
});

test.each([
  ["piano", 0],
  ["vibraphone", 11],
  ["organ", 19],
  ["violin", 40],
  ["trumpet", 56],
  ["clarinet", 71],
  ["flute", 73],
  ["synthesizer", 81],
  ["synthesizer pad", 89],
])("%s: a song in pieces is the song as a whole, wherever its notes lie", async (_, midiProgram) => {
  // Sixteen short notes in each of three bars, so that the cut falls among closely spaced notes.
  const bar = Array(16).fill("s@C4").join(" ");
  const model = withFields(song(`piano: ${bar} | ${bar} | ${bar}`), { "tracks[0].midiProgram": midiProgram });
  const { loudest, difference } = await renderTwice(model);
  expect(loudest).toBeGreaterThan(0.01);
  expect(difference).toBeLessThan(1e-4);
});

test("a note that is held for a whole song is the same in each of its pieces", async () => {
  // One note tied across twelve bars: the first, ten in the middle and the last.
  const model = withFields(song(`piano: w@C4~ ${"| ~w~ ".repeat(10)}| ~w`), { "tracks[0].midiProgram": 89 });
  const scores = await scoresOf(model);
  // Copied note lists keep this band as it is, whatever takenFrom does to the list of the original
  // score.
  const asWhole = bandOf(scores.map((score) => ({ ...score, notes: [...score.notes] })));
  const held = await HeldNotes.takenFrom(scores[0]!, 0, createContext);
  // The note starts with the song, yet compare still demands a later beginning for the piece. The
  // band in pieces gets the held note separately, while the other plays it from its score.
  const { loudest, difference } = await compare(bandOf(scores, [held!]), asWhole);
  expect(loudest).toBeGreaterThan(0.01);
  expect(difference).toBeLessThan(1e-4);
});
