import { type SongModel, trackColorOf } from "@quavrelle/model";
import { createPrimitiveList } from "@quavrelle/paint";
import { assemble, type PlacedHeader } from "./assemble.ts";
import { canStartSystem } from "./effects/simile.ts";
import { emitSystem } from "./emit-system.ts";
import { emitScoreHeader, measureScoreHeader } from "./header.ts";
import { hitSystem, translateHitSystem } from "./hit-index.ts";
import { systemConnectionKey } from "./links/system-links.ts";
import { measureSong } from "./measure-song.ts";
import { type EngraveOptions, pixelsPerSpace } from "./options.ts";
import { emitPages, firstCursor, placeSystem, printSetupOf, type SystemPlacement } from "./pages.ts";
import { isSameList } from "./same-list.ts";
import { staffHeight, staffLineGap } from "./staff-kinds.ts";
import { alignSystem } from "./system/align.ts";
import { documentStaffSpans } from "./system/bands.ts";
import { barBodyWidth, barCourtesyWidth, barOnStaves, widest } from "./system/bar-widths.ts";
import { accoladeWidth } from "./system/brackets.ts";
import { clipMultiRest, isHiddenByMultiRest } from "./system/multi-rest.ts";
import { normalize } from "./system/normalize.ts";
import { systemSpannerKey } from "./system/system-spans.ts";
import {
  resolveSystemBreaks,
  resolveSystemsLayout,
  systemize,
  systemizeByModel,
  systemizeHorizontal,
} from "./system/systemize.ts";
import type { LayoutInput } from "./types/aligned.ts";
import type { MeasuredBar } from "./types/measured-bar.ts";
import type { BarRange, BarWidth, NormalizedScore, SystemPlan } from "./types/plans.ts";
import type {
  EngraveResult,
  EngraveSession,
  MeasurementStore,
  StaffLane,
  SystemCacheEntry,
} from "./types/session.ts";
import type { UnsupportedItem } from "./types/unsupported.ts";
import {
  foldStaffUnsupported,
  mergeUnsupported,
  stampLocations,
  UnsupportedCollector,
} from "./unsupported.ts";

/** The asked-for bars; undefined for the whole song. Throws when they are not bars of it. */
export function resolveBarRange(
  options: Pick<EngraveOptions, "barRange">,
  barCount: number,
): BarRange | undefined {
  if (!options.barRange) return undefined;
  const { firstBar, lastBar } = options.barRange;
  const range = `${firstBar}..${lastBar}`;
  if (!Number.isInteger(firstBar) || !Number.isInteger(lastBar)) {
    throw new Error(`engrave: barRange は整数の小節 index(0 始まり)である(受け取った値: ${range})`);
  }
  if (firstBar > lastBar) throw new Error(`engrave: barRange が逆転している(${range})`);
  if (firstBar < 0 || lastBar >= barCount) {
    throw new Error(`engrave: barRange が譜面の外を指している(${range} / 小節数 ${barCount})`);
  }
  return { firstBar, lastBar };
}

/** Everything of the layout that holds for all systems alike. */
function layoutInputOf(
  score: NormalizedScore,
  lanes: readonly StaffLane[],
  options: EngraveOptions,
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
    const measured = barOnStaves(input, bar);
    const body = barBodyWidth(input, bar);
    return {
      body,
      lead: widest(measured, ({ leadWidth }) => leadWidth),
      courtesy: barCourtesyWidth(input, bar) + barBodyWidth(input, bar, null) - body,
      canStartSystem: lanes.every((lane) => canStartSystem(lane.bars[bar]?.simileMark)),
      hidden: false,
    };
  });
}

