import { type BarModel, clamp, type SustainPedal } from "@quavrelle/model";
import type { Primitive } from "@quavrelle/paint";
import { line, textWidth } from "../draw.ts";
import { bodyX } from "../heads.ts";
import type { EngraveMetrics } from "../metrics.ts";
import { drawsOnStaves } from "../staves.ts";
import type { StaffBarScene } from "../types/aligned.ts";
import type { EngraveStaff } from "../types/context.ts";
import { BelowBand, type EffectContext, type MeasureMark } from "../types/marks.ts";
import { bandLine, bandText } from "./bands.ts";
import { signaturesRight } from "./texts.ts";

const PLACE = { side: "below", band: BelowBand.sustainPedal } as const;

/** "Ped." where the pedal is pressed, and a line for as long as it is held. */
export const sustainPedal: MeasureMark = (_, context, metrics) => {
  const layout = measureSustainPedal(context.sustainPedals, context.sustainPedalDown, context, metrics);
  if (layout.segments.length === 0) return null;
  return { bands: [{ ...PLACE, height: layout.height }], emit: (scene) => emitSustainPedal(layout, scene) };
};

interface SustainPedalLayout {
  readonly segments: readonly {
    /** Fractions of the bar. */
    readonly from: number;
    readonly to: number;
    readonly startsHere: boolean;
    readonly endsHere: boolean;
  }[];
  readonly height: number;
}

const NO_PEDAL: SustainPedalLayout = { segments: [], height: 0 };
const PEDAL_TEXT = "Ped.";

const inTimeOrder = (pedals: readonly SustainPedal[]): readonly SustainPedal[] =>
  pedals.toSorted((a, b) => a.position - b.position);

/** The pedals of every bar, and whether they are down where it begins; undefined without any. */
export function sustainPedalCarry(marks: readonly BarModel["sustainPedals"][]): PedalCarry | undefined {
  if (!marks.some(Boolean)) return undefined;
  let isDown = false;
  return marks.map((sustainPedals) => {
    const atStart = isDown;
    const last = inTimeOrder(sustainPedals ?? []).at(-1);
    if (last) isDown = last.type === "down";
    return { sustainPedals, isDown: atStart };
  });
}

export type PedalCarry = readonly {
  readonly sustainPedals: readonly SustainPedal[] | undefined;
  readonly isDown: boolean;
}[];

/**
 * The pedals that a staff shows. Pianists look for them under their lower staff, whichever of the two has them: there
 * are none under the others.
 */
export function pedalsUnder(
  { track }: EngraveStaff,
  staves: readonly EngraveStaff[],
  own: PedalCarry | undefined,
): PedalCarry | undefined {
  const tracks = [...new Set(staves.map((staff) => staff.track))];
  const index = tracks.indexOf(track);
  if (tracks[index + 1]?.staffOfPrevious) return undefined;
  const first = tracks.findLastIndex((other, at) => at <= index && !other.staffOfPrevious);
  const instrument = tracks.slice(Math.max(0, first), index + 1).reverse();
  if (instrument.length === 1) return own;
  return sustainPedalCarry(
    track.bars.map((_, bar) => instrument.map(({ bars }) => bars[bar]?.sustainPedals).find(Boolean)),
  );
}

/** Where the pedal is held in a bar. Pressing it anew ends a segment without a sign of release. */
export function measureSustainPedal(
  pedals: readonly SustainPedal[] | undefined,
  isDownAtStart: boolean,
  context: EffectContext,
  metrics: EngraveMetrics,
): SustainPedalLayout {
  if ((!pedals && !isDownAtStart) || !drawsOnStaves("standard", context)) return NO_PEDAL;
  const segments: SustainPedalLayout["segments"][number][] = [];
  let held = isDownAtStart ? { from: 0, startsHere: false } : undefined;
  for (const { position, type } of inTimeOrder(pedals ?? [])) {
    const to = clamp(position, 0, 1);
    const isReleased = type !== "down";
    if (held && (isReleased || to > held.from)) segments.push({ ...held, to, endsHere: isReleased });
    held = isReleased ? undefined : { from: to, startsHere: true };
  }
  if (held) segments.push({ ...held, to: 1, endsHere: false });
  if (segments.length === 0) return NO_PEDAL;
  return { segments, height: metrics.effectTextSize + metrics.effectBandPadding };
}

/** The x of a fraction of the bar: where a beat begins, or a part of the way to the next one. */
function positionX(fraction: number, { bar, staffBar, pxPerSpace }: StaffBarScene): number {
  const beats = staffBar.columns.filter(({ column }) => !column.isGrace);
  const last = beats.at(-1)?.column;
  if (!last) return bar.contentX + fraction * bar.contentWidth;
  const tick = fraction * (last.tick + last.ticks);
  const index = beats.findLastIndex(({ column }) => column.tick <= tick + TOLERANCE);
  const [before, after] = [beats[index]!, beats[index + 1]];
  const x = bodyX(before, pxPerSpace);
  const end = after ? bodyX(after, pxPerSpace) : bar.contentX + bar.contentWidth;
  return x + (end - x) * clamp((tick - before.column.tick) / before.column.ticks, 0, 1);
}

/** Fractions of a bar are rounded: so many ticks don't part a pedal from its beat. */
const TOLERANCE = 1;

function emitSustainPedal({ segments }: SustainPedalLayout, scene: StaffBarScene): readonly Primitive[] {
  const { bar, staff, metrics, pxPerSpace } = scene;
  const size = metrics.effectTextSize * pxPerSpace;
  const gap = (metrics.spannerDashGap * pxPerSpace) / 2;
  const thickness = metrics.spannerLineThickness * pxPerSpace;
  const bandY = bandLine(staff, PLACE, metrics.effectBandPadding * pxPerSpace);
  const y = bandY + size / 2;
  const wordWidth = textWidth(PEDAL_TEXT, size, metrics.textAdvanceRatios) + gap;
  // The line in the next bar would run through a word that reaches into it.
  const wordX = (fraction: number) => Math.min(positionX(fraction, scene), bar.x + bar.width - wordWidth);
  return segments.flatMap(({ from, to, startsHere, endsHere }, index) => {
    const primitives: Primitive[] = [];
    // The line of a pedal that stays down runs on through the bar line, and in a new system begins behind the clef.
    let x = bar.isHead ? signaturesRight(scene) : bar.x;
    if (startsHere) {
      x = wordX(from);
      primitives.push(bandText(PEDAL_TEXT, x, bandY, size, "below"));
      x += wordWidth;
    }
    const isPressedAgain = segments[index + 1]?.from === to;
    const releasedX = isPressedAgain ? wordX(to) - gap : positionX(to, scene);
    const endX = endsHere || to < 1 ? releasedX : bar.x + bar.width;
    if (endX > x) primitives.push(line(x, y, endX, y, thickness));
    if (endsHere) {
      primitives.push(line(endX, y, endX, y - (metrics.spannerHookLength * pxPerSpace) / 2, thickness));
    }
    return primitives;
  });
}
