import {
  type BarModel,
  type EditCommand,
  isNumberInRange,
  removeAt,
  replaceAt,
  type SustainPedal,
  updateBar,
} from "@quavrelle/model";
import { editResult, withField } from "../steps/index.ts";

type PedalState = SustainPedal["type"];

/** How the pedal stands after the bars, which it entered as `start`. */
export const pedalStateAfter = (bars: readonly BarModel[], start: PedalState = "up"): PedalState =>
  bars.flatMap((bar) => bar.sustainPedals ?? []).at(-1)?.type ?? start;

/** Whether the track's marks alternate, "down" first, with these marks in one of its bars. */
export function isValidSustainSequence(
  bars: readonly BarModel[],
  barIndex: number,
  marks: readonly SustainPedal[],
): boolean {
  const all = bars.flatMap((bar, index) => (index === barIndex ? marks : (bar.sustainPedals ?? [])));
  return all.every(({ type }, index) => type === (index % 2 === 0 ? "down" : "up"));
}

/** Replaces the pedal marks of one bar, unless the pedal would then go down or up twice in a row. */
export const setSustainPedals =
  (trackIndex: number, barIndex: number, marks: readonly SustainPedal[]): EditCommand =>
  (state) => {
    const isSound = marks.every(
      ({ position, type }) => (type === "down" || type === "up") && isNumberInRange(position, 0, 1),
    );
    const bars = state.model.tracks[trackIndex]?.bars;
    const sorted = marks
      .map(({ position, type }) => ({ position, type }))
      .sort((a, b) => a.position - b.position);
    if (!isSound || !bars || !isValidSustainSequence(bars, barIndex, sorted)) return null;
    const changed = updateBar(state.model, { trackIndex, barIndex }, (bar) =>
      withField(bar, "sustainPedals", sorted.length > 0 ? sorted : null),
    );
    return editResult(state, changed, "command.sustainPedals");
  };

/** The bars without one of them. The pedal stays as it was for the music that follows. */
export function removeBarKeepingPedals(bars: readonly BarModel[], barIndex: number): readonly BarModel[] {
  const remaining = removeAt(bars, barIndex);
  const before = pedalStateAfter(bars.slice(0, barIndex));
  const type = pedalStateAfter(bars.slice(0, barIndex + 1));
  if (type === before) return remaining;

  const next = remaining[barIndex];
  if (next) {
    const sustainPedals = [{ position: 0, type }, ...(next.sustainPedals ?? [])];
    return replaceAt(remaining, barIndex, { ...next, sustainPedals });
  }
  const last = remaining.at(-1);
  if (!last || type === "down") return remaining;
  const sustainPedals = [...(last.sustainPedals ?? []), { position: 1, type }];
  return replaceAt(remaining, remaining.length - 1, { ...last, sustainPedals });
}
