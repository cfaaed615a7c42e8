import { TICKS_PER_QUARTER } from "@quavrelle/model";

/** A point of a written curve: `offset` 0 to 60 across its length, `value` in quarter tones. */
export interface CurvePoint {
  readonly offset: number;
  readonly value: number;
}

/** The pitch wheel at a tick. */
export interface WheelPoint {
  readonly tick: number;
  readonly wheel: number;
}

const CURVE_LENGTH = 60;
const STEPS_PER_SEMITONE = 6;
const LONGEST_STEP_MS = 150;

/** A curve over so many ticks as steps of the pitch wheel, close enough to sound like a line. */
export function bendPolyline(
  points: readonly CurvePoint[],
  startTick: number,
  durationTicks: number,
  bpm: number,
): readonly WheelPoint[] {
  const ticksPerOffset = durationTicks / CURVE_LENGTH;
  return points.slice(1).flatMap((to, index) => {
    const from = points[index]!;
    const start = startTick + from.offset * ticksPerOffset;
    const length = (to.offset - from.offset) * ticksPerOffset;
    return bendSegment(start, length, pitchWheel(from.value), pitchWheel(to.value), bpm);
  });
}

function bendSegment(
  start: number,
  length: number,
  from: number,
  to: number,
  bpm: number,
): readonly WheelPoint[] {
  const millis = Math.trunc((length * 60_000) / (bpm * TICKS_PER_QUARTER));
  const semitones = Math.abs(wheelToSemitones(to) - wheelToSemitones(from));
  const wanted = Math.max(semitones * STEPS_PER_SEMITONE, millis / LONGEST_STEP_MS);
  // More steps than ticks would only fill the memory, as a song in an endless tempo could.
  const steps = Math.min(wanted, length);
  const points: WheelPoint[] = [];
  for (let index = 0; index < steps; index += 1) {
    points.push({
      tick: Math.trunc(start + (index * length) / steps),
      wheel: Math.round(from + (index * (to - from)) / steps),
    });
  }
  points.push({ tick: Math.trunc(start + length), wheel: to });
  return points;
}

/** The pitch wheel has 14 bits. */
export const WHEEL_CENTRE = 8192;

/** It spans so many semitones either way. */
export const WHEEL_SEMITONES = 16;
const WHEEL_PER_SEMITONE = WHEEL_CENTRE / WHEEL_SEMITONES;

export const pitchWheel = (quarterTones: number): number =>
  WHEEL_CENTRE + (quarterTones / 2) * WHEEL_PER_SEMITONE;

export const wheelToSemitones = (wheel: number): number => (wheel - WHEEL_CENTRE) / WHEEL_PER_SEMITONE;
