import type { PlaybackCursor } from "@quavrelle/view";

/** The clock of an audio device moves in steps: the cursor may be a frame of the screen early or late. */
const TOLERANCE_MS = 1000 / 60;

/** What is further away was no delay, but a jump. */
const LONGEST_DELAY_MS = 250;

/**
 * Moves the playback cursor. The browser leads it along the way ahead by itself, as long as the music keeps to that:
 * moved by the page, each step would have the whole window composed anew.
 */
export function playbackCursorOf(element: HTMLElement): PlaybackCursor {
  let glide: Animation | null = null;
  let way: Way = [];
  let system = "";

  return {
    show(x, y, height, wayAhead) {
      const now = performance.now();
      const isSameSystem = system === `${y} ${height}`;
      const isWithin = (milliseconds: number) =>
        wayAhead !== undefined &&
        isSameSystem &&
        xAt(way, now - milliseconds) - 0.5 <= x &&
        x <= xAt(way, now + milliseconds) + 0.5;
      if (isWithin(TOLERANCE_MS)) return;
      // It makes up for a delay on its way to the next beat, and never steps back.
      const from = isWithin(LONGEST_DELAY_MS) ? xAt(way, now) : x;
      const ahead = wayAhead?.() ?? [];
      way = [
        { x: from, time: now },
        ...ahead.map((point) => ({ x: Math.max(from, point.x), time: now + 1000 * point.seconds })),
      ];
      system = `${y} ${height}`;
      glide?.cancel();
      const placed = (at: number) => `translate(${at}px, ${y}px)`;
      const end = way.at(-1)!;
      element.style.transform = placed(end.x);
      if (!isSameSystem) element.style.height = `${height}px`;
      const duration = end.time - now;
      if (duration === 0) return;
      const frames = way.map((point) => ({
        transform: placed(point.x),
        offset: (point.time - now) / duration,
      }));
      glide = element.animate(frames, { duration, fill: "backwards" });
      glide.startTime = now;
    },
  };
}

/** Where the cursor is when, on the page's clock. */
type Way = readonly { readonly x: number; readonly time: number }[];

/** Before its start and after its end, the way stands still. */
function xAt(way: Way, time: number): number {
  const index = way.findIndex((point) => point.time >= time);
  const to = way[index] ?? way.at(-1);
  const from = way[index - 1];
  if (!to) return Number.NaN;
  return from && index > 0 ? from.x + ((time - from.time) / (to.time - from.time)) * (to.x - from.x) : to.x;
}
