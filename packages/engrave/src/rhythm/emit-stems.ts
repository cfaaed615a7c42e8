import type { NoteValue, StemDirection } from "@quavrelle/model";
import type { Primitive } from "@quavrelle/paint";
import { glyph, line } from "../draw.ts";
import type { EngraveMetrics } from "../metrics.ts";
import { staffBeatKey } from "../pitch/staff-beats.ts";
import type { BeamGroup, StemEntry, StemPlan } from "../types/rhythm.ts";
import type { StaffKind } from "../types/staff.ts";
import { beamCount } from "./beams.ts";
import { emitBeams, levelLine, lineYAt, resolveBeamLine } from "./emit-beams.ts";
import { flagGlyph } from "./flags.ts";

/** Pixels from the system's top. */
interface StemContext {
  readonly beams: readonly BeamGroup[];
  readonly plan: StemPlan | null;
  /** X of a beat's stem; undefined for a beat that was not drawn. */
  readonly xOf: (voiceIndex: number, beatIndex: number) => number | undefined;
  readonly staffTop: number;
  /** Where stems that point down begin: below the frets on tablature. */
  readonly staffBottom: number;
  readonly metrics: EngraveMetrics;
  readonly pxPerSpace: number;
}

/** On tablature only the first two voices show their rhythm, and rhythm slashes are those of the first. */
export function visibleVoices<Group extends { readonly voiceIndex: number }>(
  groups: readonly Group[],
  kind: StaffKind,
): readonly Group[] {
  if (kind !== "tab" && kind !== "slash") return groups;
  const shown = kind === "tab" ? 2 : 1;
  return groups.filter((group) => group.voiceIndex < shown);
}

function emitFlag(
  flags: number,
  direction: StemDirection,
  x: number,
  tipY: number,
  px: number,
): readonly Primitive[] {
  const name = flagGlyph(flags, direction);
  return name ? [glyph(name, x, tipY, px)] : [];
}

/** Where a stem begins: at its head, or at the staff's edge without a plan. */
function anchorY(context: StemContext, direction: StemDirection, beat: StemEntry): number {
  const foot = context.plan?.feet.get(staffBeatKey(beat.voiceIndex, beat.beatIndex));
  if (foot !== undefined) return context.staffTop + foot * context.pxPerSpace;
  return direction === "up" ? context.staffTop : context.staffBottom;
}

function tipYOf(context: StemContext, direction: StemDirection, groupIndex: number): number {
  const { plan, staffTop, staffBottom, metrics, pxPerSpace: px } = context;
  const tip = plan?.tips[groupIndex];
  if (tip !== undefined) return staffTop + tip * px;
  return direction === "up" ? staffTop - metrics.stemLength * px : staffBottom + metrics.stemLength * px;
}

/** Stems, flags and beams of a staff bar. */
export function emitStems(context: StemContext): readonly Primitive[] {
  const { metrics, pxPerSpace: px, plan, staffTop } = context;
  const primitives: Primitive[] = [];
  for (const [groupIndex, group] of context.beams.entries()) {
    const { direction, beats } = group;
    const xs = beats.map((beat) => context.xOf(beat.voiceIndex, beat.beatIndex));
    const level = tipYOf(context, direction, groupIndex);
    const tips = (plan?.candidates[groupIndex] ?? []).map((tip) =>
      tip === undefined ? undefined : staffTop + tip * px,
    );
    const beam = resolveBeamLine(direction, xs, tips, metrics.beamMaxSlope * px) ?? levelLine(level);
    beats.forEach((beat, index) => {
      const x = xs[index];
      if (x === undefined) return;
      const foot = anchorY(context, direction, beat);
      primitives.push(line(x, foot, x, lineYAt(beam, x), metrics.stemThickness * px));
    });
    const [x] = xs;
    if (beats.length > 1) primitives.push(...emitBeams(group, xs, beam, metrics, px));
    else if (x !== undefined) primitives.push(...emitFlag(beats[0]!.beamCount, direction, x, level, px));
  }
  return primitives;
}

interface GraceStemRequest {
  readonly x: number;
  readonly direction: StemDirection;
  readonly duration: NoteValue;
  /** Y of the head where the stem begins and of the one it passes last; undefined on tablature. */
  readonly heads: { readonly foot: number; readonly far: number } | undefined;
  readonly staffTop: number;
  readonly staffBottom: number;
  readonly metrics: EngraveMetrics;
  /** Already scaled for grace notes. */
  readonly pxPerSpace: number;
}

/** The stem and flag of a grace note. */
export function emitGraceStem(request: GraceStemRequest): readonly Primitive[] {
  const { x, direction, duration, heads, metrics, pxPerSpace: px } = request;
  const isUp = direction === "up";
  const edge = isUp ? request.staffTop : request.staffBottom;
  const tip = (heads?.far ?? edge) + (isUp ? -1 : 1) * metrics.stemLength * px;
  return [
    line(x, heads?.foot ?? edge, x, tip, metrics.stemThickness * px),
    ...emitFlag(beamCount(duration), direction, x, tip, px),
  ];
}
