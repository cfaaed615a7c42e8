import type { SongModel } from "@quavrelle/model";
import { markerIndexAt, type SequenceDocument, type SequenceMarker } from "@quavrelle/sequence";
import type { SequenceVisual } from "@quavrelle/view";

/** Moves the score's playback cursor with the music, and the score with the cursor. */
export class CursorGuide {
  readonly #visual: SequenceVisual;
  #markers: readonly SequenceMarker[] = [];
  /** The bar shown last, and which time it was played. */
  #shown = "";
  #isScrollPending = false;

  constructor(visual: SequenceVisual) {
    this.#visual = visual;
  }

  prepare(document: SequenceDocument, song: SongModel): void {
    this.#markers = document.markers;
    this.#visual.prepare(document, song);
    this.#forget();
  }

  /** Playing starts somewhere else. */
  restart(): void {
    this.#visual.reset();
    this.#forget();
  }

  /**
   * Follows the music, between the beats as well. With no speed it waits. The score scrolls a step after the cursor has
   * reached a new bar.
   */
  follow(position: number, speed: number): void {
    if (this.#isScrollPending) this.#visual.scrollToCurrent();
    this.#isScrollPending = false;
    const marker = this.#show(position, true, speed);
    if (!marker) return;
    const bar = `${marker.bar}:${marker.repeatPass}`;
    this.#isScrollPending = bar !== this.#shown;
    this.#shown = bar;
  }

  /** Rests on the beat at the position. */
  rest(position: number, isScrolledTo = false): void {
    this.#show(position, false);
    if (isScrolledTo) this.#visual.scrollToCurrent();
  }

  #forget(): void {
    this.#shown = "";
    this.#isScrollPending = false;
  }

  #show(position: number, isMoving: boolean, speed = 0): SequenceMarker | undefined {
    const index = markerIndexAt(this.#markers, position);
    const marker = this.#markers[index];
    if (!marker) return undefined;
    const next = this.#markers[index + 1];
    const isOnTheWay = isMoving && next?.repeatPass === marker.repeatPass && next.at > marker.at;
    this.#visual.showBeat(
      index,
      isOnTheWay ? Math.min(1, (position - marker.at) / (next.at - marker.at)) : 0,
      speed,
    );
    return marker;
  }
}

/** One visual for several; one that fails doesn't keep the others from going on. */
export function combineSequenceVisuals(visuals: readonly SequenceVisual[]): SequenceVisual {
  const each = (operation: string, show: (visual: SequenceVisual) => void) => {
    for (const visual of visuals) showSafely(operation, () => show(visual));
  };
  return {
    prepare: (document, song) => each("prepare", (visual) => visual.prepare(document, song)),
    showBeat: (...place) => each("showBeat", (visual) => visual.showBeat(...place)),
    scrollToCurrent: () => each("scrollToCurrent", (visual) => visual.scrollToCurrent()),
    reset: () => each("reset", (visual) => visual.reset()),
  };
}

/** Runs a part of what is shown while the song plays. When it fails, the music and all else go on. */
export function showSafely(operation: string, show: () => void): void {
  try {
    show();
  } catch (error) {
    console.error(`[sequence] a visual implementation failed in ${operation}:`, error);
  }
}
