import { isSameList, isSameValue, LINK_REACH_BARS } from "@quavrelle/model";
import { inPlace, movePrimitive, type Primitive, type PrimitiveSegment } from "@quavrelle/paint";
import {
  type BarLineSpan,
  emitLeftBarLine,
  emitRightBarLine,
  emitSystemBarLines,
  type Following,
  STAFF_OVERLAP,
} from "./bar/bar-lines.ts";
import { emitStaffBar } from "./emit-staff-bar.ts";
import { bandOffset } from "./marks/bands.ts";
import { emitBarNumbers } from "./marks/bar-number.ts";
import { emitTexts } from "./marks/texts.ts";
import type { EngraveMetrics } from "./metrics.ts";
import { barLineReach, emitStaffLines, staffBottomOf } from "./staves.ts";
import { emitBrackets, emitTrackNames, upperHook } from "./system/brackets.ts";
import { emitCrossings } from "./system/crossings.ts";
import type {
  AlignedBar,
  AlignedStaff,
  AlignedSystem,
  PlacedBar,
  StaffBarLayout,
  StaffFrame,
  SystemFrame,
} from "./types/aligned.ts";
import {
  ABOVE_BANDS,
  type BandHeights,
  BELOW_BANDS,
  type PackedBands,
  type VerticalExtent,
} from "./types/marks.ts";
import type { MeasuredBar } from "./types/measured.ts";

/**
 * Draws its system when someone asks for it: most of a long song is never in sight. No closure, which would hold the
 * engraving before.
 */
export class SystemDrawing {
  readonly #system: AlignedSystem;
  readonly #metrics: EngraveMetrics;
  readonly #pxPerSpace: number;
  readonly #extendBarLines: boolean;
  #drawn: DrawnSystem | undefined;

  /** `previous` is the drawing of the same bars in the last engraving, if that had the same layout. */
  constructor(
    system: AlignedSystem,
    metrics: EngraveMetrics,
    pxPerSpace: number,
    extendBarLines: boolean,
    previous: SystemDrawing | undefined,
  ) {
    this.#system = system;
    this.#metrics = metrics;
    this.#pxPerSpace = pxPerSpace;
    this.#extendBarLines = extendBarLines;
    if (previous) this.#drawn = previous.#drawn;
  }

  /** In painting order. What looks as it did before keeps its lists. */
  get segments(): readonly PrimitiveSegment[] {
    if (this.#drawn?.system !== this.#system) {
      this.#drawn = emitSystem(
        this.#system,
        this.#metrics,
        this.#pxPerSpace,
        this.#extendBarLines,
        this.#drawn,
      );
    }
    return this.#drawn.segments;
  }
}

/** A system as it was drawn. */
interface DrawnSystem {
  readonly system: AlignedSystem;
  /** Brackets, names and the line at its head. */
  readonly beneath: readonly PrimitiveSegment[];
  readonly barNumbers: PrimitiveSegment | undefined;
  readonly staves: readonly DrawnStaff[];
  readonly segments: readonly PrimitiveSegment[];
}

/** One staff of a system. It stands at 0, and so does each of its bars. */
interface DrawnStaff {
  readonly frame: StaffFrame;
  readonly bars: readonly (readonly Primitive[])[];
  readonly connections: readonly Primitive[];
  /** Everything else that crosses its bars. */
  readonly crossings: readonly Primitive[];
  readonly texts: readonly Primitive[];
}

