import { byWord, type Fermata, type FermataType } from "@quavrelle/model";
import { type GlyphName, glyphAdvance, type Primitive } from "@quavrelle/paint";
import { glyphHeight } from "../draw.ts";
import type { EngraveMetrics } from "../metrics.ts";
import { columnOnTimeX } from "../places.ts";
import { drawsOnStaves } from "../staves.ts";
import type { StaffBarScene } from "../types/aligned.ts";
import { AboveBand, type EffectContext, type MeasureMark } from "../types/marks.ts";
import type { TickColumn } from "../types/measured.ts";
import { bandGlyph, bandLine } from "./bands.ts";

const PLACE = { side: "above", band: AboveBand.fermata } as const;

/** The fermatas of a bar that stand over a beat of this staff. */
export const fermata: MeasureMark = (_, context, metrics, columns) => {
  const layout = measureFermata(context.masterBar.context.fermata, columns, context, metrics);
  if (layout.placements.length === 0) return null;
  return { bands: [{ ...PLACE, height: layout.height }], emit: (scene) => emitFermata(layout, scene) };
};

interface FermataLayout {
  readonly placements: readonly { readonly tick: number; readonly glyph: GlyphName }[];
  readonly height: number;
}

const NO_FERMATA: FermataLayout = { placements: [], height: 0 };

const GLYPHS = byWord<FermataType, GlyphName>({
  short: "fermataShortAbove",
  medium: "fermataAbove",
  long: "fermataLongAbove",
});

function measureFermata(
  fermatas: readonly Fermata[] | undefined,
  columns: readonly TickColumn[],
  context: EffectContext,
  metrics: EngraveMetrics,
): FermataLayout {
  if (!fermatas || !drawsOnStaves("standard", context)) return NO_FERMATA;
  const placements = fermatas.flatMap(({ offset, type }) => {
    const glyph = GLYPHS.get(type);
    const hasColumn = columns.some((column) => !column.isGrace && column.tick === offset);
    return glyph && hasColumn ? [{ tick: offset, glyph }] : [];
  });
  if (placements.length === 0) return NO_FERMATA;
  const inkHeight = Math.max(...placements.map(({ glyph }) => glyphHeight(glyph))) * metrics.fermataSize;
  return { placements, height: inkHeight + metrics.effectBandPadding };
}

function emitFermata(
  { placements }: FermataLayout,
  { staffBar, staff, metrics, pxPerSpace }: StaffBarScene,
): readonly Primitive[] {
  const size = metrics.fermataSize * pxPerSpace;
  const lineY = bandLine(staff, PLACE, metrics.effectBandPadding * pxPerSpace);
  return placements.flatMap(({ tick, glyph }) => {
    const placed = staffBar.columns.find(({ column }) => !column.isGrace && column.tick === tick);
    if (!placed) return [];
    const center = columnOnTimeX(placed, staff.kind, pxPerSpace);
    return [bandGlyph(glyph, center - (glyphAdvance(glyph) * size) / 2, lineY, size)];
  });
}
