import { LINK_REACH_BARS } from "@quavrelle/model";
import { SystemDrawing } from "./emit-system.ts";
import { hitSystem } from "./indexes.ts";
import { connectionsAcross } from "./links/measure-connections.ts";
import { spannersAcross } from "./marks/spanners.ts";
import type { SystemPlacement } from "./pages.ts";
import { alignSystem } from "./system/align.ts";
import { USUAL_FIT } from "./system/staves.ts";
import type { LayoutInput, SystemPlan } from "./types/aligned.ts";
import type { EngraveSession, SystemCacheEntry } from "./types/document.ts";

/** Aligns and draws the systems below one another, and takes over those whose bars and edges stay as they are. */
export function laySystems(request: SystemsRequest): LaidSystems {
  const { input, plans, headerHeight, extendBarLines, placements, previous } = request;
  const { metrics, pxPerSpace } = input;
  let nextTop = metrics.pageMargin + headerHeight;

  const systems = new Map<number, SystemCacheEntry>();
  let reusedSystems = 0;
  for (const [index, plan] of plans.entries()) {
    const { top, squeeze, spread } = placements?.[index] ?? { top: nextTop, ...USUAL_FIT };
    const known = previous?.systems.get(plan.firstBar);
    let entry: SystemCacheEntry;
    if (
      known?.aligned.lastBar === plan.lastBar &&
      known.fit.squeeze === squeeze &&
      known.fit.spread === spread &&
      isUnchanged(request, plan)
    ) {
      entry = known;
      reusedSystems += 1;
    } else {
      const fit = { squeeze, spread };
      const { system: aligned, heightSp } = alignSystem(input, plan, top, index, fit);
      const emitted = new SystemDrawing(aligned, metrics, pxPerSpace, extendBarLines, known?.emitted);
      entry = { top, fit, heightSp, aligned, emitted, hit: hitSystem(aligned) };
    }
    systems.set(plan.firstBar, shiftSystem(entry, top, pxPerSpace));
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
  /** The last engraving, if it had the same layout, and the bars that were measured otherwise since. */
  readonly previous: Pick<EngraveSession, "lanes" | "systems"> | undefined;
  readonly changedBars: ReadonlySet<number>;
}

interface LaidSystems {
  /** From top to bottom, by first bar. */
  readonly systems: EngraveSession["systems"];
  readonly reusedSystems: number;
}

/** Whether the bars of a system are as they were, and so is what crosses its edges. */
function isUnchanged(
  { input, previous, changedBars }: SystemsRequest,
  { firstBar, lastBar }: SystemPlan,
): boolean {
  const [first, last] = [firstBar - LINK_REACH_BARS, lastBar + LINK_REACH_BARS];
  const isSame = (bar: number) => !changedBars.has(bar);
  if (!isEveryBar(firstBar, lastBar, isSame)) return false;
  if (isEveryBar(first, last, isSame)) return true;
  return previous!.lanes.every(({ measurements: before }, staff) => {
    const now = input.measurements[staff]!;
    return (
      isEveryBar(first, last, (bar) => before[bar] === now[bar]) ||
      [spannersAcross, connectionsAcross].every(
        (keyOf) => keyOf(before, firstBar, lastBar) === keyOf(now, firstBar, lastBar),
      )
    );
  });
}

function isEveryBar(firstBar: number, lastBar: number, test: (bar: number) => boolean): boolean {
  for (let bar = firstBar; bar <= lastBar; bar += 1) if (!test(bar)) return false;
  return true;
}

/** A system moved down the document. Its drawing counts from its own top and stays. */
function shiftSystem(entry: SystemCacheEntry, top: number, pxPerSpace: number): SystemCacheEntry {
  return entry.top === top ? entry : { ...entry, top, aligned: { ...entry.aligned, y: top * pxPerSpace } };
}
