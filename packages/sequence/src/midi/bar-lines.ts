import { barCapacityTicks, TICKS_PER_WHOLE, type TimeSignature } from "@quavrelle/model";
import type { SongPerformance } from "../song-performance.ts";
import { timeSignatureTicks } from "../time.ts";
import { LARGEST_NUMERATOR } from "./smf.ts";

/** A time signature of the file, from a tick on. */
export interface Metre extends TimeSignature {
  readonly tick: number;
}

/**
 * The time signatures from which whoever reads the file finds its bars, and how far the performance lies behind its start.
 * A bar that is shorter or longer than written gets a signature of its own length, and so does what sounds before the
 * first whole bar. Where none tells that length, the file begins with a little silence.
 */
export function barLinesOf({ geometry, instances, tickShift }: SongPerformance): {
  readonly tickShift: number;
  readonly metres: readonly Metre[];
} {
  const bars = instances.map(({ barIndex, startTick }) => {
    const written = geometry.timeSignatures[barIndex]!;
    const ticks = geometry.durationTicks[barIndex]!;
    return { startTick, ticks, written, isWhole: ticks === timeSignatureTicks(written) };
  });
  const pickup = bars[0]?.isWhole === false ? bars.shift() : undefined;
  const upbeatTicks = tickShift + (pickup?.ticks ?? 0);
  const upbeat = upbeatTicks > 0 ? metreLasting(upbeatTicks) : null;
  const silence = upbeat ? Math.max(0, barCapacityTicks(upbeat) - upbeatTicks) : 0;
  const shift = tickShift + silence;
  const metres = bars.map(({ startTick, ticks, written, isWhole }) => ({
    tick: startTick + shift,
    ...(isWhole ? written : metreLasting(ticks)),
  }));
  return {
    tickShift: shift,
    metres: [...(upbeat ? [{ tick: 0, ...upbeat }] : []), ...metres].filter(isNewMetre),
  };
}

/** A signature goes on where its bar ended when it should. */
const isNewMetre = (metre: Metre, index: number, metres: readonly Metre[]): boolean => {
  const before = metres[index - 1];
  if (!before || before.tick + timeSignatureTicks(before) !== metre.tick) return true;
  return before.numerator !== metre.numerator || before.denominator !== metre.denominator;
};

/** From the usual ones on. */
const DENOMINATORS = [4, 8, 16, 32, 2, 1] as const;

/** The time signature of so many ticks, or of the fewest beyond. */
function metreLasting(ticks: number): TimeSignature {
  const metres = DENOMINATORS.map((denominator) => ({
    numerator: Math.min(LARGEST_NUMERATOR, Math.ceil((ticks * denominator) / TICKS_PER_WHOLE)),
    denominator,
  }));
  const excess = (metre: TimeSignature) => Math.abs(barCapacityTicks(metre) - ticks);
  return metres.reduce((best, metre) => (excess(metre) < excess(best) ? metre : best));
}
