const ROUNDING_ERROR = 1e-6;

/**
 * The scrolling element of the score: a spacer as large as the document gives it its scroll range, a canvas
 * as large as the viewport stays pinned before it, and marks lie on an overlay as large as the document.
 */
export class ScoreSurface {
  readonly container = element("qv-tab-container", {
    position: "relative",
    overflowY: "scroll",
    overflowX: "hidden",
    width: "100%",
    height: "100%",
    // The view keeps the reading position itself.
    overflowAnchor: "none",
  });
  readonly canvas: HTMLCanvasElement;
  readonly overlay = element("qv-tab-overlay", {
    position: "absolute",
    top: "0",
    left: "0",
    width: "100%",
    pointerEvents: "none",
  });
  readonly #spacer = element("qv-tab-spacer", {});

  constructor(host: HTMLElement) {
    this.canvas = document.createElement("canvas");
    this.canvas.className = "qv-tab-canvas";
    Object.assign(this.canvas.style, { position: "sticky", top: "0", left: "0", display: "block" });
    this.container.append(this.canvas, this.#spacer, this.overlay);
    host.append(this.container);
  }

  get viewportWidth(): number {
    return this.container.clientWidth;
  }

  get viewportHeight(): number {
    return this.container.clientHeight;
  }

  get scrollTop(): number {
    return this.container.scrollTop;
  }

  set scrollTop(value: number) {
    this.container.scrollTop = value;
  }

  get scrollLeft(): number {
    return this.container.scrollLeft;
  }

  set scrollLeft(value: number) {
    this.container.scrollLeft = value;
  }

  setDocumentHeight(height: number): void {
    const size = `${Math.max(0, height)}px`;
    this.#spacer.style.height = size;
    this.overlay.style.height = size;
  }

  /** Null for a document as wide as the viewport, which then doesn't scroll sideways. */
  setDocumentWidth(width: number | null): void {
    const size = width === null ? null : `${Math.max(0, width)}px`;
    this.container.style.overflowX = size === null ? "hidden" : "auto";
    this.#spacer.style.width = size ?? "";
    this.overlay.style.width = size ?? "100%";
  }

  /**
   * Fits the canvas to the viewport, in whole device pixels: shown a fraction larger or smaller than it is, it
   * would blur. True when its pixel size changed, which also emptied it.
   */
  syncBackingStore(ratio: number): boolean {
    const { canvas } = this;
    const width = wholePixels(this.viewportWidth, ratio);
    const height = wholePixels(this.viewportHeight, ratio);
    canvas.style.width = `${width / ratio}px`;
    canvas.style.height = `${height / ratio}px`;
    canvas.style.marginBottom = `${-height / ratio}px`;
    if (canvas.width === width && canvas.height === height) return false;
    canvas.width = width;
    canvas.height = height;
    return true;
  }

  destroy(): void {
    this.container.remove();
  }
}

/** How many whole device pixels fit into a length. */
const wholePixels = (length: number, ratio: number): number =>
  Math.max(1, Math.floor(length * ratio + ROUNDING_ERROR));

function element(className: string, style: Partial<CSSStyleDeclaration>): HTMLDivElement {
  const created = document.createElement("div");
  created.className = className;
  Object.assign(created.style, style);
  return created;
}
