import { clamp } from "@quavrelle/model";
import { audioBuffer } from "../nodes.ts";
import {
  applyOnePoleHighpass,
  applyOnePoleLowpass,
  createRoom,
  decayOf,
  keepLatest,
  type ReverbOptions,
  renderStereo,
  type Signal,
  scale,
} from "./impulse-responses.ts";
import { definePedal, knob, type PedalIdentity, type PedalModule } from "./pedal-module.ts";

interface ConvolverReverbConfig {
  readonly model: PedalIdentity<"reverb">["model"];
  readonly color: 1 | 6 | 8 | 9;
  readonly size: readonly [min: number, max: number, initial: number];
  readonly damp: number;
  readonly mix: number;
  /** How loud a guitar comes back, beside the other models. */
  readonly level: number;
  readonly generate: (options: ReverbOptions) => readonly Signal[];
}

/** A new response takes milliseconds to make, so a knob has to move by more than this for it. */
const AUDIBLE_CHANGE = 0.01;

/** A reverb that folds the sound with a generated response. */
const createConvolverReverbModule = ({
  model,
  color,
  size,
  damp,
  mix,
  level,
  generate,
}: ConvolverReverbConfig): PedalModule => {
  const responseOf = keepLatest((sampleRate: number, seconds: number, damp: number) =>
    audioBuffer(
      { sampleRate },
      // The longer a room rings, the more of a guitar rings in it.
      evenOut(generate({ sampleRate, seconds, damp }), sampleRate, level * Math.sqrt(seconds)),
    ),
  );
  return definePedal({
    category: "reverb",
    model,
    color,
    plainSignal: "beside",
    memory: ({ size }) => size,
    paramSpec: [
      knob("size", size, { unit: "s", curve: "log" }),
      knob("damp", [0, 1, damp]),
      knob("mix", [0, 1, mix]),
    ],
    build(context, wetInput, wetOutput) {
      const room = createRoom(context, wetInput, wetOutput, { disableNormalization: true });
      let built = { size: Number.NaN, damp: Number.NaN };
      const isBuilt = (size: number, damp: number) =>
        Math.abs(size - built.size) <= AUDIBLE_CHANGE && Math.abs(damp - built.damp) <= AUDIBLE_CHANGE;
      return {
        set({ size, damp }) {
          if (isBuilt(size, damp)) return;
          built = { size, damp };
          room.enter(() => responseOf(context.sampleRate, size, damp));
        },
        dispose: room.dispose,
      };
    },
  });
};

/** Between these frequencies a guitar is loudest. */
const GUITAR_HZ = [200, 900] as const;

/**
 * Brings a response to an even level in the range of a guitar, in place: a dark room must not be a louder one, nor one at
 * another sample rate.
 */
function evenOut(channels: readonly Signal[], sampleRate: number, level: number): readonly Signal[] {
  const [lowest, highest] = GUITAR_HZ;
  const heard = channels[0]!.slice();
  applyOnePoleHighpass(heard, sampleRate, lowest);
  for (let pass = 0; pass < 2; pass += 1)
    applyOnePoleLowpass(heard, Math.exp((-2 * Math.PI * highest) / sampleRate));
  const energy = heard.reduce((sum, sample) => sum + sample ** 2, 0);
  const present = Math.sqrt((energy * sampleRate) / (2 * (highest - lowest)));
  for (const signal of channels) scale(signal, level / present);
  return channels;
}

/** A hall: noise that decays. */
export const generateReverbIr = (options: ReverbOptions): readonly Signal[] =>
  renderStereo("reverb", options, (signal, noise) => {
    const decay = decayOf(options);
    const damping = clamp(options.damp, 0, 0.95) * 0.95;
    let smooth = 0;
    for (let i = 0; i < signal.length; i += 1) {
      smooth = (1 - damping) * noise() + damping * smooth;
      signal[i] = smooth * decay(i);
    }
  });

