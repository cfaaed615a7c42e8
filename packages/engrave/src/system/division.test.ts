/*
 * Checks how bars are divided into systems, with widths built from one letter per bar so that
 * expected results follow from small sums. Greedy filling, even filling for paper, stored counts
 * and the endless horizontal system all return plans, which are compared as text such as "0-2
 * 3-4", counted from 0. The last two tests also take counts or breaks from song models.
 */
import type { SongModel } from "@quavrelle/model";
import { song } from "@quavrelle/model/testing";
import { expect, test } from "vitest";
import type { BarWidth, SystemPlan } from "../types/aligned.ts";
import {
  resolveSystemBreaks,
  resolveSystemsLayout,
  systemize,
  systemizeByModel,
  systemizeEvenly,
  systemizeHorizontal,
} from "./division.ts";

/** One letter for each bar: "b" a plain bar, "h" inside a multi-bar rest, "s" the second of a double simile. */
const widthsOf = (bars: string): BarWidth[] =>
  Array.from(bars, (bar) => ({
    body: bar === "h" ? 0 : 10,
    wished: bar === "h" ? 0 : 10,
    lead: bar === "h" ? 0 : 5,
    courtesy: 0,
    canStartSystem: bar === "b",
    hidden: bar === "h",
  }));

const shown = (plans: readonly SystemPlan[]) =>
  plans.map((plan) => `${plan.firstBar}-${plan.lastBar}`).join(" ");

test.each<[string, string, number[], string]>([
  ["as many bars as fit share a system", "bbbbb", [], "0-2 3-4"],
  ["a break comes early", "bbbbb", [1], "0-0 1-3 4-4"],
  ["a break inside a multi-bar rest waits for its end", "bbbbhhhb", [4], "0-2 3-6 7-7"],
  ["both bars of a double simile move on", "bbbsb", [], "0-1 2-4"],
  ["but the first one does not leave an empty system", "bsbb", [1], "0-0 1-3"],
  ["a song without bars has no system", "", [], ""],
])("%s", (_, bars, breaks, systems) => {
  // Three plain bars take 5 + 3 × 10 = 35 of the 40; a fourth would need 45. In "bbbsb" the
  // overflowing bar 3 may not open a system, so the division steps back to bar 2.
  expect(shown(systemize(widthsOf(bars), 40, 40, undefined, new Set(breaks)))).toBe(systems);
});

test("a bar that fits exactly stays, and one that is too wide has a system of its own", () => {
  expect(shown(systemize(widthsOf("bbb"), 35, 35))).toBe("0-2");
  expect(shown(systemize(widthsOf("bbb"), 12, 12))).toBe("0-0 1-1 2-2");
  expect(shown(systemize(widthsOf("bbbbbb"), 25, 35))).toBe("0-1 2-4 5-5");
});

test("a range of bars is divided alone", () => {
  const range = { firstBar: 2, lastBar: 6 };
  // The break before bar 2 has no effect, since that bar opens the range anyway.
  expect(shown(systemize(widthsOf("bbbbbbbb"), 40, 40, range, new Set([2])))).toBe("2-4 5-6");
  expect(shown(systemizeHorizontal(8, range))).toBe("2-6");
  expect(systemizeHorizontal(0)).toEqual([]);
});

test.each<[string, string, number[], string]>([
  ["no line is full while the next is empty", "bbbbbb", [], "0-2 3-5"],
  ["a break comes early", "bbbbbb", [1], "0-0 1-2 3-5"],
  ["a break inside a multi-bar rest waits for its end", "bbbbhhhb", [5], "0-6 7-7"],
  ["a double simile stays together", "bbbsbb", [], "0-1 2-5"],
  ["even where a break would part it", "bsb", [1], "0-2"],
  ["a song without bars has no system", "", [], ""],
])("on paper, %s", (_, bars, breaks, systems) => {
  // Four bars fill 45 exactly, yet six split 3 and 3: that scores 2 × (35/45 - 1)², about 0.10,
  // against 0.20 for 4 and 2. In "bbbsbb", 2 and 4 ties with 4 and 2, and the division found first
  // stays.
  expect(shown(systemizeEvenly(widthsOf(bars), 45, 45, undefined, new Set(breaks)))).toBe(systems);
});

test("on paper, too, a bar that is too wide has a system of its own", () => {
  const range = { firstBar: 1, lastBar: 3 };
  expect(shown(systemizeEvenly(widthsOf("bbbbb"), 12, 12, range))).toBe("1-1 2-2 3-3");
});

test("stored bar counts divide a song, those that are none count as 1", () => {
  const model: SongModel = { ...song("guitar: w\nbass: w"), systemsLayout: [2, 0, -1] };
  expect(shown(systemizeByModel(widthsOf("bbbbbbbb"), resolveSystemsLayout(model, [0, 1])))).toBe(
    "0-1 2-2 3-3 4-6 7-7",
  );
  // Three bars would end at bar 2, inside the rest, so the system runs on to bar 3.
  expect(shown(systemizeByModel(widthsOf("bbhhbb"), { counts: [], fallback: 3 }))).toBe("0-3 4-5");
});

test("a track shown alone has its own breaks and counts", () => {
  const duo = song("guitar: w | w | w | w\nbass: w | w | w | w");
  const [guitar, bass] = duo.tracks;
  const model: SongModel = {
    ...duo,
    systemBreaks: [0, 1, 4],
    tracks: [{ ...guitar!, systemBreaks: [2], defaultSystemsLayout: 4 }, bass!],
  };
  // Repeated track numbers count once. Of the song's breaks, 0 and 4 drop out, as a break needs a
  // bar on either side.
  expect([...resolveSystemBreaks(model, [0, 0, 1], 4)]).toEqual([1]);
  expect([...resolveSystemBreaks(model, [0, 0], 4)]).toEqual([2]);
  expect(resolveSystemsLayout(model, [0, 0]).fallback).toBe(4);
  expect(resolveSystemsLayout(model, [0, 1]).fallback).toBe(3);
});
