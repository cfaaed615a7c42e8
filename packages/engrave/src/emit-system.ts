import { inPlace, type PrimitiveSegment } from "@quavrelle/paint";
import { emitBarNumbers } from "./bar/bar-number.ts";
import { emitSystemBarLines } from "./bar/emit-bar-lines.ts";
import { drawStaffBar, followingOf, type StaffFrame } from "./draw-bars.ts";
import { drawingHash } from "./drawing-hash.ts";
import { emitTexts } from "./effects/emit-texts.ts";
import { emitCrossing } from "./emit-crossing.ts";
import type { EngraveMetrics } from "./metrics.ts";
import { staffBottomOf } from "./staff-places.ts";
import { emitBrackets } from "./system/brackets.ts";
import { emitTrackNames } from "./system/track-names.ts";
import type { AlignedStaff, AlignedSystem } from "./types/aligned.ts";
import type { EmittedSystem } from "./types/document.ts";

/** What everything that crosses bars is drawn with. Pixels. */
export interface SystemFrame {
  /** Where the bars begin and end. */
  readonly systemLeft: number;
  readonly systemRight: number;
  readonly metrics: EngraveMetrics;
  readonly pxPerSpace: number;
}

function staffFrames(
  staves: readonly AlignedStaff[],
  metrics: EngraveMetrics,
  pxPerSpace: number,
  extendBarLines: boolean,
): readonly StaffFrame[] {
  return staves.map((staff, staffIndex) => {
    const next = extendBarLines ? staves[staffIndex + 1] : undefined;
    return {
      staff: { ...staff, top: 0 },
      staffIndex,
      isFirstStaff: staffIndex === 0,
      barLineEnd: (next?.top ?? staffBottomOf(staff)) - staff.top,
      metrics,
      pxPerSpace,
    };
  });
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
  const beneath = [
    ...emitBrackets(system.brackets, metrics, pxPerSpace),
    ...emitTrackNames(system.trackNames),
    ...(extendBarLines ? [] : emitSystemBarLines(staves, frame.systemLeft, metrics, pxPerSpace)),
  ];
  const segments: PrimitiveSegment[] = [inPlace(beneath)];
  const hash = drawingHash(beneath);
  const frames = staffFrames(staves, metrics, pxPerSpace, extendBarLines);
  for (const [index, { origin, x }] of bars.entries()) {
    const following = followingOf(bars[index + 1]);
    for (const [staffIndex, staff] of frames.entries()) {
      const { primitives, hash: own } = drawStaffBar(origin, staff, following);
      const y = staves[staffIndex]!.top;
      segments.push({ primitives, x, y });
      hash.hash(own);
      hash.number(x);
      hash.number(y);
    }
  }
  const crossings = staves.map((_, index) => emitCrossing(system, index, frame));
  const onTop = [
    ...(staves[0] ? emitBarNumbers(bars, staves[0], metrics, pxPerSpace) : []),
    ...crossings.flatMap(({ connections }) => connections),
    ...crossings.flatMap(({ rest }) => rest),
    ...staves.flatMap((_, index) => emitTexts(system, index, frame)),
  ];
  segments.push(inPlace(onTop));
  hash.hash(drawingHash(onTop));
  return { segments, contentKey: hash.digest() };
}