export const hallReverb = createConvolverReverbModule({
  model: "hall",
  color: 6,
  size: [0.4, 5, 1.8],
  damp: 0.5,
  mix: 0.3,
  level: 0.46,
  generate: generateReverbIr,
});

/** A steel plate: each sample of the noise leans against the one before, which makes it bright and dense. */
export const generatePlateIr = (options: ReverbOptions): readonly Signal[] =>
  renderStereo("plate", options, (signal, noise) => {
    const decay = decayOf(options);
    let before = 0;
    for (let i = 0; i < signal.length; i += 1) {
      const now = noise();
      signal[i] = now - 0.55 * before;
      before = now;
    }
    applyOnePoleLowpass(signal, 0.8 * clamp(options.damp, 0, 1));
    applyOnePoleHighpass(signal, options.sampleRate, 160);
    for (let i = 0; i < signal.length; i += 1) signal[i]! *= decay(i);
  });

export const plateReverb = createConvolverReverbModule({
  model: "plate",
  color: 9,
  size: [0.4, 4, 1.4],
  damp: 0.35,
  mix: 0.3,
  level: 0.52,
  generate: generatePlateIr,
});

/** Clouds: the noise swells up before it decays. */
export const generateAmbientIr = (options: ReverbOptions): readonly Signal[] =>
  renderStereo("ambient", options, (signal, noise) => {
    const decay = decayOf(options);
    const swell = 0.15 * options.seconds * options.sampleRate;
    for (let i = 0; i < signal.length; i += 1) signal[i] = noise();
    applyOnePoleLowpass(signal, 0.6 + 0.38 * clamp(options.damp, 0, 1));
    for (let i = 0; i < signal.length; i += 1) signal[i]! *= (1 - Math.exp(-i / swell)) * decay(i);
  });

export const ambientReverb = createConvolverReverbModule({
  model: "ambient",
  color: 1,
  size: [1, 8, 4],
  damp: 0.6,
  mix: 0.35,
  level: 0.4,
  generate: generateAmbientIr,
});

const SPRING_SECONDS = [0.054, 0.061];

/** Two springs: the same falling chirp comes back again and again, at its own pace on each side. */
export const generateSpringIr = (options: ReverbOptions): readonly Signal[] =>
  renderStereo("spring", options, (signal, noise, channel) => {
    const { sampleRate } = options;
    const decay = decayOf(options);
    const chirp = createChirp(sampleRate);
    const period = Math.round(SPRING_SECONDS[channel]! * sampleRate);
    for (let start = 0; start < signal.length; start += period) {
      const level = decay(start);
      const end = Math.min(signal.length, start + chirp.length);
      for (let i = start; i < end; i += 1) signal[i]! += chirp[i - start]! * level;
    }
    for (let i = 0; i < signal.length; i += 1) signal[i]! += 0.12 * noise() * decay(i);
    applyOnePoleLowpass(signal, springLowpassCoefficient(sampleRate, options.damp));
    applyOnePoleHighpass(signal, sampleRate, 240);
  });

export const springReverb = createConvolverReverbModule({
  model: "spring",
  color: 8,
  size: [0.4, 3, 1.2],
  damp: 0.4,
  mix: 0.3,
  level: 0.6,
  generate: generateSpringIr,
});

/** What one trip through a spring makes of a click: the high frequencies arrive first. */
function createChirp(sampleRate: number): Signal {
  let phase = 0;
  return new Float32Array(Math.round(0.03 * sampleRate)).map((_, i, { length }) => {
    phase += (2 * Math.PI * (480 + 2120 * Math.exp(-i / sampleRate / 0.009))) / sampleRate;
    return Math.sin(phase) * Math.exp((-3 * i) / length);
  });
}

const springLowpassCoefficient = (sampleRate: number, damp: number): number =>
  Math.exp((-2 * Math.PI * (4200 - 2700 * clamp(damp, 0, 1))) / sampleRate);
