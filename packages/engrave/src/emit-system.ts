import { inPlace, type PrimitiveSegment } from "@quavrelle/paint";
import { emitBarNumbers } from "./bar/bar-number.ts";
import { emitSystemBarLines } from "./bar/emit-bar-lines.ts";
import { drawBar, followingOf, isSameFrame, type StaffFrame } from "./draw-bars.ts";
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
      barLineEnd: (next?.top ?? staffBottomOf(staff)) - staff.top,
      metrics,
      pxPerSpace,
    };
    return known && isSameFrame(known, frame) ? known : frame;
  });
}

/** Draws an aligned system, from what lies beneath to what lies on top. `previous` is how it was drawn last. */
export function emitSystem(
  system: AlignedSystem,
  metrics: EngraveMetrics,
  pxPerSpace: number,
  extendBarLines: boolean,
  previous: EmittedSystem | undefined,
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
  const frames = staffFrames(staves, metrics, pxPerSpace, extendBarLines, previous?.frames ?? []);
  for (const { top } of staves) hash.number(top);
  for (const [index, { origin, x }] of bars.entries()) {
    const drawn = drawBar(origin, frames, followingOf(bars[index + 1]));
    hash.number(x);
    for (let staff = 0; staff < drawn.length; staff += 1) {
      const { primitives, hash: own } = drawn[staff]!;
      segments.push({ primitives, x, y: staves[staff]!.top });
      hash.hash(own);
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
  return { segments, contentKey: hash.digest(), frames };
}