/** Draws an aligned system, from what lies beneath to what lies on top. `last` is how its bars were drawn before. */
function emitSystem(
  system: AlignedSystem,
  metrics: EngraveMetrics,
  pxPerSpace: number,
  extendBarLines: boolean,
  last: DrawnSystem | undefined,
): DrawnSystem {
  const { staves, bars } = system;
  const lastBar = bars.at(-1);
  const frame: SystemFrame = {
    systemLeft: bars[0]?.x ?? 0,
    systemRight: lastBar ? lastBar.x + lastBar.width : 0,
    metrics,
    pxPerSpace,
  };
  const hasSamePlaces = last !== undefined && isLaidAlike(system, last.system);
  const drawn = staves.map((_, index): DrawnStaff => {
    const known = last?.staves[index];
    const staffFrame = staffFrameOf(staves, index, metrics, pxPerSpace, extendBarLines, known?.frame);
    const looksTheSame =
      hasSamePlaces && known?.frame === staffFrame && isSameOnStaff(system, last.system, index);
    return looksTheSame ? known : drawStaff(system, staffFrame, frame);
  });

  // Names take the room that the whole system gives them.
  const standsStill =
    hasSamePlaces &&
    system.height === last.system.height &&
    staves.every(({ top }, index) => top === last.system.staves[index]!.top);
  const beneath = standsStill
    ? last.beneath
    : [
        ...emitBrackets(system.brackets, metrics, pxPerSpace),
        ...emitTrackNames(system.trackNames),
        ...(extendBarLines ? [] : emitSystemBarLines(staves, frame.systemLeft, metrics, pxPerSpace)),
      ].map(byItself);
  const barNumbers =
    standsStill && drawn[0] === last.staves[0]
      ? last.barNumbers
      : staves[0] &&
        inPlace(
          emitBarNumbers(
            bars,
            staves[0],
            upperHook(system.brackets, staves[0], pxPerSpace),
            metrics,
            pxPerSpace,
          ),
        );

  const segments = [...beneath];
  for (const [index, { x }] of bars.entries()) {
    for (const [staff, own] of drawn.entries()) {
      segments.push({ primitives: own.bars[index]!, x, y: staves[staff]!.top });
    }
  }
  if (barNumbers) segments.push(barNumbers);
  for (const layer of ["connections", "crossings", "texts"] as const) {
    for (const [staff, { [layer]: primitives }] of drawn.entries()) {
      if (primitives.length > 0) segments.push({ primitives, x: 0, y: staves[staff]!.top });
    }
  }
  return { system, beneath, barNumbers, staves: drawn, segments };
}

/**
 * A list of its own, counted from where it stands: whoever paints a part of the system passes over what lies elsewhere,
 * and knows again what has only moved.
 */
const byItself = (primitive: Primitive): PrimitiveSegment =>
  "y" in primitive
    ? { primitives: [movePrimitive(primitive, 0, -primitive.y)], x: 0, y: primitive.y }
    : inPlace([primitive]);

/** Whether the same bars stand in the same places, between the same lines. */
const isLaidAlike = (a: AlignedSystem, b: AlignedSystem): boolean =>
  a.textsRight === b.textsRight &&
  a.bars.length === b.bars.length &&
  a.bars.every((bar, index) => isSamePlace(bar, b.bars[index]!));

const isSamePlace = (a: PlacedBar, b: PlacedBar): boolean =>
  a === b ||
  (a.x === b.x &&
    a.width === b.width &&
    a.contentX === b.contentX &&
    a.contentWidth === b.contentWidth &&
    a.middleX === b.middleX &&
    a.repeatWidth === b.repeatWidth &&
    a.restBars === b.restBars &&
    isSameValue(a.ornaments, b.ornaments));

/** Whether a staff shows the same in two systems that are laid out alike. */
const isSameOnStaff = (a: AlignedSystem, b: AlignedSystem, staff: number): boolean =>
  isSameList(a.nearby[staff], b.nearby[staff]) &&
  a.bars.every((bar, index) => {
    const other = b.bars[index]!;
    return (
      bar === other ||
      showsOnlyRest(measuredOn(a, staff, bar)) ||
      hasSameColumns(bar.origin.staffAt(staff), other.origin.staffAt(staff))
    );
  });

const measuredOn = (
  { nearby, firstBar }: AlignedSystem,
  staff: number,
  { barIndex }: PlacedBar,
): MeasuredBar => nearby[staff]![barIndex - firstBar + LINK_REACH_BARS]!;

/** Whether there is nothing in a bar but the rest in its middle, which stays there wherever other staves have notes. */
const showsOnlyRest = ({ emptyBarRest, columns, marks, effects, spanners, bends }: MeasuredBar): boolean =>
  emptyBarRest &&
  marks.length + effects.bands.length + effects.marks.length + spanners.spans.length + bends.length === 0 &&
  !columns.some(({ isGrace }) => isGrace);

const hasSameColumns = (a: StaffBarLayout, b: StaffBarLayout): boolean =>
  a.columns.every(({ x, width }, index) => x === b.columns[index]!.x && width === b.columns[index]!.width);

/** What all bars of a staff are drawn with: the same record as last time where it says the same, since staves are compared by it. */
function staffFrameOf(
  staves: readonly AlignedStaff[],
  staffIndex: number,
  metrics: EngraveMetrics,
  pxPerSpace: number,
  extendBarLines: boolean,
  known: StaffFrame | undefined,
): StaffFrame {
  const staff = staves[staffIndex]!;
  const next = extendBarLines ? staves[staffIndex + 1] : undefined;
  const frame: StaffFrame = {
    staff: { ...staff, top: 0 },
    staffIndex,
    isFirstStaff: staffIndex === 0,
    barLineEnd: (next ? next.top + STAFF_OVERLAP * pxPerSpace : staffBottomOf(staff)) - staff.top,
    metrics,
    pxPerSpace,
  };
  return known && isSameFrame(known, frame) ? known : frame;
}

