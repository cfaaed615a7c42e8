import { onDemand } from "./on-demand.ts";
import { staffBottomOf } from "./staff-places.ts";
import type { AlignedSystem, PlacedBar } from "./types/aligned.ts";
import type { ColumnCell } from "./types/columns.ts";
import type { HitBar, HitBeat, HitStaff, HitStaffBar, HitSystem } from "./types/document.ts";

/** Bands that meet half-way between the staves and together fill the system's height. */
function staffBands({ staves, height }: AlignedSystem): HitStaff[] {
  const borders = staves.slice(1).map((staff, index) => (staffBottomOf(staves[index]!) + staff.top) / 2);
  return staves.map(({ trackIndex, kind, top, lineGap, lineCount }, index) => ({
    trackIndex,
    kind,
    top: borders[index - 1] ?? 0,
    bottom: borders[index] ?? height,
    lineTop: top,
    lineGap,
    lineCount,
  }));
}

interface GrowingBeat extends HitBeat {
  end: number;
}

function toHitBeat({ isGrace, beatIndex, graceIndex }: ColumnCell, x: number, end: number): GrowingBeat {
  if (!isGrace) return { beatIndex, x, end };
  return graceIndex === 0
    ? { beatIndex, x, end, isGrace: true }
    : { beatIndex, x, end, isGrace: true, graceIndex };
}

/** Every beat reaches to the next one of its voice; the first and last to the ends of the bar. */
function spanBeats(bar: PlacedBar, staffIndex: number, end: number): HitStaffBar["voices"] {
  const voices: GrowingBeat[][] = [];
  for (const { x, column } of bar.staves[staffIndex]!.columns) {
    for (const cell of column.cells) {
      voices[cell.voiceIndex] ??= [];
      const beats = voices[cell.voiceIndex]!;
      const previous = beats.at(-1);
      if (previous) previous.end = x;
      beats.push(toHitBeat(cell, previous ? x : bar.x, end));
    }
  }
  return voices.flatMap((beats, voiceIndex) => [{ voiceIndex, beats }]);
}

/** A bar that stays in its place keeps its spans. */
const hitBars = new WeakMap<PlacedBar, HitBar>();

function hitBar(bar: PlacedBar, end: number): HitBar {
  const known = hitBars.get(bar);
  if (known?.end === end) return known;
  const { barIndex, x } = bar;
  const staves = bar.origin.staves.map((_, staffIndex): HitStaffBar => {
    const voices = onDemand(() => spanBeats(bar, staffIndex, end));
    return {
      get voices() {
        return voices();
      },
    };
  });
  const hit = { barIndex, x, end, staves };
  hitBars.set(bar, hit);
  return hit;
}

/** The way back from a point of a system to a beat, in the system's own coordinates. */
export function hitSystem(system: AlignedSystem): HitSystem {
  const bars = system.bars.map((bar, index) => hitBar(bar, system.bars[index + 1]?.x ?? bar.x + bar.width));
  return { top: 0, bottom: system.height, staves: staffBands(system), bars };
}

/** The same record when it does not move. */
export function translateHitSystem(hit: HitSystem, dy: number): HitSystem {
  if (dy === 0) return hit;
  return {
    ...hit,
    top: hit.top + dy,
    bottom: hit.bottom + dy,
    staves: hit.staves.map((staff) => ({
      ...staff,
      top: staff.top + dy,
      bottom: staff.bottom + dy,
      lineTop: staff.lineTop + dy,
    })),
  };
}
