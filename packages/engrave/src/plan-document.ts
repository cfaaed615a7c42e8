import type { SongModel } from "@quavrelle/model";
import { type HeaderLayout, measureScoreHeader } from "./header.ts";
import { layoutInputOf, planSystems } from "./layout.ts";
import type { EngraveOptions } from "./options.ts";
import { type PrintSetup, pageShare, placeSystems, printSetupOf, type SystemPlacement } from "./pages.ts";
import { systemHeights } from "./system/align.ts";
import type { LayoutInput } from "./types/aligned.ts";
import type { BarRange, NormalizedScore, SystemPlan } from "./types/plans.ts";
import type { StaffLane } from "./types/session.ts";

/** What holds for a whole document before its systems are laid. */
interface DocumentPlan {
  /** Those given, but for the size of what is printed. */
  readonly options: EngraveOptions;
  readonly input: LayoutInput;
  readonly plans: readonly SystemPlan[];
  readonly header: HeaderLayout;
  /** Staff spaces between the margins. */
  readonly contentWidth: number;
  readonly pages: { readonly setup: PrintSetup; readonly placements: readonly SystemPlacement[] } | undefined;
}

/** Plans a document. What is printed gets smaller until every system fits on a page. */
export function planDocument(
  song: SongModel,
  options: EngraveOptions,
  score: NormalizedScore,
  lanes: readonly StaffLane[],
  range: BarRange | undefined,
): DocumentPlan {
  const { metrics, width } = options;
  const input = layoutInputOf(score, lanes, options, song.masterBars.length, range);
  const plans = planSystems(song, options, lanes, input, range);
  const contentWidth = width / input.pxPerSpace - 2 * metrics.pageMargin;
  const header = measureScoreHeader(
    song,
    metrics,
    contentWidth,
    options.includeScoreHeaderText ?? true,
    input.visibleTracks,
  );
  const plan = { options, input, plans, header, contentWidth };
  const setup = printSetupOf(song, options, plans.length, contentWidth);
  if (!setup) return { ...plan, pages: undefined };

  const heights = plans.map((system) => systemHeights(input, system));
  const share = pageShare(setup.geometry, heights);
  if (share < 1) {
    return planDocument(song, { ...options, scale: options.scale * share }, score, lanes, range);
  }
  return { ...plan, pages: { setup, placements: placeSystems(setup.geometry, header.height, heights) } };
}
