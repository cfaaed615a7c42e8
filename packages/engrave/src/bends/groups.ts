import type { EngraveMetrics } from "../metrics.ts";
import type {
  BendFrame,
  BendGraph,
  BendGroup,
  BendGroupLayout,
  BendLabelSlot,
  BendPath,
} from "../types/bends.ts";
import { headBendFrame, solveBendPath, tabBendFrame } from "./paths.ts";

/*
 * The bends of one beat that move alike share one curve above the staff: it follows the widest of them, and the
 * others only start at their own string.
 */

const maxValueOf = ({ points }: BendGraph): number => Math.max(...points.map(({ value }) => value));

/** Equal for bends that can share a curve: the same points, rising and falling alike. */
function shapeOf({ points, rise }: BendGraph): string {
  const places = points.map(({ offset, value }) => `${offset}${value === 0 ? "z" : "v"}`);
  const steps = points
    .slice(1)
    .map(({ value }, index) => {
      const change = value - points[index]!.value;
      return change === 0 ? "=" : change > 0 ? "+" : "-";
    })
    .join("");
  return `${rise ? "r" : ""}|${places.join(",")}|${steps}`;
}

const leads = (a: BendGraph, b: BendGraph): boolean =>
  maxValueOf(a) > maxValueOf(b) || (maxValueOf(a) === maxValueOf(b) && a.string < b.string);

export function groupBends(bends: readonly BendGraph[]): readonly BendGroup[] {
  const groups = new Map<string, BendGraph[]>();
  for (const bend of bends) {
    const key = `${bend.voiceIndex}:${bend.beatIndex}:${bend.graceIndex ?? ""}:${shapeOf(bend)}`;
    const members = groups.get(key);
    if (members) members.push(bend);
    else groups.set(key, [bend]);
  }
  return [...groups.values()].map((members) => ({
    members,
    leader: members.reduce((leader, bend) => (leads(bend, leader) ? bend : leader)),
  }));
}

/** Where the leader changes its value, with all values that the group reaches there. */
function labelSlots({ members, leader }: BendGroup, { ys, riseFrom }: BendPath): readonly BendLabelSlot[] {
  const slots: BendLabelSlot[] = [];
  let from = riseFrom === undefined ? undefined : { value: 0, y: riseFrom };
  leader.points.forEach(({ value }, toIndex) => {
    const y = ys[toIndex]!;
    if (from && value !== from.value) {
      const values = new Set(members.map(({ points }) => points[toIndex]!.value).filter((own) => own !== 0));
      slots.push({
        toIndex,
        baseY: value > from.value ? y : from.y,
        values: [...values].sort((a, b) => a - b),
      });
    }
    from = { value, y };
  });
  return slots;
}

function bendGroupLayout(
  group: BendGroup,
  frameOf: (bend: BendGraph) => BendFrame,
  metrics: EngraveMetrics,
): BendGroupLayout {
  const { members, leader } = group;
  const frames = members.map(frameOf);
  const frame = {
    ...frameOf(leader),
    zeroStart: Math.min(...frames.map(({ zeroStart }) => zeroStart)),
    riseStart: Math.min(...frames.map(({ riseStart }) => riseStart)),
  };
  const shared = solveBendPath(leader.points, leader.rise, frame, metrics);
  const paths = new Map<BendGraph, BendPath>();
  members.forEach((bend, index) => {
    const startsAtString = bend.points[0]!.value === 0 && !bend.rise;
    const ys = startsAtString ? [frames[index]!.zeroStart, ...shared.ys.slice(1)] : shared.ys;
    paths.set(bend, { ys, riseFrom: shared.riseFrom });
  });
  return { paths, shared, slots: labelSlots(group, shared) };
}

export const tabBendGroupLayout = (
  group: BendGroup,
  lineCount: number,
  metrics: EngraveMetrics,
): BendGroupLayout => bendGroupLayout(group, (bend) => tabBendFrame(bend, lineCount, metrics), metrics);

/** The same on a staff with noteheads. `topOf` gives the top of a bent head, in staff spaces below the top line. */
export function headBendGroupLayout(
  group: BendGroup,
  topOf: (bend: BendGraph) => number | undefined,
  metrics: EngraveMetrics,
): BendGroupLayout {
  const tops = new Map(group.members.map((bend) => [bend, topOf(bend) ?? 0]));
  const highest = Math.min(...tops.values());
  return bendGroupLayout(group, (bend) => headBendFrame(tops.get(bend)!, highest), metrics);
}
