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
import { hitSystem } from "./indexes.ts";
import { systemConnectionKey } from "./links/measure-connections.ts";
import { bandOffset } from "./marks/bands.ts";
import { emitBarNumbers } from "./marks/bar-number.ts";
import { systemSpannerKey } from "./marks/spanners.ts";
import { emitTexts } from "./marks/texts.ts";
import type { EngraveMetrics } from "./metrics.ts";
import type { SystemPlacement } from "./pages.ts";
import { barLineReach, emitStaffLines, staffBottomOf } from "./staves.ts";
import { alignSystem } from "./system/align.ts";
import { emitBrackets, emitTrackNames, upperHook } from "./system/brackets.ts";
import { emitCrossings } from "./system/crossings.ts";
import { USUAL_FIT } from "./system/staves.ts";
import type {
  AlignedBar,
  AlignedStaff,
  AlignedSystem,
  LayoutInput,
  StaffFrame,
  SystemFrame,
  SystemPlan,
} from "./types/aligned.ts";
import type { EmittedSystem, EngraveSession, StaffLane, SystemCacheEntry } from "./types/document.ts";
import {
  ABOVE_BANDS,
  type BandHeights,
  BELOW_BANDS,
  type PackedBands,
  type VerticalExtent,
} from "./types/marks.ts";

/** Aligns and draws the systems below one another, and takes over those whose bars and edges stay as they are. */
export function laySystems(request: SystemsRequest): LaidSystems {
  const { input, plans, headerHeight, extendBarLines, placements, previous } = request;
  const { measurements, metrics, pxPerSpace } = input;
  let nextTop = metrics.pageMargin + headerHeight;

  const systems = new Map<string, SystemCacheEntry>();
  let reusedSystems = 0;
  for (const [index, plan] of plans.entries()) {
    const { firstBar, lastBar } = plan;
    const { top, squeeze, spread } = placements?.[index] ?? { top: nextTop, ...USUAL_FIT };
    const key = `${firstBar}:${lastBar}`;
    const spannerKey = systemSpannerKey(measurements, firstBar, lastBar);
    const connectionKey = systemConnectionKey(measurements, firstBar, lastBar);
    const known = previous?.systems.get(key);
    let entry: SystemCacheEntry;
    if (
      previous &&
      known?.spannerKey === spannerKey &&
      known.connectionKey === connectionKey &&
      known.fit.squeeze === squeeze &&
      known.fit.spread === spread &&
      hasSameBars(previous.lanes, input, plan)
    ) {
      entry = known;
      reusedSystems += 1;
    } else {
      const fit = { squeeze, spread };
      const { system: aligned, heightSp } = alignSystem(input, plan, top, index, fit);
      const emitted = new SystemDrawing(aligned, metrics, pxPerSpace, extendBarLines, known?.emitted);
      const hit = hitSystem(aligned);
      entry = { top, fit, heightSp, spannerKey, connectionKey, aligned, emitted, hit };
    }
    systems.set(key, shiftSystem(entry, top, pxPerSpace));
    nextTop = top + entry.heightSp + metrics.systemGap;
  }
  return { systems, reusedSystems };
}

interface SystemsRequest {
  readonly input: LayoutInput;
  readonly plans: readonly SystemPlan[];
  /** Staff spaces that the score header takes above the first system. */
  readonly headerHeight: number;
  readonly extendBarLines: boolean;
  /** Where each system goes on printed pages. Absent: one endless page. */
  readonly placements: readonly SystemPlacement[] | undefined;
  /** The last engraving, if it had the same layout. */
  readonly previous: Pick<EngraveSession, "lanes" | "systems"> | undefined;
}

interface LaidSystems {
  /** From top to bottom, by first and last bar. */
  readonly systems: Systems;
  readonly reusedSystems: number;
}

type Systems = ReadonlyMap<string, SystemCacheEntry>;

/** Whether all bars of a system are as they were. Most staves stay the same as a whole. */
const hasSameBars = (
  lanes: readonly StaffLane[],
  { measurements }: LayoutInput,
  { firstBar, lastBar }: SystemPlan,
): boolean =>
  measurements.every((staff, index) => {
    const known = lanes[index]!.measurements;
    if (staff === known) return true;
    for (let bar = firstBar; bar <= lastBar; bar += 1) if (staff[bar] !== known[bar]) return false;
    return true;
  });

/** A system moved down the document. Its drawing counts from its own top and stays. */
function shiftSystem(entry: SystemCacheEntry, top: number, pxPerSpace: number): SystemCacheEntry {
  return entry.top === top ? entry : { ...entry, top, aligned: { ...entry.aligned, y: top * pxPerSpace } };
}

/**
 * Draws its system when someone asks for it: most of a long song is never in sight. No closure, which would hold the
 * engraving before.
 */
class SystemDrawing implements EmittedSystem {
  readonly #system: AlignedSystem;
  readonly #metrics: EngraveMetrics;
  readonly #pxPerSpace: number;
  readonly #extendBarLines: boolean;
  readonly #lastFrames: readonly StaffFrame[];
  #drawn: EmittedSystem | undefined;

  /** `previous` is how it was drawn last. */
  constructor(
    system: AlignedSystem,
    metrics: EngraveMetrics,
    pxPerSpace: number,
    extendBarLines: boolean,
    previous: EmittedSystem | undefined,
  ) {
    this.#system = system;
    this.#metrics = metrics;
    this.#pxPerSpace = pxPerSpace;
    this.#extendBarLines = extendBarLines;
    this.#lastFrames = previous?.frames ?? [];
  }

