import type { SongModel } from "@quavrelle/model";
import { canStartSystem } from "./effects/simile.ts";
import { type EngraveOptions, pixelsPerSpace } from "./options.ts";
import { staffHeight, staffLineGap } from "./staff-kinds.ts";
import { documentStaffSpans } from "./system/bands.ts";
import { stackBars } from "./system/bar-stack.ts";
import { barBodyWidth, barCourtesyWidth } from "./system/bar-widths.ts";
import { accoladeWidth } from "./system/brackets.ts";
import { clipMultiRest, isHiddenByMultiRest } from "./system/multi-rest.ts";
import {
  resolveSystemBreaks,
  resolveSystemsLayout,
  systemize,
  systemizeByModel,
  systemizeHorizontal,
} from "./system/systemize.ts";
import type { LayoutInput } from "./types/aligned.ts";
import type { BarRange, BarWidth, NormalizedScore, SystemPlan } from "./types/plans.ts";
import type { StaffLane } from "./types/session.ts";

/** Everything of the layout that holds for all systems alike. */
export function layoutInputOf(
  score: NormalizedScore,
  lanes: readonly StaffLane[],
  options: EngraveOptions,
  barCount: number,
  range: BarRange | undefined,
): LayoutInput {
  const { staves, brackets, trackNames, multiRest } = score;
  const { metrics, width } = options;
  const measurements = lanes.map((lane) => lane.measurements);
  const lineCounts = staves.map((staff) => staff.lineCount);
  const staffKinds = staves.map((staff) => staff.kind);
  const spans = brackets.some((bracket) => bracket.isBrace)
    ? documentStaffSpans(measurements, lineCounts, staffKinds, metrics)
    : staves.map(({ lineCount, kind }) => ({
        height: staffHeight(lineCount, staffLineGap(kind, metrics)),
        above: 0,
        below: 0,
      }));
  return {
    measurements,
    stacks: stackBars({ measurements, staffKinds, metrics }, barCount),
    visibleTracks: staves.map((staff) => staff.trackIndex),
    lineCounts,
    staffKinds,
    brackets,
    accoladeWidth: accoladeWidth(brackets, spans, metrics),
    trackNames,
    multiRest: range ? clipMultiRest(multiRest, range) : multiRest,
    metrics,
    pxPerSpace: pixelsPerSpace(options),
    width,
    horizontal: options.layoutMode === "horizontal",
  };
}

function barWidths(song: SongModel, lanes: readonly StaffLane[], input: LayoutInput): BarWidth[] {
  return song.masterBars.map((_, bar) => {
    if (isHiddenByMultiRest(input.multiRest, bar)) {
      return { body: 0, lead: 0, courtesy: 0, canStartSystem: false, hidden: true };
    }
    const body = barBodyWidth(input, bar);
    return {
      body,
      lead: input.stacks[bar]!.leadWidth,
      courtesy: barCourtesyWidth(input, bar) + barBodyWidth(input, bar, null) - body,
      canStartSystem: lanes.every((lane) => canStartSystem(lane.bars[bar]?.simileMark)),
      hidden: false,
    };
  });
}

/** Which bars stand together in a system. */
export function planSystems(
  song: SongModel,
  options: EngraveOptions,
  lanes: readonly StaffLane[],
  input: LayoutInput,
  range: BarRange | undefined,
): readonly SystemPlan[] {
  if (input.horizontal) return systemizeHorizontal(song.masterBars.length, range);
  const widths = barWidths(song, lanes, input);
  const { visibleTracks, trackNames } = input;
  if (options.systemsLayoutMode === "model") {
    return systemizeByModel(widths, resolveSystemsLayout(song, visibleTracks), range);
  }
  const width = input.width / input.pxPerSpace - 2 * input.metrics.pageMargin - input.accoladeWidth;
  return systemize(
    widths,
    width - trackNames.firstSystemWidth,
    width - trackNames.otherSystemsWidth,
    range,
    resolveSystemBreaks(song, visibleTracks, song.masterBars.length),
  );
}

/**
 * All that decides how systems are laid out, apart from what their bars hold. Names and brackets stand in it in
 * full: others of the same width look different.
 */
export const layoutKeyOf = (
  metricsKey: string,
  options: EngraveOptions,
  input: LayoutInput,
  extendBarLines: boolean,
  range: BarRange | undefined,
): string =>
  JSON.stringify([
    metricsKey,
    options.width,
    options.scale,
    options.layoutMode,
    input.visibleTracks,
    input.lineCounts,
    input.staffKinds,
    input.accoladeWidth,
    input.brackets,
    input.trackNames,
    input.multiRest.groups,
    extendBarLines,
    range ?? null,
  ]);
