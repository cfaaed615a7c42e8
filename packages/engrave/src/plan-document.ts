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

/** The parts of its size at which a song may be printed instead. */
const SMALLER = [0.95, 0.9, 0.85, 0.8];

/** Staves 5.1 mm high. No song gets smaller only to save paper. */
const LEAST_SCALE = 0.8;

/** How much more paper than needed a larger print may take. */
const SPARE = 1.1;

const pageCountOf = ({ pages }: DocumentPlan): number => (pages?.placements.at(-1)?.page ?? -1) + 1;

const isHeaderAlone = ({ pages }: DocumentPlan): boolean => (pages?.placements[0]?.page ?? 0) > 0;

/**
 * The paper that a plan takes, measured in its own staff spaces. The music takes the same number of them at any size,
 * so what is more is left empty. A page for nothing but the header is never right.
 */
const paperOf = (plan: DocumentPlan): number =>
  isHeaderAlone(plan) ? Number.POSITIVE_INFINITY : pageCountOf(plan) / plan.options.scale ** 2;

/** Plans a document. What is printed has the largest size that leaves little of its pages empty. */
export function planDocument(
  song: SongModel,
  options: EngraveOptions,
  score: NormalizedScore,
  lanes: readonly StaffLane[],
  range: BarRange | undefined,
): DocumentPlan {
  const full = planAtScale(song, options, score, lanes, range);
  if (pageCountOf(full) < 2) return full;
  const smaller = SMALLER.map((size) => size * full.options.scale)
    .filter((scale) => scale >= LEAST_SCALE || isHeaderAlone(full))
    .map((scale) => planAtScale(song, { ...options, scale }, score, lanes, range));
  const plans = [full, ...smaller];
  const least = Math.min(...plans.map(paperOf));
  return plans.find((plan) => paperOf(plan) <= SPARE * least) ?? full;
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
