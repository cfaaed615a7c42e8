import {
  defaultEngraveOptions,
  type EngravedAddress,
  type EngravedDocument,
  type EngraveOptions,
  type EngraveStats,
  type UnsupportedItem,
} from "@quavrelle/engrave";
import { type CursorPosition, isSameValue, type SongModel } from "@quavrelle/model";
import type { PaintTheme, Rect } from "@quavrelle/paint";
import { addressGeometry, middleOf } from "./address-geometry.ts";
import { resolvePaintTheme } from "./element-theme.ts";
import { type HitPreferences, nearestHitTest } from "./hit-test.ts";
import { barsDrawnWith, distanceToCursor } from "./overlay-geometry.ts";
import {
  keepNextTile,
  paintDocumentTiled,
  type ShownTiles,
  type TiledPaint,
  type TilePaintReport,
} from "./paint-tiles.ts";
import { watchPixelRatio } from "./pixel-ratio.ts";
import { ScoreSurface } from "./score-surface.ts";
import {
  followBar,
  type ScrollAnchor,
  type ScrollPosition,
  scrollPositionFor,
  takeScrollAnchor,
  topVisibleBarOf,
} from "./scroll-anchor.ts";
import { columnOf, scrollPositionToShow } from "./scroll-to-show.ts";
import { signAt } from "./sign-at.ts";
import { logFailure, SongLayout } from "./song-layout.ts";
import { TileCache } from "./tile-cache.ts";
import { createPath2D, createTileRasterizer } from "./tile-rasterizer.ts";
import { TILE_HEIGHT } from "./tiles.ts";
import { whenIdle } from "./when-idle.ts";

/** The options that a view leaves to its owner. */
type TabViewSettings = Partial<Pick<EngraveOptions, "scale" | "layoutMode" | "visibleTracks">>;

export interface TabViewOptions {
  readonly host: HTMLElement;
  readonly engrave?: TabViewSettings;
  /** Absent: what the host's style says. */
  readonly theme?: PaintTheme;
  readonly tileHeight?: number;
  /** Memory for painted tiles. The view takes more when its viewport needs it. */
  readonly cacheBudgetBytes?: number;
  /** Called after every engraving, when the new document is on show, or nothing where there is none. */
  readonly onEngraved?: () => void;
  /** Called when scrolling, or another size, brings other parts of the document near the viewport. */
  readonly onNearby?: (area: Rect) => void;
  /** The place that stays in view whenever the music is laid out anew, unless it was out of view before. */
  readonly keepInView?: () => EngravedAddress;
}

const CACHE_BUDGET_BYTES = 64 * 1024 * 1024;

/** How far ahead music is drawn before anybody scrolls there, in viewports. */
const LOOK_AHEAD = 3;

/** Who types changes the same tiles again and again: they are cached after the last of the notes. */
const TYPING_PAUSE_MS = 1000;

/**
 * Shows a song in a host element: engraves it for the viewport's width, paints what is in view and answers
 * what lies where. When a song cannot be engraved, the error is logged and the view is empty.
 */
export class TabView {
  readonly #surface: ScoreSurface;
  readonly #rasterizer = createTileRasterizer();
  readonly #newCache: () => TileCache<ImageBitmap>;
  readonly #cache: TileCache<ImageBitmap>;
  readonly #shownTiles: ShownTiles = new Map();
  readonly #tileHeight: number;
  readonly #onEngraved: (() => void) | undefined;
  readonly #onNearby: ((area: Rect) => void) | undefined;
  readonly #keepInView: (() => EngravedAddress) | undefined;
  readonly #resizes: ResizeObserver;
  readonly #stopWatchingRatio: () => void;
  #settings: TabViewSettings;
  #theme: PaintTheme;
  #song: SongModel | null = null;
  /** The one that is on show. */
  #engravedSong: SongModel | null = null;
  readonly #layout = new SongLayout();
  /** The viewport width that the song was last engraved for; null while a change still waits for a width. */
  #engravedWidth: number | null = null;
  #startsAtTop = false;
  /** What the last layout held on to, and where that scrolled to. It holds until somebody scrolls on. */
  #held: { readonly anchor: ScrollAnchor; readonly scroll: ScrollPosition } | null = null;
  #paintedRatio = 0;
  /** The viewport as it was painted last. */
  #painted: Rect = { x: 0, y: 0, width: 0, height: 0 };
  #lastPaint: TilePaintReport | null = null;
  #nearby: Rect | null = null;
  #isDestroyed = false;
  /** Calls off the caching of tiles. */
  #stopKeeping = (): void => {};

