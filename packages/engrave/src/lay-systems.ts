import { SystemDrawing } from "./emit-system.ts";
import { hitSystem } from "./indexes.ts";
import { systemConnectionKey } from "./links/measure-connections.ts";
import { systemSpannerKey } from "./marks/spanners.ts";
import type { SystemPlacement } from "./pages.ts";
import { alignSystem } from "./system/align.ts";
import { USUAL_FIT } from "./system/staves.ts";
import type { LayoutInput, SystemPlan } from "./types/aligned.ts";
import type { EngraveSession, StaffLane, SystemCacheEntry } from "./types/document.ts";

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
