/*
 * Renders one track twice, once from the start and once from a frame in the middle, and checks
 * that the two agree where they overlap. The song first goes through `scoreOf`, and a single
 * `TrackSound` then renders both pieces from that score.
 */
import { song } from "@quavrelle/model/testing";
import { sequenceDocument } from "@quavrelle/sequence";
import { expect, test } from "vitest";
import { QUANTUM } from "../nodes.ts";
import { createPedalDefinition } from "../pedals/pedal-modules.ts";
import { SAMPLE_RATE, scoreOf } from "./score.ts";
import { TrackSound } from "./track-sound.ts";

const createContext = (frames: number) => new OfflineAudioContext(2, frames, SAMPLE_RATE);

test("a track in pieces is the track as a whole, also through pedals that echo and move by themselves", async () => {
  const request = {
    song: song("piano: q@C4,E4 q@G4 h@C5 | w@C4"),
    voiceType: "subtractive",
    masterGain: 1,
    defaultChainFor: () => [],
    livePedalboards: {
      song: new Map(),
      tracks: new Map([
        [
          0,
          {
            chain: [
              createPedalDefinition("chorus"),
              createPedalDefinition("modulation", { model: "tremolo" }),
              { ...createPedalDefinition("delay"), params: { time: 100, feedback: 0.3 } },
            ],
          },
        ],
      ]),
    },
    mutedTracks: [],
    soloTracks: [],
    toneKnobs: {},
  } as const;
  // One quantum is long enough here: `scoreOf` writes down the notes and does not render this
  // context.
  const [score] = await scoreOf(sequenceDocument(request.song), request, createContext(QUANTUM));
  const mixer = { gain: 1, pan: 0, muted: false };
  const track = new TrackSound({
    track: 0,
    score: score!,
    mixer,
    toneCutoffHz: null,
    kernel: null,
    wasmBytes: null,
    createContext,
  });
  const end = 1500 * QUANTUM;
  const middle = 1200 * QUANTUM;
  // Were this 0, both renders would begin at the same frame and their agreement would prove
  // nothing.
  expect(track.beginFor(middle)).toBeGreaterThan(0);
  const [whole] = await track.render(0, end, () => {});
  const [piece] = await track.render(middle, end, () => {});
  const difference = piece!.map((sample, frame) => Math.abs(sample - whole![middle + frame]!));
  // Silence would agree with silence, so the piece has to be heard. The tolerance below is about
  // -80 dB of full scale.
  expect(Math.max(...piece!)).toBeGreaterThan(0.01);
  expect(Math.max(...difference)).toBeLessThan(1e-4);
});
