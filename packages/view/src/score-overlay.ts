/*
 * Lays one cursor box and a pool of selection boxes over the score, as absolutely positioned
 * elements that let clicks through. The setters pass rectangles to `place`, which moves and shows
 * a box; one without a rectangle is only hidden, ready for the next call.
 */
import type { Rect } from "@quavrelle/paint";

/** A plain cursor and selection over the score, for views that bring no marks of their own. */
export class ScoreOverlay {
  /** As large as the document; marks stand on it in document pixels. */
  readonly root: HTMLElement;
  readonly #cursor: HTMLElement;
  readonly #selection: HTMLElement[] = [];
  /**
   * Kept apart from the pool's length, which counts hidden boxes too.
   */
  #visibleSelectionCount = 0;

  constructor(root: HTMLElement) {
    this.root = root;
    this.#cursor = this.#add("qv-tab-cursor", "var(--qv-score-cursor, rgba(64, 128, 255, 0.85))");
  }

  get visibleSelectionCount(): number {
    return this.#visibleSelectionCount;
  }

  setCursor(rect: Rect | null): void {
    if (rect) place(this.#cursor, rect);
    else this.#cursor.style.display = "none";
  }

  setSelection(rects: readonly Rect[]): void {
    // The pool grows to the longest list so far and does not shrink: when one rectangle follows
    // three, two boxes stay, hidden.
    while (this.#selection.length < rects.length) {
      this.#selection.push(
        this.#add("qv-tab-selection", "var(--qv-score-selection, rgba(64, 128, 255, 0.18))"),
      );
    }
    this.#selection.forEach((element, index) => {
      const rect = rects[index];
      if (rect) place(element, rect);
      else element.style.display = "none";
    });
    this.#visibleSelectionCount = rects.length;
  }

  destroy(): void {
    for (const element of [this.#cursor, ...this.#selection]) element.remove();
  }

  #add(className: string, background: string): HTMLElement {
    const element = document.createElement("div");
    element.className = className;
    // The corner is fixed at 0, 0 because `place` shifts the box from there by its transform.
    Object.assign(element.style, {
      position: "absolute",
      top: "0",
      left: "0",
      display: "none",
      background,
      pointerEvents: "none",
    });
    this.root.append(element);
    return element;
  }
}

function place(element: HTMLElement, { x, y, width, height }: Rect): void {
  Object.assign(element.style, {
    display: "block",
    transform: `translate(${x}px, ${y}px)`,
    width: `${width}px`,
    height: `${height}px`,
  });
}
