import { type BarModel, durationTicks, isBarRest, type StemDirection } from "@quavrelle/model";
import { buildBarLines, leadWidthOf } from "./bar/bar-lines.ts";
import { buildColumns, type ColumnOptions, stretchWeight } from "./bar/columns.ts";
import { avoidedRestReach, measureStaffReach, measureVerticalExtent } from "./bar/extent.ts";
import { clearOfOtherVoices } from "./bar/head-marks.ts";
import {
  courtesyWidthOf,
  measureCourtesyKeySignature,
  measureCourtesyTimeSignature,
  measureStandardPrefix,
  measureTimeSignature,
  standardPrefixLeadWidth,
  timeSignatureReach,
} from "./bar/signatures.ts";
import { bendTopsUnderBeams, headBendTops, measureBarBends } from "./bends/measure-bends.ts";
import { withArcSides } from "./links/arcs.ts";
import { measureBarConnections } from "./links/measure-connections.ts";
import { barNumberLeadWidth, measureBarNumber } from "./marks/bar-number.ts";
import { measureBarEffects } from "./marks/beat-symbols.ts";
import { measureMarks } from "./marks/marks.ts";
import { canStartSystem, underSimile } from "./marks/simile.ts";
import { measureBarSpanners } from "./marks/spanners.ts";
import { widenForTexts } from "./marks/text-room.ts";
import type { EngraveMetrics } from "./metrics.ts";
import { applyDisplacements } from "./pitch/head-columns.ts";
import { buildPercussionBeats, buildSlashBeats, slashNoteSteps, slashRhythm } from "./pitch/percussion.ts";
import { buildStaffBeats } from "./pitch/staff-beats.ts";
import { beatsFlaggedBeside, buildBeamGroups, timeSignatureTicks } from "./rhythm/beams.ts";
import { isEmptyBar, uselessRestVoices } from "./rhythm/rests.ts";
import {
  beamsOverRests,
  buildStemPlan,
  groupStemAuto,
  headsUnderBeams,
  resolveStemDirection,
} from "./rhythm/stems.ts";
import { rowBeams, rowDots, rowTuplets, type TabRow, tabRowOf } from "./rhythm/tab-row.ts";
import { buildTupletGroups } from "./rhythm/tuplets.ts";
import { drawsNoteheads, drawsOnStaves, staffGeometryOf } from "./staves.ts";
import type { StaffBarContext } from "./types/context.ts";
import {
  type BeamEdge,
  type BeamGroup,
  type MeasuredBar,
  type StaffBeat,
  type StemSource,
  staffBeatKey,
  staffBeatsByKey,
  type TickColumn,
} from "./types/measured.ts";
import { collectBarUnsupported } from "./unsupported.ts";

/**
 * Measures one bar of one staff, apart from every other bar. The result depends on the three arguments alone,
 * so the caller keeps it for as long as the bar record, the context's key and the metrics stay the same.
 */
