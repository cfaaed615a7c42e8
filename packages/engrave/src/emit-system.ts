import type { Primitive } from "@quavrelle/paint";
import {
  type BarLineSpan,
  emitLeftBarLine,
  emitRightBarLine,
  emitSystemBarLines,
} from "./bar/emit-bar-lines.ts";
import { contentKeyOf, joinContentKeys } from "./content-key.ts";
import { drawStaffBar, type SystemFrame, staffFrame } from "./draw-bars.ts";
import { emitTexts } from "./effects/emit-texts.ts";
import { emitCrossing } from "./emit-crossing.ts";
import type { EngraveMetrics } from "./metrics.ts";
import { emitStaffLines } from "./staff-lines.ts";
import { staffBottomOf } from "./staff-places.ts";
import { emitBrackets } from "./system/brackets.ts";
import { emitTrackNames } from "./system/track-names.ts";
import type { AlignedSystem } from "./types/aligned.ts";
import type { EmittedSystem } from "./types/document.ts";

function emitBarLines(
  { staves, bars }: AlignedSystem,
  { systemLeft: left, metrics, pxPerSpace: px }: SystemFrame,
  extendBarLines: boolean,
): readonly Primitive[] {
  const spans = staves.map((staff, index): BarLineSpan => {
    const next = extendBarLines ? staves[index + 1] : undefined;
    return { top: staff.top, bottom: next?.top ?? staffBottomOf(staff), staff };
  });
  const lines: Primitive[] = [];
  for (const [index, bar] of bars.entries()) {
    for (const span of spans) {
      lines.push(
        ...emitLeftBarLine(bar, span, metrics, px),
        ...emitRightBarLine(bar, bars[index + 1], span, metrics, px),
      );
    }
  }
  return extendBarLines ? lines : [...lines, ...emitSystemBarLines(staves, left, metrics, px)];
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
    systemLeft: bars[0]?.x ?? 0,
    systemRight: lastBar ? lastBar.x + lastBar.width : 0,
    metrics,
    pxPerSpace,
  };
  const frames = staves.map((staff, index) => staffFrame(staff, index, frame));
  const drawnBars = bars.map((bar) => frames.map((staff) => drawStaffBar(bar, staff)));
  const staffLines = (isTab: boolean) =>
    staves.flatMap((staff, index) => {
      if ((staff.kind === "tab") !== isTab) return [];
      return emitStaffLines(staff, frame, isTab ? drawnBars.flatMap((bar) => bar[index]!.gaps) : []);
    });
  const beneath = [
    emitBrackets(system.brackets, metrics, pxPerSpace),
    emitTrackNames(system.trackNames),
    staffLines(true),
    staffLines(false),
    emitBarLines(system, frame, extendBarLines),
  ].flat();
  const crossings = staves.map((_, index) => emitCrossing(system, index, frame));
  const onTop = [
    ...crossings.flatMap(({ connections }) => connections),
    ...crossings.flatMap(({ rest }) => rest),
    ...staves.flatMap((_, index) => emitTexts(system, index, frame)),
  ];
  const drawnStaffBars = drawnBars.flat();
  return {
    segments: [beneath, ...drawnStaffBars.map(({ primitives }) => primitives), onTop],
    contentKey: joinContentKeys([
      contentKeyOf(beneath),
      ...drawnStaffBars.map(({ contentKey }) => contentKey),
      contentKeyOf(onTop),
    ]),
  };
}
