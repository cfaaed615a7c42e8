/*
 * Plans the reads that cover a range of bars: the bar data, the ASCII tab and the request for a
 * score image. The first two share `planRange`, which demands a track and both ends; the image may
 * leave out any of them. Arguments are checked at once, while the song is read when the plan runs.
 */
import { isNumberInRange } from "@quavrelle/model";
import { renderAsciiTab } from "../reading/ascii-tab.ts";
import { barRangePayload } from "../reading/bar-range.ts";
import type { BarRange } from "../reading/range.ts";
import { MAX_BARS, scoreImageRequestPayload } from "../reading/score-image.ts";
import { readIndex } from "./arguments.ts";
import { invalidArgs, type Planner, read, type ToolPlan } from "./plan.ts";

const REVERSED_TEXT = "fromBar must be <= toBar";

/**
 * Must stand above the planners made with it, since they call it while the module loads.
 */
const planRange =
  (plan: (range: BarRange) => ToolPlan): Planner =>
  (args) => {
    const trackIndex = readIndex(args.trackIndex);
    const fromBar = readIndex(args.fromBar);
    const toBar = readIndex(args.toBar);
    if (trackIndex === undefined || fromBar === undefined || toBar === undefined)
      return invalidArgs("trackIndex / fromBar / toBar must be integers >= 0");
    if (fromBar > toBar) return invalidArgs(REVERSED_TEXT);
    // The ends are inclusive, so equal ends make one bar and a difference of `MAX_BARS` is already
    // too long.
    if (toBar - fromBar >= MAX_BARS)
      return invalidArgs(`at most ${MAX_BARS} bars per call; split the range into several calls`);
    return plan({ trackIndex, fromBar, toBar });
  };

export const planGetBarRange = planRange((range) => read(({ model }) => barRangePayload(model, range)));

export const planReadSongAscii = planRange((range) =>
  read(({ model }) => ({ text: renderAsciiTab(model, range) })),
);

export const planReadScoreImageRequest: Planner = (args) => {
  // Null counts as not given.
  const [track, from, to] = [
    args.trackIndex ?? undefined,
    args.fromBar ?? undefined,
    args.toBar ?? undefined,
  ];
  const trackIndex = readIndex(track);
  const fromBar = readIndex(from);
  const toBar = readIndex(to);
  const scale = args.scale ?? 1;
  // A bad value reads as undefined and so differs from what was sent; one left out is undefined on
  // both sides and passes.
  if (trackIndex !== track) return invalidArgs("trackIndex must be an integer >= 0");
  if (!isNumberInRange(scale, 0.5, 2)) return invalidArgs("scale must be a number between 0.5 and 2");
  if (fromBar !== from || toBar !== to) return invalidArgs("fromBar / toBar must be integers >= 0");
  if (toBar !== undefined && (fromBar ?? 0) > toBar) return invalidArgs(REVERSED_TEXT);
  // With no start given, the length is measured from bar 0, yet `fromBar` is passed on as
  // undefined.
  if (toBar !== undefined && toBar - (fromBar ?? 0) >= MAX_BARS)
    return invalidArgs(`at most ${MAX_BARS} bars per image; split the range into several calls`);
  return read(({ model }) => scoreImageRequestPayload(model, { trackIndex, fromBar, toBar, scale }));
};
