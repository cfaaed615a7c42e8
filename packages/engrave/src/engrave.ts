import { type SongModel, trackColorOf } from "@quavrelle/model";
import { type EngravedSystem, inPlace, type Primitive } from "@quavrelle/paint";
import { drawingHash } from "./hash.ts";
import { emitScoreHeader } from "./header.ts";
import { buildAddressIndex, translateHitSystem } from "./indexes.ts";
import { laySystems } from "./lay-systems.ts";
import { measureSong } from "./measure-song.ts";
import type { BarRange, EngraveOptions } from "./options.ts";
import { emitPages } from "./pages.ts";
import { layoutKeyOf, normalize, planDocument } from "./plan-document.ts";
import type { LayoutInput } from "./types/aligned.ts";
import type { EngraveResult, EngraveSession, MeasurementStore, SystemCacheEntry } from "./types/document.ts";
import { mergeUnsupported, unsupportedOfBars, unsupportedOfLayout } from "./unsupported.ts";

/**
 * Turns a song into a laid-out score. The result depends on song and options alone; the session of the previous
 * call only saves the work that an edit did not undo. Errors begin with "engrave: ".
 */
export function engrave(
  song: SongModel,
  options: EngraveOptions,
  previousSession?: EngraveSession,
): EngraveResult {
  const { metrics } = options;
  const barCount = song.masterBars.length;
  const range = resolveBarRange(options, barCount);
  const metricsKey = JSON.stringify(metrics);
  const measured = previousSession?.metricsKey === metricsKey ? previousSession : undefined;
  const store: MeasurementStore = measured?.store ?? new WeakMap();

  const score = normalize(song, options);
  const { lanes, measuredBars, reusedBars } = measureSong(
    song,
    options,
    score.staves,
    measured?.lanes ?? [],
    store,
  );
  const plan = planDocument(song, options, score, lanes, range);
  const { input, plans, header, contentWidth } = plan;
  const { pxPerSpace } = input;
  const extendBarLines = song.extendBarLines === true;
  const layoutKey = layoutKeyOf(metricsKey, plan.options, input, extendBarLines, range);
  const { systems, reusedSystems } = laySystems({
    input,
    plans,
    headerHeight: header.height,
    extendBarLines,
    placements: plan.pages?.placements,
    previous: previousSession?.layoutKey === layoutKey ? previousSession : undefined,
  });

  const entries = [...systems.values()];
  const margin = metrics.pageMargin * pxPerSpace;
  // On the screen the header belongs to the first system, on paper to the first page.
  const headerOrigin = plan.pages ? 0 : (entries[0]?.aligned.y ?? 0);
  const headerPrimitives = entries[0]
    ? emitScoreHeader({
        layout: header,
        left: margin,
        top: margin - headerOrigin,
        right: options.width - margin,
        metrics,
        pxPerSpace,
      })
    : [];
  const placedHeader: PlacedHeader | undefined =
    headerPrimitives.length > 0 && !plan.pages
      ? { primitives: headerPrimitives, y: margin, height: header.height * pxPerSpace }
      : undefined;
  const pages = plan.pages
    ? emitPages(song, plan.options, plan.pages.setup, plan.pages.placements, contentWidth, headerPrimitives)
    : [];
  const lineThickness = metrics.staffLineThickness * pxPerSpace;

  const { width, height } = documentSizeOf(entries, input);
  const documentSize = {
    width,
    height: plan.pages && pages.length > 0 ? pages.length * plan.pages.setup.pageHeight : height,
  };
  return {
    document: {
      documentSize,
      systems: entries.map((entry, index) =>
        engravedSystem(entry, index === 0 ? placedHeader : undefined, lineThickness),
      ),
      pages,
      addressIndex: buildAddressIndex(
        entries.map(({ aligned }) => aligned),
        song.tracks.length,
        barCount,
        pxPerSpace,
      ),
      hitIndex: { systems: entries.map(({ hit, aligned }) => translateHitSystem(hit, aligned.y)) },
      palette: score.staves.flatMap(({ track }) => trackColorOf(track) ?? []),
      version: 1,
    },
    session: {
      stats: {
        measuredBars,
        reusedBars,
        alignedSystems: plans.length - reusedSystems,
        reusedSystems,
      },
      metricsKey,
      store,
      lanes,
      layoutKey,
      systems,
    },
    unsupported: mergeUnsupported([
      score.unsupported,
      ...unsupportedOfBars(lanes, range),
      unsupportedOfLayout(entries, input.visibleTracks[0] ?? 0),
    ]),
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
function engravedSystem(
  { aligned, emitted }: SystemCacheEntry,
  header: PlacedHeader | undefined,
  lineThickness: number,
): EngravedSystem {
  const y = header?.y ?? aligned.y;
  return {
    y,
    height: aligned.y + aligned.height - y,
    originY: aligned.y,
    firstBar: aligned.firstBar,
    lastBar: aligned.lastBar,
    staves: aligned.staves.map(({ top, lineGap, lineCount }) => ({ top, lineGap, lineCount, lineThickness })),
    get segments() {
      return header ? [inPlace(header.primitives), ...emitted.segments] : emitted.segments;
    },
    get contentKey() {
      return header ? `${drawingHash(header.primitives).digest()}|${emitted.contentKey}` : emitted.contentKey;
    },
  };
}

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