  get segments() {
    return this.#draw().segments;
  }

  get frames() {
    return this.#drawn?.frames ?? this.#lastFrames;
  }

  #draw(): EmittedSystem {
    this.#drawn ??= emitSystem(
      this.#system,
      this.#metrics,
      this.#pxPerSpace,
      this.#extendBarLines,
      this.#lastFrames,
    );
    return this.#drawn;
  }
}

/**
 * Draws an aligned system, from what lies beneath to what lies on top. `lastFrames` are those that its bars were drawn
 * with last.
 */
function emitSystem(
  system: AlignedSystem,
  metrics: EngraveMetrics,
  pxPerSpace: number,
  extendBarLines: boolean,
  lastFrames: readonly StaffFrame[],
): EmittedSystem {
  const { staves, bars } = system;
  const lastBar = bars.at(-1);
  const frame: SystemFrame = {
    systemLeft: bars[0]?.x ?? 0,
    systemRight: lastBar ? lastBar.x + lastBar.width : 0,
    metrics,
    pxPerSpace,
  };
  const beneath = [
    ...emitBrackets(system.brackets, metrics, pxPerSpace),
    ...emitTrackNames(system.trackNames),
    ...(extendBarLines ? [] : emitSystemBarLines(staves, frame.systemLeft, metrics, pxPerSpace)),
  ];
  const segments: PrimitiveSegment[] = beneath.map(byItself);
  const frames = staffFrames(staves, metrics, pxPerSpace, extendBarLines, lastFrames);
  for (const [index, { origin, x }] of bars.entries()) {
    const drawn = drawBar(origin, frames, followingOf(bars[index + 1]));
    for (let staff = 0; staff < drawn.length; staff += 1) {
      segments.push({ primitives: drawn[staff]!.primitives, x, y: staves[staff]!.top });
    }
  }
  if (staves[0]) {
    const hook = upperHook(system.brackets, staves[0], pxPerSpace);
    segments.push(inPlace(emitBarNumbers(bars, staves[0], hook, metrics, pxPerSpace)));
  }
  const crossings = frames.map(({ staff }, index) => emitCrossings(system, index, staff, frame));
  const texts = frames.map(({ staff }, index) => emitTexts(system, index, staff, frame));
  for (const lists of [
    crossings.map(({ connections }) => connections),
    crossings.map(({ rest }) => rest),
    texts,
  ])
    for (const [staff, primitives] of lists.entries())
      if (primitives.length > 0) segments.push({ primitives, x: 0, y: staves[staff]!.top });
  return { segments, frames };
}

/**
 * A list of its own, counted from where it stands: whoever paints a part of the system passes over what lies elsewhere,
 * and knows again what has only moved.
 */
const byItself = (primitive: Primitive): PrimitiveSegment =>
  "y" in primitive
    ? { primitives: [movePrimitive(primitive, 0, -primitive.y)], x: 0, y: primitive.y }
    : inPlace([primitive]);

/** The frames of all staves. Those that were the same last time stay the same records: bars are compared by them. */
function staffFrames(
  staves: readonly AlignedStaff[],
  metrics: EngraveMetrics,
  pxPerSpace: number,
  extendBarLines: boolean,
  previous: readonly StaffFrame[],
): readonly StaffFrame[] {
  return staves.map((staff, staffIndex) => {
    const next = extendBarLines ? staves[staffIndex + 1] : undefined;
    const known = previous[staffIndex];
    const frame: StaffFrame = {
      staff: { ...staff, top: 0 },
      staffIndex,
      isFirstStaff: staffIndex === 0,
      barLineEnd: (next ? next.top + STAFF_OVERLAP * pxPerSpace : staffBottomOf(staff)) - staff.top,
      metrics,
      pxPerSpace,
    };
    return known && isSameFrame(known, frame) ? known : frame;
  });
}

/**
 * Draws one bar of all staves with its lines, each standing at 0. A staff on which the bar stays as it is keeps its
 * drawing, however the rest of its system changes.
 */
function drawBar(
  bar: AlignedBar,
  frames: readonly StaffFrame[],
  following: Following,
): readonly DrawnStaffBar[] {
  const known = knownDrawings.get(bar);
  const before = known?.following === following ? known.staves : [];
  if (before.length > 0 && frames.every((frame, index) => frame === before[index]!.frame)) return before;
  const staves = frames.map((frame, index): DrawnStaffBar => {
    const drawn = before[index];
    // A multi-bar rest also shows the end of its last bar.
    const used = bar.restBars > 0 ? undefined : bar.staffAt(index).verticalExtent;
    if (drawn && isSameFrame(drawn.frame, frame, used)) return { ...drawn, frame };
    return { frame, primitives: emit(bar, frame, following) };
  });
  knownDrawings.set(bar, { following, staves });
  return staves;
}

const knownDrawings = new WeakMap<AlignedBar, DrawnBar>();

interface DrawnBar {
  readonly following: Following;
  readonly staves: readonly DrawnStaffBar[];
}

/** One bar of one staff, drawn at 0. */
interface DrawnStaffBar {
  readonly frame: StaffFrame;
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
    ...emitStaffLines(staff, right, gaps, metrics, pxPerSpace),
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
