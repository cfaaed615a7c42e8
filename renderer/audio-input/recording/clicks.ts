import { barCapacityTicks, resolveTimeSignatures, type SongModel, TICKS_PER_QUARTER } from "@quavrelle/model";
import { beatUnitTicks } from "@quavrelle/sequence";

/** Where a take is: at a beat of the bar before it, or at one of its own. Bars and beats count from 1. */
export type RecordingPosition =
  | { readonly kind: "countIn"; readonly remaining: number; readonly beats: number }
  | { readonly kind: "recording"; readonly bar: number; readonly beat: number; readonly beats: number };

export interface Click {
  /** Seconds from the downbeat of the take; negative before it. */
  readonly time: number;
  readonly isDownbeat: boolean;
  readonly position: RecordingPosition;
}

/**
 * The clicks of a take, one bar before it and then without end. Behind the song's end the last time signature goes
 * on.
 */
export function* clicksOfTake(
  song: SongModel,
  startBar: number,
  secondsPerQuarter: number,
): Generator<Click, never, undefined> {
  const signatures = resolveTimeSignatures(song.masterBars);
  const barAt = (barIndex: number) => {
    const signature = signatures[Math.min(barIndex, signatures.length - 1)]!;
    const unit = beatUnitTicks(signature);
    const ticks = barCapacityTicks(signature);
    return { ticks, unit, beats: Math.ceil(ticks / unit) };
  };
  const secondsAt = (ticks: number) => (ticks / TICKS_PER_QUARTER) * secondsPerQuarter;

  const countIn = barAt(startBar);
  for (let beat = 0; beat < countIn.beats; beat += 1)
    yield {
      time: secondsAt(beat * countIn.unit - countIn.ticks),
      isDownbeat: beat === 0,
      position: { kind: "countIn", remaining: countIn.beats - beat, beats: countIn.beats },
    };
  let start = 0;
  for (let barIndex = startBar; ; barIndex += 1) {
    const { ticks, unit, beats } = barAt(barIndex);
    for (let beat = 0; beat < beats; beat += 1)
      yield {
        time: secondsAt(start + beat * unit),
        isDownbeat: beat === 0,
        position: { kind: "recording", bar: barIndex + 1, beat: beat + 1, beats },
      };
    start += ticks;
  }
}
