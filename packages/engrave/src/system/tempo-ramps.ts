/*
 * Splits gradual tempo changes into pieces that can be drawn bar by bar. The changes of all bars
 * are laid out in one list, so each linear one runs to the next change even when that lies several
 * bars on.
 */
import type { MasterBarModel, TempoChange } from "@quavrelle/model";
import type { TempoRamp } from "../types/plans.ts";

interface PlacedChange {
  readonly bar: number;
  /** Within its bar. */
  readonly index: number;
  readonly change: TempoChange;
}

/** The pieces of the ramp from one tempo to the next, one for each bar that it crosses. */
function piecesOf(from: PlacedChange, to: PlacedChange): [bar: number, piece: TempoRamp][] {
  const pieces: [number, TempoRamp][] = [];
  for (let bar = from.bar; bar <= to.bar; bar += 1) {
    const start = bar === from.bar ? from.change.position : 0;
    const end = bar === to.bar ? to.change.position : 1;
    // A ramp from 0.5 in bar 0 to position 0 of bar 2 gives 0.5 to 1 and 0 to 1; bar 2 would get
    // an empty piece. If the starting bar is skipped, the word moves to the next piece, without a
    // markIndex.
    if (end <= start) continue;
    const isFirst = pieces.length === 0;
    const piece: TempoRamp = {
      from: start,
      to: end,
      continues: bar !== to.bar,
      word: isFirst ? (to.change.bpm > from.change.bpm ? "accel." : "rit.") : undefined,
      markIndex: isFirst && bar === from.bar ? from.index : undefined,
    };
    pieces.push([bar, piece]);
  }
  return pieces;
}

/** The gradual tempo changes of every bar that has any. */
export function tempoRampsOf(
  masterBars: readonly MasterBarModel[],
): ReadonlyMap<number, readonly TempoRamp[]> {
  const changes = masterBars.flatMap(({ tempoChanges = [] }, bar) =>
    tempoChanges.map((change, index): PlacedChange => ({ bar, index, change })),
  );
  const ramps = new Map<number, TempoRamp[]>();
  for (const [index, from] of changes.entries()) {
    const to = changes[index + 1];
    if (!from.change.isLinear || !to || to.change.bpm === from.change.bpm) continue;
    for (const [bar, piece] of piecesOf(from, to)) {
      const pieces = ramps.get(bar);
      if (pieces) pieces.push(piece);
      else ramps.set(bar, [piece]);
    }
  }
  return ramps;
}
