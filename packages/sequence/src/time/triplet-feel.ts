import type { TripletFeel } from "@quavrelle/model";

/** A pair of equal notes is played long and short: the written length of each, and the played one of the first. */
interface Swing {
  readonly interval: number;
  readonly firstTicks: number;
}

const SWINGS: Readonly<Record<TripletFeel, Swing>> = {
  triplet8th: { interval: 480, firstTicks: 640 },
  dotted8th: { interval: 480, firstTicks: 720 },
  triplet16th: { interval: 240, firstTicks: 320 },
  dotted16th: { interval: 240, firstTicks: 360 },
};

interface PlayedPlace {
  readonly onsetTick: number;
  readonly playTicks: number;
}

/** Where in its bar a beat is really played, and how long: the bar's feel swings its pairs of notes. */
export function tripletFeelPlacement(
  feel: TripletFeel | undefined,
  offsetTick: number,
  ticks: number,
): PlayedPlace {
  const swing = feel && SWINGS[feel];
  if (swing) {
    const { interval, firstTicks } = swing;
    const place = offsetTick % (2 * interval);
    if (place === 0 && ticks === interval) return { onsetTick: offsetTick, playTicks: firstTicks };
    if (place === interval && ticks >= interval) {
      const playTicks = ticks === interval ? 2 * interval - firstTicks : ticks;
      return { onsetTick: offsetTick + firstTicks - interval, playTicks };
    }
  }
  return { onsetTick: offsetTick, playTicks: ticks };
}
