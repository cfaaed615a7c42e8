import type { Primitive } from "@quavrelle/paint";
import { type BarLineSpan, emitBarLine, emitSystemBarLines } from "./bar/emit-bar-lines.ts";
import type { LineGap } from "./bar/emit-frets.ts";
import { emitWhammies } from "./bends/emit-whammies.ts";
import { systemContentKey } from "./content-key.ts";
import { line } from "./draw.ts";
import { emitSpanners } from "./effects/emit-spanners.ts";
import { type EmittedStaffBar, emitStaffBar } from "./emit-staff-bar.ts";
import { staffBottomOf } from "./heads.ts";
import { emitConnections } from "./links/emit-connections.ts";
import type { EngraveMetrics } from "./options.ts";
import { drawnStaffLines } from "./staff-kinds.ts";
import { emitBrackets } from "./system/brackets.ts";
import { emitTrackNames } from "./system/track-names.ts";
import type { AlignedStaff, AlignedSystem } from "./types/aligned.ts";
import type { BeatGeometryEntry, EmittedSystem } from "./types/document.ts";

/** The pieces of a line that its gaps leave, as pairs of left and right end. */
function splitLine(left: number, right: number, gaps: readonly LineGap[]): [number, number][] {
  const pieces: [number, number][] = [];
  let position = left;
  for (const gap of [...gaps].sort((a, b) => a.left - b.left)) {
    const start = Math.min(Math.max(gap.left, left), right);
    const end = Math.min(Math.max(gap.right, left), right);
    if (end <= start) continue;
    if (start > position) pieces.push([position, start]);
    position = Math.max(position, end);
  }
  if (right > position) pieces.push([position, right]);
  return pieces;
}

interface SystemEdges {
  readonly left: number;
  readonly right: number;
  readonly thickness: number;
}

function emitStaffLines(
  staff: AlignedStaff,
  { left, right, thickness }: SystemEdges,
  gaps: readonly LineGap[],
): Primitive[] {
  return drawnStaffLines(staff.kind, staff.lineCount).flatMap((index) => {
    const y = staff.top + index * staff.lineGap;
    const holes = gaps.filter((gap) => gap.line === index);
    return splitLine(left, right, holes).map(([x, x2]) => line(x, y, x2, y, thickness, "staffLine"));
  });
}

function emitBarLines(
  system: AlignedSystem,
  left: number,
  metrics: EngraveMetrics,
  px: number,
  extendBarLines: boolean,
): Primitive[] {
  const { staves, bars } = system;
  const spans = staves.map((staff, index): BarLineSpan => {
    const next = extendBarLines ? staves[index + 1] : undefined;
    return { top: staff.top, bottom: next?.top ?? staffBottomOf(staff), staff };
  });
  const lines = bars.flatMap(({ x, width, ornaments }) =>
    spans.flatMap((span) => [
      ...(ornaments.left ? emitBarLine(ornaments.left, x, span, metrics, px) : []),
      ...emitBarLine(ornaments.right, x + width - ornaments.right.width * px, span, metrics, px),
    ]),
  );
  return extendBarLines ? lines : [...lines, ...emitSystemBarLines(staves, left, metrics, px)];
}

/** What crosses the bars of one staff: ties and slides, whammies, held techniques. */
function emitCrossing(
  system: AlignedSystem,
  staffIndex: number,
  emitted: ReadonlyMap<number, EmittedStaffBar>,
  { left, right }: SystemEdges,
  metrics: EngraveMetrics,
  pxPerSpace: number,
): { readonly connections: readonly Primitive[]; readonly rest: readonly Primitive[] } {
  const staff = system.staves[staffIndex]!;
  const links = system.connections[staffIndex]!;
  const marks = system.connectionMarks[staffIndex]!;
  const spans = system.spanners[staffIndex]!;
  const common = { staff, metrics, pxPerSpace };
  const whammyBars = system.bars.flatMap(({ barIndex, staves }) => {
    const graphs = staves[staffIndex]!.bends.filter((entry) => entry.kind === "whammy");
    const bar = emitted.get(barIndex)!;
    return graphs.length > 0 ? [{ barIndex, graphs, xOf: bar.whammyXOf, endXOf: bar.xOf.end }] : [];
  });
  return {
    connections:
      links.length + marks.length > 0
        ? emitConnections({
            ...common,
            links,
            marks,
            anchorsOf: (bar) => emitted.get(bar)?.anchorOf,
            systemLeft: left,
            systemRight: right,
          })
        : [],
    rest: [
      ...(whammyBars.length > 0 ? emitWhammies({ ...common, bars: whammyBars }) : []),
      ...(spans.length > 0
        ? emitSpanners({
            ...common,
            spans,
            xOf: (bar, voice, beat) => emitted.get(bar)?.xOf.body(voice, beat),
            entryXOf: (bar, voice, beat) => emitted.get(bar)?.whammyXOf.entry(voice, beat),
            endXOf: (bar, voice, beat) => emitted.get(bar)?.xOf.end(voice, beat),
            postNotesXOf: (bar, voice, beat) => emitted.get(bar)?.notesXOf.postNotes(voice, beat),
            systemRight: right,
          })
        : []),
    ],
  };
}

/** Draws an aligned system, from what lies beneath to what lies on top. */
export function emitSystem(
  system: AlignedSystem,
  metrics: EngraveMetrics,
  pxPerSpace: number,
  extendBarLines: boolean,
): EmittedSystem {
  const lastBar = system.bars.at(-1);
  const edges: SystemEdges = {
    left: system.bars[0]?.x ?? 0,
    right: lastBar ? lastBar.x + lastBar.width : 0,
    thickness: metrics.staffLineThickness * pxPerSpace,
  };

  const bars: Primitive[] = [];
  const beats: BeatGeometryEntry[] = [];
  const gaps: LineGap[][] = system.staves.map(() => []);
  const emitted = system.staves.map(() => new Map<number, EmittedStaffBar>());
  for (const bar of system.bars) {
    for (const [index, staff] of system.staves.entries()) {
      const staffBar = emitStaffBar({
        bar,
        staffBar: bar.staves[index]!,
        staff,
        isFirstStaff: index === 0,
        systemLeft: edges.left,
        systemRight: edges.right,
        metrics,
        pxPerSpace,
      });
      for (const primitive of staffBar.primitives) bars.push(primitive);
      for (const beat of staffBar.beats) beats.push(beat);
      gaps[index]!.push(...staffBar.gaps);
      emitted[index]!.set(bar.barIndex, staffBar);
    }
  }

  const staffLines = (isTab: boolean) =>
    system.staves.flatMap((staff, index) =>
      (staff.kind === "tab") === isTab ? emitStaffLines(staff, edges, gaps[index]!) : [],
    );
  const crossing = system.staves.map((_, index) =>
    emitCrossing(system, index, emitted[index]!, edges, metrics, pxPerSpace),
  );
  const primitives = [
    emitBrackets(system.brackets, metrics, pxPerSpace),
    emitTrackNames(system.trackNames, metrics, pxPerSpace),
    staffLines(true),
    staffLines(false),
    emitBarLines(system, edges.left, metrics, pxPerSpace, extendBarLines),
    bars,
    ...crossing.map(({ connections }) => connections),
    ...crossing.map(({ rest }) => rest),
  ].flat();
  return { primitives, beats, contentKey: systemContentKey(primitives) };
}
