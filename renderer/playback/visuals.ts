import type { SequenceVisual } from "@quavrelle/view";

/** Runs a part of what is shown while the song plays. When it fails, the music and all else go on. */
export function showSafely(operation: string, show: () => void): void {
  try {
    show();
  } catch (error) {
    console.error(`[sequence] a visual implementation failed in ${operation}:`, error);
  }
}

/** One visual for several; one that fails doesn't keep the others from going on. */
export function combineSequenceVisuals(visuals: readonly SequenceVisual[]): SequenceVisual {
  const each = (operation: string, show: (visual: SequenceVisual) => void) => {
    for (const visual of visuals) showSafely(operation, () => show(visual));
  };
  return {
    prepare: (document, song) => each("prepare", (visual) => visual.prepare(document, song)),
    showBeat: (markerIndex, fraction) => each("showBeat", (visual) => visual.showBeat(markerIndex, fraction)),
    scrollToCurrent: () => each("scrollToCurrent", (visual) => visual.scrollToCurrent()),
    reset: () => each("reset", (visual) => visual.reset()),
  };
}
