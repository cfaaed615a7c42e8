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

/** The part of its size at which a song is printed when that saves enough paper. */
const TIGHTER = 0.95;

/** The part of its pages that is enough. The page of a lonely system always is. */
const WORTHWHILE = 0.2;

/** Whether the last page holds a single system while the others hold more. */
function endsWithLonelySystem({ pages }: DocumentPlan): boolean {
  const [last, before, third] = (pages?.placements ?? []).slice(-3).reverse();
  return (
    last !== undefined && last.page !== before?.page && before !== undefined && before.page === third?.page
  );
}

const pageCountOf = ({ pages }: DocumentPlan): number => (pages?.placements.at(-1)?.page ?? -1) + 1;

/** Plans a document. What is printed gets a little smaller where that saves many pages, or one with a single system. */
export function planDocument(
  song: SongModel,
  options: EngraveOptions,
  score: NormalizedScore,
  lanes: readonly StaffLane[],
  range: BarRange | undefined,
): DocumentPlan {
  const plan = planAtScale(song, options, score, lanes, range);
  const count = pageCountOf(plan);
  if (count < 2) return plan;
  const tighter = planAtScale(song, { ...options, scale: options.scale * TIGHTER }, score, lanes, range);
  const saved = count - pageCountOf(tighter);
  return saved >= (endsWithLonelySystem(plan) ? 1 : count * WORTHWHILE) ? tighter : plan;
}

/** What is printed gets smaller until every system fits on a page. */
function planAtScale(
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
    return planAtScale(song, { ...options, scale: options.scale * share }, score, lanes, range);
  }
  return { ...plan, pages: { setup, placements: placeSystems(setup.geometry, header.height, heights) } };
}
