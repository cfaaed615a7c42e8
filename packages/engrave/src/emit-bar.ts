import type { Primitive } from "@quavrelle/paint";
import { contentKeyOf } from "./content-key.ts";
import { type EmittedStaffBar, emitStaffBar } from "./emit-staff-bar.ts";
import type { EngraveMetrics } from "./options.ts";
import type { AlignedBar, AlignedStaff } from "./types/aligned.ts";

/** What the bars of a system are drawn into. Pixels. */
export interface SystemFrame {
  readonly staves: readonly AlignedStaff[];
  readonly left: number;
  readonly right: number;
  readonly metrics: EngraveMetrics;
  readonly pxPerSpace: number;
}

/** One bar as it was drawn on all staves. */
export interface EmittedBar {
  readonly primitives: readonly Primitive[];
  readonly contentKey: string;
  readonly staves: readonly EmittedStaffBar[];
}

interface DrawnBar {
  readonly frameKey: string;
  readonly emitted: EmittedBar;
}

/** A bar that stays in its place keeps its drawing, however the rest of its system changes. */
const drawnBars = new WeakMap<AlignedBar, DrawnBar>();

function emitBar(bar: AlignedBar, frame: SystemFrame): EmittedBar {
  const { staves, left: systemLeft, right: systemRight, metrics, pxPerSpace } = frame;
  const primitives: Primitive[] = [];
  const draw = (drawn: readonly Primitive[]) => {
    for (const primitive of drawn) primitives.push(primitive);
  };
  const emitted = staves.map((staff, index) => {
    const staffBar = bar.staves[index]!;
    const isFirstStaff = index === 0;
    const scene = { bar, staffBar, staff, isFirstStaff, systemLeft, systemRight, metrics, pxPerSpace };
    return emitStaffBar(scene, draw);
  });
  return { primitives, contentKey: contentKeyOf(primitives), staves: emitted };
}

/** Draws the bars of a system, or takes over the drawing of those that stand where they stood. */
export function emitBars(bars: readonly AlignedBar[], frame: SystemFrame): readonly EmittedBar[] {
  const stavesKey = JSON.stringify(frame.staves);
  const edgesKey = `${stavesKey}${frame.left}:${frame.right}`;
  return bars.map((bar) => {
    // Texts keep clear of the system's edges; nothing else in a bar knows them.
    const hasTexts = bar.staves.some((staff) => staff.beatText.placements.length > 0);
    const frameKey = hasTexts ? edgesKey : stavesKey;
    const known = drawnBars.get(bar);
    if (known?.frameKey === frameKey) return known.emitted;
    const emitted = emitBar(bar, frame);
    drawnBars.set(bar, { frameKey, emitted });
    return emitted;
  });
}
