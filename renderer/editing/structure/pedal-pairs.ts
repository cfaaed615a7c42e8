import { type EditCommand, mapList, type SustainPedal, updateTrack } from "@quavrelle/model";
import { editResult, withField } from "../steps/index.ts";
import { pedalStateAfter, setSustainPedals } from "./sustain-pedals.ts";

/*
 * Over a whole track the marks alternate. At its end they come and go one by one; where others follow, a press and
 * its release do so together.
 */

const OTHER = { down: "up", up: "down" } as const;

/**
 * Adds the next mark to the bar, halfway through what is left of it. A release that nothing follows in the bar comes
 * at its end.
 */
export const addSustainPedal =
  (trackIndex: number, barIndex: number): EditCommand =>
  (state) => {
    const bars = state.model.tracks[trackIndex]?.bars ?? [];
    const marks = bars[barIndex]?.sustainPedals ?? [];
    const last = marks.at(-1);
    const start = last ? (last.position + 1) / 2 : 0;
    const type = OTHER[pedalStateAfter(bars.slice(0, barIndex + 1))];
    const isFollowed = bars.slice(barIndex + 1).some((bar) => bar.sustainPedals);
    const added = (isFollowed ? [type, OTHER[type]] : [type]).map(
      (each, index, { length }): SustainPedal => ({
        position: each === "up" && index === length - 1 ? 1 : start,
        type: each,
      }),
    );
    return setSustainPedals(trackIndex, barIndex, [...marks, ...added])(state);
  };

/** Removes a mark of the bar. Its counterpart may stand in another. */
export const removeSustainPedal =
  (trackIndex: number, barIndex: number, index: number): EditCommand =>
  (state) => {
    const bars = state.model.tracks[trackIndex]?.bars ?? [];
    const mark = bars[barIndex]?.sustainPedals?.[index];
    if (!mark) return null;
    const all = bars.flatMap((bar) => bar.sustainPedals ?? []);
    const place = all.indexOf(mark);
    const counterpart = mark.type === "down" ? all[place + 1] : all[place - 1];
    const removed = mark === all.at(-1) ? [mark] : [mark, counterpart];
    const changed = updateTrack(state.model, trackIndex, (track) =>
      mapList(track, "bars", (bar) => {
        const marks = bar.sustainPedals?.filter((other) => !removed.includes(other));
        return withField(bar, "sustainPedals", marks?.length ? marks : null);
      }),
    );
    return editResult(state, changed, "command.sustainPedals");
  };