function planSystems(
  song: SongModel,
  options: EngraveOptions,
  lanes: readonly StaffLane[],
  input: LayoutInput,
  range: BarRange | undefined,
): readonly SystemPlan[] {
  const widths = barWidths(song, lanes, input);
  const { visibleTracks, trackNames } = input;
  if (input.horizontal) return systemizeHorizontal(widths, range);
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
const layoutKeyOf = (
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

/** The measured bars that a system is made of: staff by staff, bar by bar. */
const systemInputs = (input: LayoutInput, { firstBar, lastBar }: SystemPlan): readonly MeasuredBar[] =>
  input.measurements.flatMap((staff) => staff.slice(firstBar, lastBar + 1));

/** A system moved down the document. Its drawing counts from its own top and stays. */
function shiftSystem(entry: SystemCacheEntry, top: number, pxPerSpace: number): SystemCacheEntry {
  return entry.top === top ? entry : { ...entry, top, aligned: { ...entry.aligned, y: top * pxPerSpace } };
}

function unsupportedOfBars(
  lanes: readonly StaffLane[],
  range: BarRange | undefined,
): readonly (readonly UnsupportedItem[])[] {
  const byBar = new Map<string, readonly UnsupportedItem[]>();
  for (const { trackIndex, measurements } of lanes) {
    for (const [bar, { unsupported }] of measurements.entries()) {
      if (unsupported.length === 0 || (range && (bar < range.firstBar || bar > range.lastBar))) continue;
      const key = `${trackIndex}:${bar}`;
      const items = stampLocations(unsupported, trackIndex, bar);
      byBar.set(key, foldStaffUnsupported(byBar.get(key), items));
    }
  }
  return [...byBar.values()];
}

function unsupportedOfLayout(
  systems: readonly SystemCacheEntry[],
  trackIndex: number,
): readonly UnsupportedItem[] {
  const collector = new UnsupportedCollector();
  for (const { aligned } of systems) {
    for (const barIndex of aligned.unhonoredDisplayScaleBars) {
      collector.add("bar-display-scale", { trackIndex, barIndex, voiceIndex: 0, beatIndex: 0 });
    }
  }
  return collector.toItems();
}

/**
 * Turns a song into a laid-out score. The result depends on song and options alone; the session of the previous
 * call only saves the work that an edit did not undo. Errors begin with "engrave: ".
 */
export function engrave(
  song: SongModel,
  options: EngraveOptions,
  previousSession?: EngraveSession,
): EngraveResult {
  const { metrics } = options;
  const barCount = song.masterBars.length;
  const range = resolveBarRange(options, barCount);
  const metricsKey = JSON.stringify(metrics);
  const measured = previousSession?.metricsKey === metricsKey ? previousSession : undefined;
  const store: MeasurementStore = measured?.store ?? new WeakMap();

  const score = normalize(song, options);
  const { lanes, measuredBars, reusedBars } = measureSong(
    song,
    options,
    score.staves,
    measured?.lanes ?? [],
    store,
  );
  const input = layoutInputOf(score, lanes, options, range);
  const { pxPerSpace, measurements } = input;
  const plans = planSystems(song, options, lanes, input, range);
  const extendBarLines = song.extendBarLines === true;
  const layoutKey = layoutKeyOf(metricsKey, options, input, extendBarLines, range);
  const previousSystems = previousSession?.layoutKey === layoutKey ? previousSession.systems : undefined;

  const contentWidth = options.width / pxPerSpace - 2 * metrics.pageMargin;
  const header = measureScoreHeader(
    song,
    metrics,
    contentWidth,
    options.includeScoreHeaderText ?? true,
    input.visibleTracks,
  );
  const print = printSetupOf(song, options, plans.length, contentWidth);
  let cursor = print && firstCursor(print.geometry, header.height);
  let top = cursor?.top ?? metrics.pageMargin + header.height;

  const systems = new Map<string, SystemCacheEntry>();
  const placements: SystemPlacement[] = [];
  let reusedSystems = 0;
  for (const [index, plan] of plans.entries()) {
    const { firstBar, lastBar } = plan;
    const key = `${firstBar}:${lastBar}`;
    const inputs = systemInputs(input, plan);
    const spannerKey = systemSpannerKey(measurements, firstBar, lastBar);
    const connectionKey = systemConnectionKey(measurements, firstBar, lastBar);
    const known = previousSystems?.get(key);
    let entry: SystemCacheEntry;
    if (
      known?.spannerKey === spannerKey &&
      known.connectionKey === connectionKey &&
      isSameList(known.inputs, inputs)
    ) {
      entry = known;
      reusedSystems += 1;
    } else {
      const { system: aligned, heightSp } = alignSystem(input, plan, top, index);
      const emitted = emitSystem(aligned, metrics, pxPerSpace, extendBarLines);
      const hit = hitSystem(aligned);
      entry = { top, heightSp, inputs, spannerKey, connectionKey, aligned, emitted, hit };
    }
    if (print && cursor) {
      const { placement, next } = placeSystem(print.geometry, cursor, entry.heightSp);
      placements.push(placement);
      cursor = next;
      systems.set(key, shiftSystem(entry, placement.top, pxPerSpace));
      top = next.top;
    } else {
      systems.set(key, shiftSystem(entry, top, pxPerSpace));
      top += entry.heightSp + metrics.systemGap;
    }
  }

  const entries = [...systems.values()];
  const margin = metrics.pageMargin * pxPerSpace;
  const headerPrimitives = entries[0]
    ? emitScoreHeader({
        layout: header,
        left: margin,
        right: options.width - margin,
        top: margin - entries[0].aligned.y,
        metrics,
        pxPerSpace,
      })
    : [];
  const placedHeader: PlacedHeader | undefined =
    headerPrimitives.length > 0
      ? { primitives: headerPrimitives, y: margin, height: header.height * pxPerSpace }
      : undefined;
  const pages = print ? emitPages(song, options, print, placements, contentWidth) : [];
  const assembled = assemble(entries, song.tracks.length, barCount, placedHeader, pages, pxPerSpace);

  const lastSystem = entries.at(-1)?.aligned;
  const rightEdges = entries.map(({ aligned }) => {
    const bar = aligned.bars.at(-1);
    return bar ? bar.x + bar.width : margin;
  });
  const documentSize = {
    width: input.horizontal ? Math.max(margin, ...rightEdges) + margin : options.width,
    height:
      print && pages.length > 0
        ? pages.length * print.pageHeight
        : (lastSystem ? lastSystem.y + lastSystem.height : margin) + margin,
  };

  return {
    document: {
      documentSize,
      systems: assembled.systems,
      pages: assembled.pages,
      primitives: createPrimitiveList(assembled.segments),
      addressIndex: assembled.addressIndex,
      hitIndex: { systems: entries.map(({ hit, aligned }) => translateHitSystem(hit, aligned.y)) },
      palette: score.staves.flatMap(({ track }) => trackColorOf(track) ?? []),
      version: 1,
    },
    session: {
      stats: {
        measuredBars,
        reusedBars,
        alignedSystems: plans.length - reusedSystems,
        reusedSystems,
      },
      metricsKey,
      store,
      lanes,
      layoutKey,
      systems,
    },
    unsupported: mergeUnsupported([
      score.unsupported,
      ...unsupportedOfBars(lanes, range),
      unsupportedOfLayout(entries, input.visibleTracks[0] ?? 0),
    ]),
  };
}