export function measureBar(own: BarModel, context: StaffBarContext, metrics: EngraveMetrics): MeasuredBar {
  const bar = context.simileMark ? underSimile(own) : own;
  const { staffKind, lineCount, bendCarry } = context;
  const masterBar = context.masterBar.context;
  const hasNoteheads = drawsNoteheads(staffKind);
  const staff = staffGeometryOf(staffKind, lineCount, metrics);
  const barTicks = timeSignatureTicks(context.timeSignature);
  /** One sign stands in the middle of the bar in place of all its rests. */
  const isCovered = context.simileMark !== undefined || isBarRest(bar, barTicks);
  /** It is as wide as any silent bar, whatever rests an edit has left in it. */
  const emptyBarRest = isCovered && !context.simileMark;
  const tabRow = hasNoteheads ? undefined : tabRowOf(bar);

  const { staffBeats, beams, tuplets, bends, bendTops, stemPlan } = measureNotes(
    bar,
    context,
    tabRow,
    isCovered,
    metrics,
  );
  const effects = measureBarEffects(bar, context, metrics, tabRow);
  const spanners = measureBarSpanners(bar, context, metrics);
  const edges = measureEdges(context, metrics);
  const { barLines, timeSignature, barNumber, prefix, courtesy, leftPad, rightPad } = edges;

  const columnOptions: ColumnOptions = {
    barTicks,
    pickupTicks: context.pickupTicks,
    metrics,
    tiedNoteDisplay: context.tiedNoteDisplay,
    staffBeats: hasNoteheads ? staffBeatsByKey(staffBeats) : undefined,
    flaggedBeside: beatsFlaggedBeside(hasNoteheads ? beams : []),
    beamEdges: stemPlan ? beamsOverRests(bar, beams, stemPlan, metrics) : NO_BEAMS,
    uselessRests: isCovered ? new Set(bar.voices.keys()) : hiddenRests(bar, context),
    rowDots: tabRow && rowDots(tabRow),
    staff,
    isPercussion: staffKind === "percussion",
  };
  const restColumns =
    emptyBarRest || isEmptyBar(bar) ? buildColumns(WHOLE_REST_BAR, columnOptions) : undefined;
  const ownColumns = buildColumns(bar, columnOptions);
  const narrowColumns = restColumns ? shareWidth(ownColumns, widthOf(restColumns)) : ownColumns;
  const marks = measureMarks(bar, context, metrics, narrowColumns);
  const columns = widenForTexts(narrowColumns, { marks, effects, spanners }, staffKind, metrics);
  const columnWidths = Math.max(widthOf(columns), widthOf(restColumns ?? []));

  const linked = measureBarConnections(
    staffKind === "slash" ? slashRhythm(bar) : bar,
    staffKind,
    bendCarry,
    masterBar.isJumpedTo,
  );
  const links = hasNoteheads ? linked.links : withArcSides(linked.links, columns, lineCount);
  const { repeatCount } = masterBar;

  return {
    columns,
    beams,
    tuplets,
    effects,
    spanners,
    connections: { ...linked, links },
    bends,
    verticalExtent: measureVerticalExtent(
      {
        columns,
        links,
        beams,
        tuplets,
        repeatCount,
        barNumber,
        effects,
        spanners,
        marks,
        bends,
        lineCount,
        staffReach: stemPlan
          ? measureStaffReach(staffBeats, beams, stemPlan, lineCount, bendTops, links, metrics)
          : null,
        restReach: avoidedRestReach(columns, staff),
        signatureReach: timeSignatureReach(timeSignature, staff),
      },
      metrics,
    ),
    barLines,
    marks,
    timeSignature,
    repeatCount,
    barNumber,
    leftPad,
    rightPad,
    staffBeats,
    stemPlan,
    prefix,
    courtesy,
    minWidth: leftPad + metrics.marginBeforeFirstNote + columnWidths + metrics.marginAfterLastNote + rightPad,
    leadWidth: edges.leadWidth,
    courtesyWidth: edges.courtesyWidth,
    weight: stretchWeight(restColumns ?? columns, metrics),
    emptyBarRest,
    hasBarRest: emptyBarRest || (columns.length === 1 && lastsFor(columns[0]!, barTicks)),
    displayScale: bar.displayScale ?? masterBar.displayScale,
    canStartSystem: canStartSystem(own.simileMark),
    unsupported: collectBarUnsupported(bar, context),
  };
}

/** Heads, stems, beams and tuplets, and the bends over them. `bendTops` says how high those reach up to stems. */
function measureNotes(
  bar: BarModel,
  context: StaffBarContext,
  tabRow: TabRow | undefined,
  isCovered: boolean,
  metrics: EngraveMetrics,
) {
  const { staffKind, lineCount } = context;
  const hasNoteheads = drawsNoteheads(staffKind);
  const undirected = resolveStaffBeats(bar, context, metrics);
  const stemSource = hasNoteheads ? stemSourceOf(context, staffBeatsByKey(undirected)) : undefined;
  const beams = tabRow ? rowBeams(tabRow, context) : buildBeamGroups(bar, context, stemSource);
  const ownTuplets = isCovered ? [] : buildTupletGroups(bar, stemSource, !context.hideTupletBracket);
  const tuplets = tabRow ? rowTuplets(tabRow, ownTuplets) : ownTuplets;
  const staffBeats = stemSource
    ? applyDisplacements(undirected, stemDirections(bar, beams, stemSource))
    : undirected;
  const bends = measureBarBends(bar, {
    drawsBends: staffKind !== "slash",
    normalizeOffsets: !hasNoteheads,
    drawsWhammy: drawsOnStaves("tab", context),
    carry: context.bendCarry,
  });
  const bendTops = bendTopsUnderBeams(
    headBendTops(hasNoteheads ? bends : [], staffBeats, metrics),
    bar,
    beams,
  );
  const stemPlan = hasNoteheads
    ? buildStemPlan(beams, staffBeats, lineCount, metrics, {
        bendTops,
        passedHeads: headsUnderBeams(bar, beams, staffBeats),
      })
    : null;
  const clearBeats = stemPlan
    ? clearOfOtherVoices(
        staffBeats,
        bar,
        { beams, tuplets, hiddenRests: hiddenRests(bar, context) },
        stemPlan,
        staffGeometryOf(staffKind, lineCount, metrics),
        metrics,
      )
    : staffBeats;
  return { staffBeats: clearBeats, beams, tuplets, bends, bendTops, stemPlan };
}

