import type { Rect } from "@quavrelle/paint";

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
  #viewport: Rect | null = null;
  #documentSize: DocumentSize | null = null;
  /** The picture after which the scroll range follows the document. */
  #fitting: number | null = null;

  constructor(host: HTMLElement) {
    this.canvas = document.createElement("canvas");
    this.canvas.className = "qv-tab-canvas";
    Object.assign(this.canvas.style, { position: "sticky", top: "0", left: "0", display: "block" });
    this.container.append(this.canvas, this.#spacer, this.overlay);
    // Before all others that listen.
    this.container.addEventListener("scroll", this.measureAnew, { passive: true });
    host.append(this.container);
  }

  /**
   * What of the document is in view. The browser is asked only when that may have changed: in the middle of an edit its
   * answer would cost another layout of the whole window. What others scroll is known from the next frame on.
   */
  get viewport(): Rect {
    const { container } = this;
    this.#viewport ??= {
      x: container.scrollLeft,
      y: container.scrollTop,
      width: container.clientWidth,
      height: container.clientHeight,
    };
    return this.#viewport;
  }

  /** To be called when the container may have got another size. */
  measureAnew = (): void => {
    this.#viewport = null;
  };

  scrollTo(x: number, y: number): void {
    const { viewport } = this;
    if (Math.abs(viewport.x - x) < ROUNDING_ERROR && Math.abs(viewport.y - y) < ROUNDING_ERROR) return;
    if (this.#fitting !== null) this.#fitDocument();
    this.container.scrollLeft = x;
    this.container.scrollTop = y;
    this.measureAnew();
  }

  /**
   * A width of null is that of the viewport, and nothing scrolls sideways. Where the viewport stays in its place, the scroll
   * range follows after the next picture: the browser arranges all layers of the window anew for it.
   */
  setDocumentSize(width: number | null, height: number): void {
    const last = this.#documentSize;
    if (last?.width === width && last.height === height) return;
    this.#documentSize = { width, height };
    const { x, y, ...view } = this.viewport;
    const staysInPlace =
      (y === 0 || y + view.height <= height) && (x === 0 || x + view.width <= (width ?? 0));
    const scrollsAsBefore = last && (last.width === null) === (width === null);
    if (staysInPlace && scrollsAsBefore)
      this.#fitting ??= requestAnimationFrame(() => setTimeout(() => this.#fitDocument()));
    else this.#fitDocument();
  }

  #fitDocument(): void {
    if (this.#fitting !== null) cancelAnimationFrame(this.#fitting);
    this.#fitting = null;
    if (!this.#documentSize) return;
    const { width, height } = this.#documentSize;
    const size = { width: width === null ? "" : pixels(width), height: pixels(height) };
    Object.assign(this.#spacer.style, size);
    Object.assign(this.overlay.style, { ...size, width: size.width || "100%" });
    this.container.style.overflowX = width === null ? "hidden" : "auto";
    this.measureAnew();
  }

  /**
   * Fits the canvas to the viewport, in whole device pixels: shown a fraction larger or smaller than it is, it
   * would blur. True when its pixel size changed, which also emptied it.
   */
  syncBackingStore(ratio: number): boolean {
    const { canvas } = this;
    const width = wholePixels(this.viewport.width, ratio);
    const height = wholePixels(this.viewport.height, ratio);
    canvas.style.width = `${width / ratio}px`;
    canvas.style.height = `${height / ratio}px`;
    canvas.style.marginBottom = `${-height / ratio}px`;
    if (canvas.width === width && canvas.height === height) return false;
    canvas.width = width;
    canvas.height = height;
    return true;
  }

  destroy(): void {
    if (this.#fitting !== null) cancelAnimationFrame(this.#fitting);
    this.container.remove();
  }
}

interface DocumentSize {
  readonly width: number | null;
  readonly height: number;
}

const pixels = (length: number): string => `${Math.max(0, length)}px`;

/** How many whole device pixels fit into a length. */
const wholePixels = (length: number, ratio: number): number =>
  Math.max(1, Math.floor(length * ratio + ROUNDING_ERROR));

function element(className: string, style: Partial<CSSStyleDeclaration>): HTMLDivElement {
  const created = document.createElement("div");
  created.className = className;
  Object.assign(created.style, style);
  return created;
}
