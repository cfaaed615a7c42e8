import { clamp } from "@quavrelle/model";

export interface Rect {
  readonly x: number;
  readonly y: number;
  readonly width: number;
  readonly height: number;
}

const MARGIN = 24;

/**
 * Where the dial stands over the score: in the half that the cursor isn't in, or, where it would cover the cursor's
 * line of music there, too, at the bottom in the corner away from it.
 */
export function audioDialPlacement(
  score: Rect,
  system: Rect | null,
  panel: Pick<Rect, "width" | "height">,
): { readonly left: number; readonly top: number } {
  const bottom = score.y + score.height;
  const middle = score.y + score.height / 2;
  const within = (top: number) =>
    Math.max(
      score.y,
      clamp(top, score.y + MARGIN, Math.max(score.y + MARGIN, bottom - MARGIN - panel.height)),
    );
  const centred = score.x + Math.max(0, (score.width - panel.width) / 2);
  if (!system) return { left: centred, top: within(middle - panel.height / 2) };

  const isUpper = system.y + system.height / 2 < middle;
  const free = isUpper
    ? { from: Math.max(system.y + system.height, score.y) + MARGIN, to: bottom - MARGIN }
    : { from: score.y + MARGIN, to: Math.min(system.y, bottom) - MARGIN };
  if (free.to - free.from >= panel.height) {
    const centre = isUpper ? (middle + bottom) / 2 : (score.y + middle) / 2;
    return { left: centred, top: clamp(centre - panel.height / 2, free.from, free.to - panel.height) };
  }
  const isLeft = system.x + system.width / 2 < score.x + score.width / 2;
  const left = isLeft ? score.x + score.width - MARGIN - panel.width : score.x + MARGIN;
  return { left: Math.max(score.x, left), top: within(bottom - MARGIN - panel.height) };
}