/** What stands before the notes and behind them: bar lines, signatures, the bar's number. */
function measureEdges(context: StaffBarContext, metrics: EngraveMetrics) {
  const { staffKind, trackStaves, lineCount, clefs } = context;
  const barLines = buildBarLines(context.masterBar.context, metrics);
  const showsTimeSignature = staffKind !== "slash" || trackStaves === "slash";
  const timeSignature = showsTimeSignature ? measureTimeSignature(context) : null;
  const barNumber = measureBarNumber(context.barNumberDigits, context.barNumberDisplay, metrics);
  const prefix = clefs ? measureStandardPrefix(clefs, lineCount) : null;
  const courtesy = {
    key: clefs ? measureCourtesyKeySignature(clefs) : null,
    time: showsTimeSignature ? measureCourtesyTimeSignature(context) : null,
  };
  return {
    barLines,
    timeSignature,
    barNumber,
    prefix,
    courtesy,
    leftPad:
      (barLines.left?.width ?? 0) +
      (prefix?.width ?? 0) +
      (timeSignature ? 1 + timeSignature.width : 0) +
      barNumber.width,
    rightPad: barLines.right.width,
    leadWidth:
      leadWidthOf(barLines) + barNumberLeadWidth(barNumber) + (prefix ? standardPrefixLeadWidth(prefix) : 0),
    courtesyWidth: courtesyWidthOf(courtesy),
  };
}

function resolveStaffBeats(
  bar: BarModel,
  context: StaffBarContext,
  metrics: EngraveMetrics,
): readonly StaffBeat[] {
  const { clefs, percussion, lineCount } = context;
  if (clefs?.pitch) {
    return buildStaffBeats(bar, {
      clef: clefs.clef,
      clefOttava: clefs.clefOttava,
      accidentals: clefs.keySignature,
      isNewKey: clefs.keySignature !== clefs.previousKeySignature,
      pitch: clefs.pitch,
      graceScale: metrics.graceScale,
      bendCarry: context.bendCarry,
    });
  }
  if (percussion) return buildPercussionBeats(bar, percussion);
  return context.staffKind === "slash" ? buildSlashBeats(bar, slashNoteSteps(lineCount)) : [];
}

/** What the automatic stem directions of a staff with noteheads go by. */
function stemSourceOf(context: StaffBarContext, beats: ReadonlyMap<string, StaffBeat>): StemSource {
  return {
    middleSteps: Math.max(0, context.lineCount - 1),
    rangeOf: (voiceIndex, beatIndex) => {
      const steps = beats.get(staffBeatKey(voiceIndex, beatIndex))?.heads.map((head) => head.steps);
      return steps?.length ? { min: Math.min(...steps), max: Math.max(...steps) } : undefined;
    },
    forcedDirection: context.staffKind === "slash" ? "up" : undefined,
  };
}

/**
 * The stem direction of every beat: its beam group's or its own. Grace notes have an imported one, and point up where
 * no other voice does.
 */
function stemDirections(
  bar: BarModel,
  beams: readonly BeamGroup[],
  source: StemSource,
): (staffBeat: StaffBeat) => StemDirection {
  const beamed = new Map<string, StemDirection>();
  for (const { direction, beats } of beams) {
    for (const beat of beats) beamed.set(staffBeatKey(beat.voiceIndex, beat.beatIndex), direction);
  }
  return ({ voiceIndex, beatIndex, isGrace, graceIndex }) => {
    const beat = bar.voices[voiceIndex]!.beats[beatIndex]!;
    const step = graceIndex === 0 ? beat.grace : beat.grace?.run?.[graceIndex - 1];
    const imported = isGrace ? step?.computedBeamDirection : undefined;
    const isLoneGrace = isGrace && bar.voices.length === 1;
    return (
      imported ??
      (isLoneGrace ? "up" : undefined) ??
      beamed.get(staffBeatKey(voiceIndex, beatIndex)) ??
      resolveStemDirection(
        [beat],
        voiceIndex,
        bar.voices.length,
        groupStemAuto(source, voiceIndex, [beatIndex]),
      )
    );
  };
}

/** The voices whose rests are not drawn: among rhythm slashes all but the first. */
function hiddenRests(bar: BarModel, context: StaffBarContext): ReadonlySet<number> {
  if (context.staffKind === "slash") return new Set([...bar.voices.keys()].slice(1));
  return context.hideUselessRests && context.staffKind === "standard" ? uselessRestVoices(bar) : NO_VOICES;
}

/** Whether nothing but rests begins with the column, each as long as the bar. A whole rest fills bars of any length. */
const lastsFor = ({ cells }: TickColumn, barTicks: number): boolean =>
  cells.every(
    ({ isRest, deadSlapped, duration, dots }) =>
      isRest &&
      !deadSlapped &&
      (duration === "whole" || durationTicks(duration) * (2 - 0.5 ** dots) >= barTicks),
  );

const widthOf = (columns: readonly TickColumn[]) => columns.reduce((sum, column) => sum + column.width, 0);

/** Columns of hidden rests share a width by their time. Grace notes before them keep theirs. */
function shareWidth(columns: readonly TickColumn[], width: number): readonly TickColumn[] {
  const ticks = columns.reduce((sum, column) => sum + column.ticks, 0);
  return columns.map((column) =>
    column.isGrace ? column : { ...column, width: (width * column.ticks) / ticks },
  );
}

/** The only rest that a silent bar shows. */
const WHOLE_REST_BAR: BarModel = { voices: [{ beats: [{ duration: "whole", isRest: true, notes: [] }] }] };

const NO_VOICES: ReadonlySet<number> = new Set();
const NO_BEAMS: ReadonlyMap<string, BeamEdge> = new Map();