function drawStaff(system: AlignedSystem, frame: StaffFrame, systemFrame: SystemFrame): DrawnStaff {
  const { bars } = system;
  const { staff, staffIndex } = frame;
  const { connections, rest } = emitCrossings(system, staffIndex, staff, systemFrame);
  return {
    frame,
    bars: bars.map(({ origin }, index) => drawBar(origin, frame, followingOf(bars[index + 1]))),
    connections,
    crossings: rest,
    texts: emitTexts(system, staffIndex, staff, systemFrame),
  };
}

/**
 * Draws one bar of a staff with its lines. A bar that stays as it is keeps its drawing, however the rest of its system
 * changes.
 */
function drawBar(bar: AlignedBar, frame: StaffFrame, following: Following): readonly Primitive[] {
  const { staffIndex } = frame;
  const drawings = knownDrawings.get(bar) ?? [];
  const known = drawings[staffIndex];
  // A multi-bar rest also shows the end of its last bar.
  const used = bar.restBars > 0 ? undefined : bar.staffAt(staffIndex).verticalExtent;
  if (known?.following === following && isSameFrame(known.frame, frame, used)) return known.primitives;
  const primitives = emit(bar, frame, following);
  drawings[staffIndex] = { frame, following, primitives };
  knownDrawings.set(bar, drawings);
  return primitives;
}

/** By staff. */
const knownDrawings = new WeakMap<AlignedBar, DrawnStaffBar[]>();

/** One bar of one staff, drawn at 0. */
interface DrawnStaffBar {
  readonly frame: StaffFrame;
  readonly following: Following;
  readonly primitives: readonly Primitive[];
}

function emit(bar: AlignedBar, frame: StaffFrame, following: Following): readonly Primitive[] {
  const { staff, staffIndex, barLineEnd, metrics, pxPerSpace } = frame;
  const notes: Primitive[] = [];
  const gaps = emitStaffBar({ ...frame, bar, staffBar: bar.staffAt(staffIndex) }, (drawn) => {
    for (const primitive of drawn) notes.push(primitive);
  });
  // Bar lines cover the outer staff lines, whose ends would show as notches.
  const reach = (barLineReach(staff.lineCount) + metrics.staffLineThickness / 2) * pxPerSpace;
  const span: BarLineSpan = {
    top: -reach,
    bottom: Math.max(barLineEnd, staffBottomOf(staff) + reach),
    staff,
  };
  const right = bar.width + (following === "nothing" ? 0 : OVERLAP * pxPerSpace);
  return [
    ...emitStaffLines(staff, right, gaps, pxPerSpace),
    ...emitLeftBarLine(bar, span, metrics, pxPerSpace),
    ...emitRightBarLine(bar, following, span, metrics, pxPerSpace),
    ...notes,
  ];
}

/** Lines reach this far under those of the next bar, so that no seam shows between them. Staff spaces. */
const OVERLAP = 0.1;

const followingOf = (next: AlignedBar | undefined): Following =>
  next ? (next.ornaments.left?.parts[0]?.kind ?? "bar") : "nothing";

/** Whether a bar that uses these bands looks the same with both; without them, whether every bar does. */
const isSameFrame = (a: StaffFrame, b: StaffFrame, used = ALL_BANDS): boolean =>
  a === b ||
  (a.isFirstStaff === b.isFirstStaff &&
    a.barLineEnd === b.barLineEnd &&
    a.metrics === b.metrics &&
    a.pxPerSpace === b.pxPerSpace &&
    isSameStaff(a.staff, b.staff, used));

const isSameStaff = (a: AlignedStaff, b: AlignedStaff, used: VerticalExtent): boolean =>
  a === b ||
  (a.kind === b.kind &&
    a.lineGap === b.lineGap &&
    a.lineCount === b.lineCount &&
    isSamePacking(a.bands, b.bands, used.above) &&
    isSamePacking(a.bandsBelow, b.bandsBelow, used.below));

const isSamePacking = (a: PackedBands, b: PackedBands, used: BandHeights): boolean =>
  a === b || used.every((height, band) => height === 0 || bandOffset(a, band) === bandOffset(b, band));

const ALL_BANDS: VerticalExtent = { above: ABOVE_BANDS.map(() => 1), below: BELOW_BANDS.map(() => 1) };