  constructor(options: TabViewOptions) {
    const { host, theme, tileHeight = TILE_HEIGHT, cacheBudgetBytes = CACHE_BUDGET_BYTES } = options;
    this.#surface = new ScoreSurface(host);
    this.#settings = options.engrave ?? {};
    this.#theme = theme ?? resolvePaintTheme(host);
    this.#tileHeight = tileHeight;
    this.#onEngraved = options.onEngraved;
    this.#onNearby = options.onNearby;
    this.#keepInView = options.keepInView;
    this.#newCache = () => new TileCache({ budgetBytes: cacheBudgetBytes, close: this.#rasterizer.close });
    this.#cache = this.#newCache();
    this.container.addEventListener("scroll", this.#repaint, { passive: true });
    this.canvas.addEventListener("contextrestored", this.#paintAfresh);
    this.#resizes = new ResizeObserver(this.#resized);
    this.#resizes.observe(this.container);
    this.#stopWatchingRatio = watchPixelRatio(this.#repaint);
  }

  /** The place that the owner wants to keep in view. */
  get keptInView(): EngravedAddress | undefined {
    return this.#keepInView?.();
  }

  get container(): HTMLElement {
    return this.#surface.container;
  }

  /** As large as the document: marks stand on it in document pixels. */
  get overlay(): HTMLElement {
    return this.#surface.overlay;
  }

  get canvas(): HTMLCanvasElement {
    return this.#surface.canvas;
  }

  /** The song can't be drawn. */
  get isFailed(): boolean {
    return this.#layout.isFailed;
  }

  /** The engraved score on show; null before the first one, and when the song can't be drawn. */
  get document(): EngravedDocument | null {
    return this.#layout.shown?.document ?? null;
  }

  get unsupported(): readonly UnsupportedItem[] {
    return this.#layout.shown?.unsupported ?? [];
  }

  get engraveStats(): EngraveStats | null {
    return this.#layout.shown?.session.stats ?? null;
  }

  get lastPaint(): TilePaintReport | null {
    return this.#lastPaint;
  }

  /** How many painted tiles are kept. */
  get cacheSize(): number {
    return this.#cache.size;
  }

  get topVisibleBar(): number {
    return this.document ? topVisibleBarOf(this.document, this.#scroll) : 0;
  }

  /**
   * The document that `setModel` will show for the same song and settings: whoever needs it before has it engraved once.
   * Null where the view has no width to lay it out for, and for a song that can't be drawn.
   */
  layOut(song: SongModel, settings: TabViewSettings = {}): EngravedDocument | null {
    const options = this.#optionsWith(settings);
    return options.width > 0 ? (this.#layout.layOut(song, options)?.document ?? null) : null;
  }

  /**
   * Shows a song, with new settings in the same engraving if they are given. The reading position holds, but
   * another document starts at its top.
   */
  setModel(song: SongModel, settings: TabViewSettings = {}, isOtherDocument = false): void {
    this.#song = song;
    if (isOtherDocument) this.#surface.measureAnew();
    this.#startsAtTop ||= isOtherDocument;
    this.setOptions(settings);
  }

  setOptions(settings: TabViewSettings): void {
    this.#settings = { ...this.#settings, ...settings };
    if (this.#startsAtTop) this.#engrave();
    else this.#keepingInView(() => this.#engrave());
  }

  /**
   * Does all that it takes to show an edited song, a step each time it is called on, and shows nothing of it. Edits that
   * are shown later then find their code compiled. An edit that `isLikely` is kept, laid out and drawn, for the song's next
   * change: that may be it, or look much the same. Gives the document.
   */
  *rehearse(song: SongModel, isLikely = false): Generator<void, EngravedDocument | null> {
    // A hidden view has no width to lay a song out for.
    if (!this.document || this.#isDestroyed || this.#surface.viewport.width <= 0) return null;
    const document = this.#layout.foresee(song, this.#optionsWith(), isLikely);
    const target = this.canvas.getContext("2d");
    if (!target) return null;
    const cache = isLikely ? this.#cache : this.#newCache();
    const { y: top, height, ...across } = this.#surface.viewport;
    for (let y = top; y < top + height; y += this.#tileHeight) {
      yield;
      const row = { ...across, y, height: this.#tileHeight };
      const paint = this.#tiledPaint({ document, target, cache, isAnew: !isLikely, isPart: true }, row);
      drawUnseen(target, () => paintDocumentTiled(paint));
    }
    return document;
  }

  /** Paints the same engraving in other colours. */
  setTheme(theme: PaintTheme): void {
    this.#theme = theme;
    this.#paintAfresh();
  }

  /** The place at, or nearest to, a point of the window. */
  hitTest(clientX: number, clientY: number, preferences: HitPreferences): CursorPosition | null {
    return this.document && nearestHitTest(this.document, ...this.#inDocument(clientX, clientY), preferences);
  }

  /** The note or rest at a point of the window, in whatever voice; null beside them. */
  signAt(clientX: number, clientY: number, preferences: HitPreferences): CursorPosition | null {
    return this.document && signAt(this.document, ...this.#inDocument(clientX, clientY), preferences);
  }

  /** How far a point of the window is, sideways, from where the cursor would stand. */
  distanceToCursor(song: SongModel, place: CursorPosition, clientX: number): number {
    const [x] = this.#inDocument(clientX, 0);
    return this.document ? distanceToCursor(this.document, song, place, x) : Number.POSITIVE_INFINITY;
  }

  /** The first and last of the bars that are drawn as one with this one: more than one in a multi-bar rest. */
  barsDrawnWith(barIndex: number): { readonly first: number; readonly last: number } {
    return this.document ? barsDrawnWith(this.document, barIndex) : { first: barIndex, last: barIndex };
  }

  #inDocument(clientX: number, clientY: number): [x: number, y: number] {
    const { left, top } = this.container.getBoundingClientRect();
    return [clientX - left + this.container.scrollLeft, clientY - top + this.container.scrollTop];
  }

  /** Where a beat is drawn in the document; null when it is not. */
  addressGeometry(address: EngravedAddress): Rect | null {
    return this.document && addressGeometry(this.document.addressIndex, address);
  }

  render(): void {
    this.#repaint();
  }

  /**
   * Shows the whole beat. Where that takes scrolling up or down, its whole system comes along if it fits, or else the
   * staves of its track; where it takes scrolling back to the first bar, so does all that stands before the notes.
   */
  scrollToAddress(address: EngravedAddress): void {
    const position = this.document && scrollPositionToShow(this.document, address, this.#surface.viewport);
    if (position) this.#surface.scrollTo(position.left, position.top);
  }

  /** Whether the whole beat is in view. */
  isInView(address: EngravedAddress): boolean {
    const { viewport } = this.#surface;
    const position = this.document && scrollPositionToShow(this.document, address, viewport);
    return position?.left === viewport.x && position.top === viewport.y;
  }

  /** Frees everything. The view does nothing from then on. */
  destroy(): void {
    this.#isDestroyed = true;
    this.#stopKeeping();
    this.container.removeEventListener("scroll", this.#repaint);
    this.#resizes.disconnect();
    this.#stopWatchingRatio();
    this.#cache.clear();
    this.#surface.destroy();
  }

  get #scroll(): ScrollPosition {
    const { x: left, y: top } = this.#surface.viewport;
    return { top, left };
  }

  #optionsWith(settings: TabViewSettings = {}): EngraveOptions {
    const { width } = this.#surface.viewport;
    return defaultEngraveOptions({ ...this.#settings, ...settings, width });
  }

  #engrave(): void {
    if (!this.#song || this.#isDestroyed) return;
    const { width } = this.#surface.viewport;
    this.#engravedWidth = width > 0 ? width : null;
    if (width <= 0) {
      // A hidden view has no width to lay the song out for. Observed anew, it tells as soon as it has one.
      this.#resizes.unobserve(this.container);
      this.#resizes.observe(this.container);
      return;
    }

    const anchor = this.#startsAtTop ? null : this.#anchorIn(this.#song);
    const document = this.#layout.show(this.#song, this.#optionsWith());
    this.#engravedSong = this.#song;
    if (!document) {
      this.#showFailure();
      return;
    }
    const isHorizontal = this.#settings.layoutMode === "horizontal";
    const { documentSize } = document;
    this.#surface.setDocumentSize(isHorizontal ? documentSize.width : null, documentSize.height);
    const scroll = this.#startsAtTop ? { top: 0, left: 0 } : anchor && scrollPositionFor(document, anchor);
    if (scroll) this.#surface.scrollTo(scroll.left, scroll.top);
    this.#held = anchor && { anchor, scroll: this.#scroll };
    this.#startsAtTop = false;
    this.#paint(true);
    this.#onEngraved?.();
  }

  /** What stays in its place when this song is laid out. */
  #anchorIn(song: SongModel): ScrollAnchor | null {
    const read = this.document && takeScrollAnchor(this.document, this.#scroll);
    if (!read || !this.#engravedSong) return null;
    const isHeld = this.#held && isSameValue(this.#held.scroll, this.#scroll);
    return followBar(isHeld ? this.#held!.anchor : read, this.#engravedSong, song);
  }

  #repaint = (): void => this.#paint();

  /** A canvas that the graphics driver had lost comes back empty. */
  #paintAfresh = (): void => {
    this.#cache.clear();
    this.#shownTiles.clear();
    this.#repaint();
  };

  #paint(isAnew = false): void {
    this.#stopKeeping();
    if (this.#isDestroyed) return;
    const ratio = devicePixelRatio;
    if (ratio !== this.#paintedRatio) this.#cache.clear();
    this.#paintedRatio = ratio;
    if (this.#surface.syncBackingStore(ratio)) this.#shownTiles.clear();
    const { viewport } = this.#surface;
    const isElsewhere =
      Math.abs(viewport.y - this.#painted.y) >= viewport.height ||
      Math.abs(viewport.x - this.#painted.x) >= viewport.width;
    this.#painted = viewport;
    const target = this.canvas.getContext("2d");
    if (!target) return;
    if (!this.document) {
      target.clearRect(0, 0, this.canvas.width, this.canvas.height);
      this.#shownTiles.clear();
      return;
    }
    this.#tellNearby(viewport);
    const { document } = this;
    const paint = this.#tiledPaint({
      document,
      cache: this.#cache,
      target,
      shown: this.#shownTiles,
      isAnew: isAnew || isElsewhere,
    });
    try {
      this.#lastPaint = paintDocumentTiled(paint);
      const { x, y, width, height } = viewport;
      const ahead = { x, y, width: LOOK_AHEAD * width, height: LOOK_AHEAD * height };
      this.#keepTilesWhenIdle(
        this.#tiledPaint({ document, cache: this.#cache, target }, ahead),
        isAnew ? TYPING_PAUSE_MS : 0,
      );
    } catch (error) {
      // Systems are drawn when they come into sight, so this may be the first to meet what can't be drawn.
      logFailure(error);
      this.#layout.fail();
      this.#showFailure();
    }
  }

  #tiledPaint(
    what: Pick<TiledPaint, "document" | "cache" | "target" | "shown" | "isAnew" | "isPart">,
    clip = this.#surface.viewport,
  ): TiledPaint {
    return {
      ...what,
      view: { clip, transform: { x: -clip.x, y: -clip.y, scale: devicePixelRatio } },
      theme: this.#theme,
      rasterizer: this.#rasterizer,
      createPath: createPath2D,
      tileHeight: this.#tileHeight,
    };
  }

  /** Caches what was drawn at once, and what comes next, one tile whenever the window has nothing else to do. */
  #keepTilesWhenIdle(paint: TiledPaint, pause: number): void {
    let stop = () => {};
    const timer = setTimeout(() => {
      stop = whenIdle(() => {
        try {
          return keepNextTile(paint);
        } catch {
          // What can't be drawn is told of when it comes into sight.
          return false;
        }
      });
    }, pause);
    this.#stopKeeping = () => {
      clearTimeout(timer);
      stop();
    };
  }

  /** What lies up to a viewport away, in steps of one: so it is told once in so much scrolling. */
  #tellNearby({ x, y, width, height }: Rect): void {
    const startOf = (offset: number, size: number) => (Math.floor(offset / Math.max(1, size)) - 1) * size;
    const area = { x: startOf(x, width), y: startOf(y, height), width: 4 * width, height: 4 * height };
    if (isSameValue(area, this.#nearby)) return;
    this.#nearby = area;
    this.#onNearby?.(area);
  }

  /** Leaves an empty page until the song has changed. */
  #showFailure(): void {
    this.#repaint();
    this.#onEngraved?.();
  }

  #resized = (): void => {
    this.#surface.measureAnew();
    // Nothing can be shown now, and the observer calls again when that changes.
    if (this.#surface.viewport.width <= 0) return;
    this.#keepingInView(() => {
      if (this.#surface.viewport.width === this.#engravedWidth) this.#repaint();
      else this.#engrave();
    });
  };

  /** Lays the music out anew. What the owner wants to keep in view stays there if it was. */
  #keepingInView(layOut: () => void): void {
    const kept = this.keptInView;
    const rect = kept && this.document && columnOf(this.document, kept);
    const { x, y } = this.#surface.viewport;
    // After a change of size, what counts is the one that the view had.
    const { width, height } = this.#painted;
    const wasInView =
      !!rect && isWithin(middleOf(rect) - y, height) && isWithin(rect.x + rect.width / 2 - x, width);
    layOut();
    if (kept && wasInView) this.scrollToAddress(kept);
  }
}

const isWithin = (offset: number, size: number): boolean => offset >= 0 && offset < size;

/** Draws where nothing is shown. Another canvas would have to get to know the fonts again. */
function drawUnseen(target: CanvasRenderingContext2D, draw: () => void): void {
  target.save();
  target.beginPath();
  target.clip();
  try {
    draw();
  } finally {
    target.restore();
  }
}
