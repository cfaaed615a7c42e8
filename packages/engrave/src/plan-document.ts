import { isStringsTrack, type SongModel, staffGroups, type TrackModel } from "@quavrelle/model";
import { type HeaderLayout, measureScoreHeader } from "./header.ts";
import { documentStaffSpans } from "./marks/bands.ts";
import type { MeasuredSong } from "./measure-song.ts";
import { type BarRange, type EngraveOptions, pixelsPerSpace } from "./options.ts";
import {
  type PrintSetup,
  pageShare,
  placeSystems,
  printSetupOf,
  type SystemHeights,
  type SystemPlacement,
} from "./pages.ts";
import { staffHeight, staffLineGap } from "./staves.ts";
import { accoladeWidth, resolveBrackets, resolveStaffGroups, resolveTrackNames } from "./system/brackets.ts";
import {
  resolveSystemBreaks,
  resolveSystemsLayout,
  systemize,
  systemizeByModel,
  systemizeEvenly,
  systemizeHorizontal,
} from "./system/division.ts";
import {
  clipMultiRest,
  countUncollapsedMultiBarRest,
  isHiddenByMultiRest,
  resolveMultiRest,
} from "./system/multi-rest.ts";
import { systemHeights } from "./system/staves.ts";
import { barBodyWidth, barCourtesyWidth, shownBars, stackBars } from "./system/widths.ts";
import type { BarStack, BarWidth, LayoutInput, NormalizedScore, SystemPlan } from "./types/aligned.ts";
import type { EngraveStaff, StaffKind } from "./types/context.ts";
import { UnsupportedCollector } from "./unsupported.ts";

/**
 * Plans a document. What is printed has the largest size that leaves little of its pages empty or, where each page
 * holds a single system, that takes the fewest pages: the players turn each of them. With `keepsScale` it gets smaller
 * only where a page would hold nothing but the header.
 */
export function planDocument(
  song: SongModel,
  options: EngraveOptions,
  score: NormalizedScore,
  measured: MeasuredSong,
  previousStacks: readonly BarStack[],
  range: BarRange | undefined,
): DocumentPlan {
  const input = layoutInputOf(score, measured, previousStacks, options, song.masterBars.length, range);
  // A system is as high at any size, in staff spaces.
  const heights = new Map<string, SystemHeights>();
  const heightsOf = (system: SystemPlan): SystemHeights => {
    const key = `${system.firstBar}:${system.lastBar}`;
    const known = heights.get(key) ?? systemHeights(input, shownBars(input, system));
    heights.set(key, known);
    return known;
  };
  const planAt = (scale: number) => planAtScale(song, { ...options, scale }, input, range, heightsOf);
  const full = planAt(options.scale);
  if (pageCountOf(full) < 2 || (options.keepsScale && !isHeaderAlone(full))) return full;
  const smaller = SMALLER.map((size) => size * full.options.scale)
    .filter((scale) => scale >= LEAST_SCALE || isHeaderAlone(full))
    .map(planAt);
  const plans = [full, ...smaller];
  if (options.keepsScale) return plans.find((plan) => !isHeaderAlone(plan)) ?? full;
  const isSystemAlone = full.plans.length === pageCountOf(full);
  const costOf = isSystemAlone ? pageCountOf : paperOf;
  const least = Math.min(...plans.map(costOf));
  return plans.find((plan) => costOf(plan) <= (isSystemAlone ? 1 : SPARE) * least) ?? full;
}

/** What holds for a whole document before its systems are laid. */
export interface DocumentPlan {
  /** Those given, but for the size of what is printed. */
  readonly options: EngraveOptions;
  readonly input: LayoutInput;
  readonly plans: readonly SystemPlan[];
  readonly header: HeaderLayout;
  /** Staff spaces between the margins. */
  readonly contentWidth: number;
  readonly pages: { readonly setup: PrintSetup; readonly placements: readonly SystemPlacement[] } | undefined;
}

/** What is printed gets smaller until every system fits on a page. */
function planAtScale(
  song: SongModel,
  options: EngraveOptions,
  inputAtAnySize: LayoutInput,
  range: BarRange | undefined,
  heightsOf: (system: SystemPlan) => SystemHeights,
): DocumentPlan {
  const { metrics, width } = options;
  const input = { ...inputAtAnySize, pxPerSpace: pixelsPerSpace(options) };
  const plans = planSystems(song, options, input, range);
  const contentWidth = width / input.pxPerSpace - 2 * metrics.pageMargin;
  const header = measureScoreHeader(
    song,
    metrics,
    contentWidth,
    options.includeScoreHeaderText ?? true,
    input.visibleTracks,
    isPart(song, options, input.visibleTracks),
  );
  const plan = { options, input, plans, header, contentWidth };
  const setup = printSetupOf(song, options, plans.length, contentWidth);
  if (!setup) return { ...plan, pages: undefined };

  const heights = plans.map(heightsOf);
  const share = pageShare(setup.geometry, heights);
  if (share < 1) {
    const smaller = { ...options, scale: options.scale * share };
    return planAtScale(song, smaller, inputAtAnySize, range, heightsOf);
  }
  return { ...plan, pages: { setup, placements: placeSystems(setup.geometry, header.height, heights) } };
}

/**
 * The paper that a plan takes, measured in its own staff spaces. The music takes the same number of them at any size,
 * so what is more is left empty. A page for nothing but the header is never right.
 */
const paperOf = (plan: DocumentPlan): number =>
  isHeaderAlone(plan) ? Number.POSITIVE_INFINITY : pageCountOf(plan) / plan.options.scale ** 2;

const isHeaderAlone = ({ pages }: DocumentPlan): boolean => (pages?.placements[0]?.page ?? 0) > 0;

