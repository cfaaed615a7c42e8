import { hannMagnitudeSpectrum } from "../../sound/index.ts";
import { MIN_HZ, type PitchEstimate, shortestPeriod } from "./pitch.ts";

/*
 * Strings ring on while others are played. What they sounded like before an attack is taken away from what is heard
 * after it; what is left was struck.
 */

/** Equally long pieces of sound from before and after an attack. */
export interface AttackSound {
  readonly before: Float32Array;
  readonly after: Float32Array;
  readonly sampleRate: number;
}

const LOWEST_HZ = 60;
const SHARP_HZ = 2000;
const HIGHEST_HZ = 8000;
/** So much of the energy wasn't there before, */
const NEW_SHARE = 0.25;
/** or the high tones, which a pick or nail brings and which beating strings don't, are so many times as strong. */
const SHARPER = 1.8;

/** Whether anything was struck. False, too, for a string that was struck again and sounds as before. */
export function hasNewSound({ before, after, sampleRate }: AttackSound): boolean {
  const old = powerSpectrum(before);
  const now = powerSpectrum(after);
  const binHz = sampleRate / 2 / now.length;
  const sums = { all: 0, fresh: 0, sharp: 0, sharpBefore: 0 };
  const last = Math.min(now.length - 1, Math.floor(HIGHEST_HZ / binHz));
  for (let bin = Math.ceil(LOWEST_HZ / binHz); bin <= last; bin += 1) {
    sums.all += now[bin]!;
    sums.fresh += Math.max(0, now[bin]! - old[bin]!);
    if (bin * binHz < SHARP_HZ) continue;
    sums.sharp += now[bin]!;
    sums.sharpBefore += old[bin]!;
  }
  return sums.fresh > NEW_SHARE * sums.all || sums.sharp > SHARPER ** 2 * sums.sharpBefore;
}

/** Ringing strings beat, and may get a little louder. */
const RINGING = 1.3;

/** The pitch of what was struck, or null when it has none. */
export function pitchOfNewSound(
  { before, after, sampleRate }: AttackSound,
  minHz = MIN_HZ,
): Omit<PitchEstimate, "rms"> | null {
  const old = powerSpectrum(before);
  const fresh = powerSpectrum(after).map((power, bin) => Math.max(0, power - RINGING * old[bin]!));
  const longest = Math.ceil(sampleRate / minHz);
  const likeness = likenessAtLags(fresh, longest);
  const differenceAtLag = (lag: number) =>
    Math.max(0, likeness[0]! - likeness[lag]! / hannLikeness(lag / after.length));
  const pitch = shortestPeriod(differenceAtLag, longest, sampleRate);
  if (!pitch) return null;
  const powerOf = (overtones: readonly number[]) =>
    overtones.reduce((sum, overtone) => sum + powerAt(fresh, overtone * pitch.hz, sampleRate), 0);
  const isTwelfth = powerOf([3, 6, 9]) > MOST * powerOf([1, 2, 3, 4, 5, 6, 7, 8, 9]);
  return isTwelfth ? { ...pitch, hz: 3 * pitch.hz } : pitch;
}

/** What older strings add may make a note look like one three times as low, of which little else is there. */
const MOST = 0.8;

/** So much weaker than the strongest tone the lowest one of a string may be. */
const FAINTEST = 0.001;

/** Whether a tone of that frequency has begun, however weak. */
export function hasNewTone({ before, after, sampleRate }: AttackSound, hz: number): boolean {
  const now = powerSpectrum(after);
  const power = powerAt(now, hz, sampleRate);
  const strongest = now.reduce((a, b) => Math.max(a, b), 0);
  return power > FAINTEST * strongest && power > 2 * RINGING * powerAt(powerSpectrum(before), hz, sampleRate);
}

const powerAt = (powers: Float64Array, hz: number, sampleRate: number): number =>
  powers[Math.round((2 * powers.length * hz) / sampleRate)] ?? 0;

const powerSpectrum = (frame: Float32Array): Float64Array =>
  hannMagnitudeSpectrum(frame, 2 ** Math.ceil(Math.log2(frame.length))).map((value) => value * value);

/** How much a sound is like itself after each lag, from the power of its tones: each is a wave of its own length. */
function likenessAtLags(powers: Float64Array, longest: number): Float64Array {
  const likeness = new Float64Array(longest + 1);
  const audible = 1e-6 * powers.reduce((a, b) => Math.max(a, b), 0);
  for (const [bin, power] of powers.entries()) {
    if (power <= audible) continue;
    // Each value of a cosine follows from the two before it.
    const turn = 2 * Math.cos((Math.PI * bin) / powers.length);
    let before = turn / 2;
    let now = 1;
    for (let lag = 0; lag <= longest; lag += 1) {
      likeness[lag]! += power * now;
      const next = turn * now - before;
      before = now;
      now = next;
    }
  }
  return likeness;
}

/** The same for the fading in and out of a frame, by the part of its length: this much is lost to the frame alone. */
const hannLikeness = (part: number): number =>
  ((1 - part) * (2 + Math.cos(2 * Math.PI * part))) / 3 + Math.sin(2 * Math.PI * part) / (2 * Math.PI);
