import { remember, type SongModel, trackColorOf, withTrueTies } from "@quavrelle/model";
import { type EngravedSystem, inPlace, type Primitive } from "@quavrelle/paint";
import { emitScoreHeader } from "./header.ts";
import { buildAddressIndex, translateHitSystem } from "./indexes.ts";
import { laySystems } from "./lay-systems.ts";
import { measureSong } from "./measure-song.ts";
import type { EngraveMetrics } from "./metrics.ts";
import type { BarRange, EngraveOptions } from "./options.ts";
import { emitPages } from "./pages.ts";
import { type DocumentPlan, layoutKeyOf, normalize, planDocument } from "./plan-document.ts";
import type { LayoutInput } from "./types/aligned.ts";
import type {
  EngravedDocument,
  EngraveResult,
  EngraveSession,
  MeasurementStore,
  SystemCacheEntry,
} from "./types/document.ts";
import { mergeUnsupported, unsupportedOfBars, unsupportedOfLayout } from "./unsupported.ts";

/**
 * Turns a song into a laid-out score. The result depends on song and options alone; the session of the previous
 * call only saves the work that an edit did not undo. Errors begin with "engrave: ".
 */
export function engrave(
  written: SongModel,
  options: EngraveOptions,
  previousSession?: EngraveSession,
): EngraveResult {
  const song = withTrueTies(written);
  const { metrics } = options;
  const range = resolveBarRange(options, song.masterBars.length);
  const metricsKey = metricsKeyOf(metrics);
  const measured = previousSession?.metricsKey === metricsKey ? previousSession : undefined;
  const store: MeasurementStore = measured?.store ?? new WeakMap();

  const score = normalize(song, options);
  const bars = measureSong(song, options, score.staves, measured?.lanes ?? [], store);
  const plan = planDocument(song, options, score, bars, measured?.stacks ?? [], range);
  const { input, plans, header } = plan;
  const extendBarLines = song.extendBarLines === true;
  const layoutKey = layoutKeyOf(metricsKey, plan.options, input, extendBarLines, range);
  const { systems, reusedSystems } = laySystems({
    input,
    plans,
    headerHeight: header.height,
    extendBarLines,
    placements: plan.pages?.placements,
    previous: previousSession?.layoutKey === layoutKey ? previousSession : undefined,
    changedBars: bars.changedBars,
  });

  const entries = [...systems.values()];
  return {
    document: documentOf(song, plan, entries),
    session: {
      stats: {
        measuredBars: bars.measuredBars,
        reusedBars: bars.reusedBars,
        alignedSystems: plans.length - reusedSystems,
        reusedSystems,
      },
      metricsKey,
      store,
      lanes: bars.lanes,
      stacks: input.stacks,
      layoutKey,
      systems,
    },
    unsupported: mergeUnsupported([
      score.unsupported,
      ...unsupportedOfBars(bars.lanes, range),
      unsupportedOfLayout(entries, input.visibleTracks[0] ?? 0),
    ]),
  };
}

/** The same metrics have the same key, whoever made them. */
const metricsKeyOf = remember((metrics: EngraveMetrics) => JSON.stringify(metrics));

/** The laid systems with the header above them, on pages where the score is printed. */
function documentOf(
  song: SongModel,
  { options, input, header, contentWidth, pages }: DocumentPlan,
  entries: readonly SystemCacheEntry[],
): EngravedDocument {
  const { metrics, width } = options;
  const { pxPerSpace } = input;
  const margin = metrics.pageMargin * pxPerSpace;
  // On the screen the header belongs to the first system, on paper to the first page.
  const headerOrigin = pages ? 0 : (entries[0]?.aligned.y ?? 0);
  const headerPrimitives = entries[0]
    ? emitScoreHeader({
        layout: header,
        left: margin,
        top: margin - headerOrigin,
        right: width - margin,
        metrics,
        pxPerSpace,
      })
    : [];
  const placedHeader: PlacedHeader | undefined =
    headerPrimitives.length > 0 && !pages
      ? { primitives: headerPrimitives, y: margin, height: header.height * pxPerSpace }
      : undefined;
  const printed = pages
    ? emitPages(song, options, pages.setup, pages.placements, contentWidth, headerPrimitives)
    : [];

  const size = documentSizeOf(entries, input);
  return {
    documentSize:
      pages && printed.length > 0 ? { ...size, height: printed.length * pages.setup.pageHeight } : size,
    systems: entries.map((entry, index) =>
      index === 0 && placedHeader ? engravedSystem(entry, placedHeader) : systemWithoutHeader(entry),
    ),
    pages: printed,
    addressIndex: buildAddressIndex(
      entries.map(({ aligned }) => aligned),
      song.tracks.length,
      pxPerSpace,
    ),
    hitIndex: { systems: entries.map(placedHitSystem) },
    palette: input.visibleTracks.flatMap((index) => trackColorOf(song.tracks[index]!) ?? []),
    version: 1,
  };
}

/** The asked-for bars; undefined for the whole song. Throws when they are not bars of it. */
function resolveBarRange(options: Pick<EngraveOptions, "barRange">, barCount: number): BarRange | undefined {
  if (!options.barRange) return undefined;
  const { firstBar, lastBar } = options.barRange;
  const range = `${firstBar}..${lastBar}`;
  if (!Number.isInteger(firstBar) || !Number.isInteger(lastBar)) {
    throw new Error(`engrave: barRange must be whole bar indexes from 0: ${range}`);
  }
  if (firstBar > lastBar) throw new Error(`engrave: barRange ends before it begins: ${range}`);
  if (firstBar < 0 || lastBar >= barCount) {
    throw new Error(`engrave: barRange leaves the score: ${range} of ${barCount} bars`);
  }
  return { firstBar, lastBar };
}

interface PlacedHeader {
  /** They count from the first system's top. */
  readonly primitives: readonly Primitive[];
  /** Pixels in the document. */
  readonly y: number;
  readonly height: number;
}

/** A system as the document has it. The first one owns the header. What it is drawn with is found when asked for. */
function engravedSystem({ aligned, emitted }: SystemCacheEntry, header?: PlacedHeader): EngravedSystem {
  const y = header?.y ?? aligned.y;
  return {
    y,
    height: aligned.y + aligned.height - y,
    originY: aligned.y,
    firstBar: aligned.firstBar,
    lastBar: aligned.lastBar,
    staves: aligned.staves.map(({ top, lineGap, lineCount, lineThickness }) => ({
      top,
      lineGap,
      lineCount,
      lineThickness,
    })),
    get segments() {
      return header ? [inPlace(header.primitives), ...emitted.segments] : emitted.segments;
    },
  };
}

/* A system that an edit leaves where it is keeps its records. */
const systemWithoutHeader = remember((entry: SystemCacheEntry) => engravedSystem(entry));
const placedHitSystem = remember(({ hit, aligned }: SystemCacheEntry) => translateHitSystem(hit, aligned.y));

/** As wide as its widest system in one endless line, else as the view; a page margin lies around the music. */
function documentSizeOf(
  systems: readonly SystemCacheEntry[],
  { horizontal, width, metrics, pxPerSpace }: LayoutInput,
): { readonly width: number; readonly height: number } {
  const margin = metrics.pageMargin * pxPerSpace;
  const rightEdges = systems.map(({ aligned }) => {
    const bar = aligned.bars.at(-1);
    return bar ? bar.x + bar.width : margin;
  });
  const last = systems.at(-1)?.aligned;
  return {
    width: horizontal ? Math.max(margin, ...rightEdges) + margin : width,
    height: (last ? last.y + last.height : margin) + margin,
  };
}