const pageCountOf = ({ pages }: DocumentPlan): number => (pages?.placements.at(-1)?.page ?? -1) + 1;

/** Staves 5 mm high. No song gets smaller only to save paper. */
const LEAST_SCALE = 0.79;

/** The parts of its size at which a song may be printed instead. */
const SMALLER = [0.95, 0.9, 0.85, LEAST_SCALE];

/** How much more paper than needed a larger print may take. */
const SPARE = 1.07;

/** Which bars stand together in a system. */
function planSystems(
  song: SongModel,
  options: EngraveOptions,
  input: LayoutInput,
  range: BarRange | undefined,
): readonly SystemPlan[] {
  if (input.horizontal) return systemizeHorizontal(song.masterBars.length, range);
  const isPrinted = options.layoutMode === "print";
  const widths = barWidths(input, isPrinted);
  const { visibleTracks, trackNames } = input;
  if (options.systemsLayoutMode === "model") {
    return systemizeByModel(widths, resolveSystemsLayout(song, visibleTracks), range);
  }
  const width = input.width / input.pxPerSpace - 2 * input.metrics.pageMargin - input.accoladeWidth;
  return (isPrinted ? systemizeEvenly : systemize)(
    widths,
    width - trackNames.firstSystemWidth,
    width - trackNames.otherSystemsWidth,
    range,
    resolveSystemBreaks(song, visibleTracks, song.masterBars.length),
  );
}

/** What the bars need. On the screen, where systems are filled one after the other, no bar may be too uneven. */
function barWidths(input: LayoutInput, isPrinted: boolean): BarWidth[] {
  return input.stacks.map((stack, bar) => {
    if (isHiddenByMultiRest(input.multiRest, bar)) {
      return { body: 0, wished: 0, lead: 0, courtesy: 0, canStartSystem: false, hidden: true };
    }
    const body = barBodyWidth(input, bar);
    return {
      body: isPrinted ? body : Math.max(body, stack.bearableWidth),
      wished: stack.wishedWidth,
      lead: stack.leadWidth,
      courtesy: barCourtesyWidth(input, bar) + barBodyWidth(input, bar, null) - body,
      canStartSystem: stack.canStartSystem,
      hidden: false,
    };
  });
}

/** Everything of the layout that holds for all systems alike. */
function layoutInputOf(
  score: NormalizedScore,
  { lanes, changedBars }: MeasuredSong,
  previousStacks: readonly BarStack[],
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
    stacks: stackBars({ measurements, staffKinds, metrics }, barCount, previousStacks, changedBars),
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

/** Reduces a song to the staves that will be drawn, and makes the plans that hold for all its systems. */
export function normalize(song: SongModel, options: EngraveOptions): NormalizedScore {
  const collector = new UnsupportedCollector();
  const staves = selectTrackIndexes(song, options).flatMap((index) =>
    stavesOf(song.tracks[index]!, index, collector),
  );
  for (const masterBar of song.masterBars) if (masterBar.tripletFeel) collector.add("triplet-feel");
  const multiRest = resolveMultiRest(song, staves);
  countUncollapsedMultiBarRest(song, staves, multiRest, collector);
  const groups = resolveStaffGroups(staves);
  const shownTracks = staves.map((staff) => staff.trackIndex);
  return {
    staves,
    brackets: resolveBrackets(groups, song.bracketExtendMode ?? "groupStaves"),
    trackNames: resolveTrackNames(song, isPart(song, options, shownTracks) ? [] : groups, options.metrics),
    multiRest,
    unsupported: collector.toItems(),
  };
}

/**
 * Whether one instrument is printed apart from the others. Its name then stands above the music: few have room beside a
 * single staff.
 */
function isPart(song: SongModel, { layoutMode }: EngraveOptions, shownTracks: readonly number[]): boolean {
  const groups = staffGroups(song);
  const shown = groups.filter((group) => group.some((index) => shownTracks.includes(index)));
  const isNamed = song.singleTrackTrackNamePolicy !== "hidden";
  return layoutMode === "print" && isNamed && shown.length === 1 && groups.length > 1;
}

function stavesOf(track: TrackModel, trackIndex: number, collector: UnsupportedCollector): EngraveStaff[] {
  const staff = (kind: StaffKind, lineCount: number): EngraveStaff => ({
    trackIndex,
    track,
    kind,
    lineCount,
  });
  const showsNotation = track.showStandardNotation !== false;
  const notationLines = track.standardNotationLineCount ?? DEFAULT_LINE_COUNT;
  if (track.isPercussion) {
    if (showsNotation) return [staff("percussion", notationLines)];
    collector.add("percussion-hidden");
    return [];
  }
  if (track.showNumbered) collector.add("numbered-notation");
  const hasStrings = isStringsTrack(track);
  const staves: EngraveStaff[] = [];
  if (track.showSlash) staves.push(staff("slash", DEFAULT_LINE_COUNT));
  if (showsNotation) staves.push(staff("standard", notationLines));
  if (hasStrings && track.showTablature !== false) staves.push(staff("tab", track.tuning!.length));
  if (staves.length === 0) collector.add(hasStrings ? "tablature-hidden" : "pitched-staff");
  return staves;
}

/** The tracks to engrave, in the order asked for. */
function selectTrackIndexes(
  song: SongModel,
  options: Pick<EngraveOptions, "visibleTracks">,
): readonly number[] {
  if (options.visibleTracks) return options.visibleTracks.filter((index) => song.tracks[index]);
  return [...song.tracks.keys()].filter((index) => song.tracks[index]!.isVisibleOnMultiTrack !== false);
}

const DEFAULT_LINE_COUNT = 5;
