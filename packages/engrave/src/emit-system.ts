import type { Primitive } from "@quavrelle/paint";
import { type BarLineSpan, emitBarLine, emitSystemBarLines } from "./bar/emit-bar-lines.ts";
import type { LineGap } from "./bar/emit-frets.ts";
import { emitWhammies } from "./bends/emit-whammies.ts";
import { contentKeyOf, joinContentKeys } from "./content-key.ts";
import { line } from "./draw.ts";
import { emitSpanners } from "./effects/emit-spanners.ts";
import { type EmittedBar, emitBars, type SystemFrame } from "./emit-bar.ts";
import { staffBottomOf } from "./heads.ts";
import { emitConnections } from "./links/emit-connections.ts";
import type { EngraveMetrics } from "./options.ts";
import { drawnStaffLines } from "./staff-kinds.ts";
import { emitBrackets } from "./system/brackets.ts";
import { emitTrackNames } from "./system/track-names.ts";
import type { AlignedStaff, AlignedSystem } from "./types/aligned.ts";
import type { EmittedSystem } from "./types/document.ts";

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

/** The lines of a staff, with the holes that a tablature has behind its frets. */
function emitStaffLines(
  staff: AlignedStaff,
  { left, right, metrics, pxPerSpace }: SystemFrame,
  gaps: readonly LineGap[],
): readonly Primitive[] {
  const thickness = metrics.staffLineThickness * pxPerSpace;
  const holes: LineGap[][] = Array.from({ length: staff.lineCount }, () => []);
  for (const gap of gaps) holes[gap.line]?.push(gap);
  return drawnStaffLines(staff.kind, staff.lineCount).flatMap((index) => {
    const y = staff.top + index * staff.lineGap;
    return splitLine(left, right, holes[index] ?? []).map(([x, x2]) =>
      line(x, y, x2, y, thickness, "staffLine"),
    );
  });
}

function emitBarLines(
  { staves, bars }: AlignedSystem,
  { left, metrics, pxPerSpace: px }: SystemFrame,
  extendBarLines: boolean,
): readonly Primitive[] {
  const spans = staves.map((staff, index): BarLineSpan => {
    const next = extendBarLines ? staves[index + 1] : undefined;
    return { top: staff.top, bottom: next?.top ?? staffBottomOf(staff), staff };
  });
  const lines: Primitive[] = [];
  for (const { x, width, ornaments } of bars) {
    for (const span of spans) {
      if (ornaments.left) lines.push(...emitBarLine(ornaments.left, x, span, metrics, px));
      const rightX = x + width - ornaments.right.width * px;
      lines.push(...emitBarLine(ornaments.right, rightX, span, metrics, px));
    }
  }
  return extendBarLines ? lines : [...lines, ...emitSystemBarLines(staves, left, metrics, px)];
}

/** What crosses the bars of one staff: ties and slides, whammies, held techniques. */
interface Crossing {
  readonly connections: readonly Primitive[];
  readonly rest: readonly Primitive[];
}

function emitCrossing(
  system: AlignedSystem,
  staffIndex: number,
  emittedBars: readonly EmittedBar[],
  { left, right, metrics, pxPerSpace }: SystemFrame,
): Crossing {
  const links = system.connections[staffIndex]!;
  const marks = system.connectionMarks[staffIndex]!;
  const spans = system.spanners[staffIndex]!;
  const whammyBars = system.bars.flatMap(({ barIndex, staves }, index) => {
    const graphs = staves[staffIndex]!.bends.filter((entry) => entry.kind === "whammy");
    const { whammyXOf, xOf } = emittedBars[index]!.staves[staffIndex]!;
    return graphs.length > 0 ? [{ barIndex, graphs, xOf: whammyXOf, endXOf: xOf.end }] : [];
  });

  const places = new Map(system.bars.map(({ barIndex }, index) => [barIndex, index]));
  const barAt = (barIndex: number) => emittedBars[places.get(barIndex) ?? -1]?.staves[staffIndex];
  const common = { staff: system.staves[staffIndex]!, metrics, pxPerSpace };
  const connections =
    links.length + marks.length > 0
      ? emitConnections({
          ...common,
          links,
          marks,
          anchorsOf: (bar) => barAt(bar)?.anchorOf,
          systemLeft: left,
          systemRight: right,
        })
      : [];
  const whammies = whammyBars.length > 0 ? emitWhammies({ ...common, bars: whammyBars }) : [];
  const spanners =
    spans.length > 0
      ? emitSpanners({
          ...common,
          spans,
          xOf: (bar, voice, beat) => barAt(bar)?.xOf.body(voice, beat),
          entryXOf: (bar, voice, beat) => barAt(bar)?.whammyXOf.entry(voice, beat),
          endXOf: (bar, voice, beat) => barAt(bar)?.xOf.end(voice, beat),
          postNotesXOf: (bar, voice, beat) => barAt(bar)?.notesXOf.postNotes(voice, beat),
          systemRight: right,
        })
      : [];
  return { connections, rest: [...whammies, ...spanners] };
}

/** Draws an aligned system, from what lies beneath to what lies on top. */
export function emitSystem(
  system: AlignedSystem,
  metrics: EngraveMetrics,
  pxPerSpace: number,
  extendBarLines: boolean,
): EmittedSystem {
  const { staves, bars } = system;
  const lastBar = bars.at(-1);
  const frame: SystemFrame = {
    staves,
    left: bars[0]?.x ?? 0,
    right: lastBar ? lastBar.x + lastBar.width : 0,
    metrics,
    pxPerSpace,
  };
  const emittedBars = emitBars(bars, frame);
  const staffLines = (isTab: boolean) =>
    staves.flatMap((staff, index) => {
      if ((staff.kind === "tab") !== isTab) return [];
      return emitStaffLines(staff, frame, isTab ? emittedBars.flatMap((bar) => bar.staves[index]!.gaps) : []);
    });
  const beneath = [
    emitBrackets(system.brackets, metrics, pxPerSpace),
    emitTrackNames(system.trackNames, metrics, pxPerSpace),
    staffLines(true),
    staffLines(false),
    emitBarLines(system, frame, extendBarLines),
  ].flat();
  const crossings = staves.map((_, index) => emitCrossing(system, index, emittedBars, frame));
  const onTop = [
    ...crossings.flatMap(({ connections }) => connections),
    ...crossings.flatMap(({ rest }) => rest),
  ];
  return {
    segments: [beneath, ...emittedBars.map(({ primitives }) => primitives), onTop],
    contentKey: joinContentKeys([
      contentKeyOf(beneath),
      ...emittedBars.map(({ contentKey }) => contentKey),
      contentKeyOf(onTop),
    ]),
  };
}
