import { clamp } from "@quavrelle/model";
import {
  applyOnePoleHighpass,
  applyOnePoleLowpass,
  decayOf,
  type ReverbOptions,
  renderStereo,
  type Signal,
} from "./impulse-response.ts";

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

/** Clouds: the noise swells up before it decays. */
export const generateAmbientIr = (options: ReverbOptions): readonly Signal[] =>
  renderStereo("ambient", options, (signal, noise) => {
    const decay = decayOf(options);
    const swell = 0.15 * options.seconds * options.sampleRate;
    for (let i = 0; i < signal.length; i += 1) signal[i] = noise();
    applyOnePoleLowpass(signal, 0.6 + 0.38 * clamp(options.damp, 0, 1));
    for (let i = 0; i < signal.length; i += 1) signal[i]! *= (1 - Math.exp(-i / swell)) * decay(i);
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
