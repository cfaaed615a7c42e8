/*
 * Draws the bracket of an alternate ending as lines and text, one bar at a time. The measured
 * height, in staff spaces, fixes how far the top line stands above the edge of the volta band. The
 * open and close flags decide which ends get a hook, and the text comes with the opening hook.
 */
import type { Primitive } from "@quavrelle/paint";
import { line, text } from "../draw.ts";
import type { EngraveMetrics } from "../metrics.ts";
import type { AlignedBar, AlignedStaff } from "../types/aligned.ts";
import { AboveBand } from "../types/bands.ts";
import type { VoltaLayout } from "../types/effects.ts";
import { bandLine } from "./band-line.ts";

/** The bracket of an alternate ending over one bar. */
export function emitVolta(
  volta: VoltaLayout | null,
  bar: AlignedBar,
  staff: AlignedStaff,
  metrics: EngraveMetrics,
  pxPerSpace: number,
): readonly Primitive[] {
  if (!volta) return [];
  const padding = metrics.voltaPadding * pxPerSpace;
  const size = metrics.voltaTextSize * pxPerSpace;
  const thickness = metrics.voltaLineThickness * pxPerSpace;
  const left = bar.x + (volta.indent ? padding : 0);
  const right = bar.x + bar.width;
  const edge = bandLine(staff, { side: "above", band: AboveBand.volta }, 0);
  const top = edge - volta.height * pxPerSpace;
  // The hooks end one padding short of the band's edge, so they do not touch what stands below it.
  const bottom = edge - padding;
  const primitives: Primitive[] = [line(left, top, right, top, thickness)];
  if (volta.openLine) {
    primitives.push(
      line(left, top, left, bottom, thickness),
      text(volta.text, left + padding, top + padding + size / 2, size),
    );
  }
  if (volta.closeLine) primitives.push(line(right, top, right, bottom, thickness));
  return primitives;
}
