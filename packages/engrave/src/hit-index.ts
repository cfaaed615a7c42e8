import { staffBottomOf } from "./heads.ts";
import type { AlignedBar, AlignedSystem, PlacedColumn } from "./types/aligned.ts";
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

type BeatStart = Pick<HitBeat, "beatIndex" | "x"> & {
  readonly isGrace: boolean;
  readonly graceIndex: number;
};

/** Beats in the order of the page: a grace note comes before the beat at whose x it stands. */
function compareStarts(a: BeatStart, b: BeatStart): number {
  return a.x - b.x || Number(b.isGrace) - Number(a.isGrace) || a.graceIndex - b.graceIndex;
}

function toHitBeat({ beatIndex, isGrace, graceIndex }: BeatStart, x: number, end: number): HitBeat {
  if (!isGrace) return { beatIndex, x, end };
  return graceIndex === 0
    ? { beatIndex, x, end, isGrace: true }
    : { beatIndex, x, end, isGrace: true, graceIndex };
}

/** Every beat reaches to the next one of its voice; the first and last to the ends of the bar. */
function hitStaffBar(columns: readonly PlacedColumn[], barX: number, barEnd: number): HitStaffBar {
  const voices: BeatStart[][] = [];
  for (const { x, column } of columns) {
    for (const { voiceIndex, beatIndex, isGrace, graceIndex } of column.cells) {
      voices[voiceIndex] ??= [];
      voices[voiceIndex].push({ beatIndex, x, isGrace, graceIndex });
    }
  }
  return {
    voices: voices.flatMap((starts, voiceIndex) => {
      starts.sort(compareStarts);
      const beats = starts.map((start, index) =>
        toHitBeat(start, index === 0 ? barX : start.x, starts[index + 1]?.x ?? barEnd),
      );
      return [{ voiceIndex, beats }];
    }),
  };
}

function hitBars(bars: readonly AlignedBar[]): HitBar[] {
  return bars.map(({ barIndex, x, width, staves }, index) => {
    const end = bars[index + 1]?.x ?? x + width;
    return { barIndex, x, end, staves: staves.map((staff) => hitStaffBar(staff.columns, x, end)) };
  });
}

/** The way back from a point of a system to a beat, in the system's own coordinates. */
export function hitSystem(system: AlignedSystem): HitSystem {
  return { top: 0, bottom: system.height, staves: staffBands(system), bars: hitBars(system.bars) };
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
