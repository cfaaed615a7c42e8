interface TileCacheOptions<Bitmap> {
  readonly budgetBytes: number;
  /** Releases a bitmap. Called once for every bitmap that leaves the cache. */
  readonly close: (bitmap: Bitmap) => void;
}

/** Keeps painted tiles under their keys and lets the least recently used ones go. */
export class TileCache<Bitmap> {
  /** Oldest first. */
  readonly #entries = new Map<string, { readonly bitmap: Bitmap; readonly bytes: number }>();
  readonly #close: (bitmap: Bitmap) => void;
  readonly #givenBudget: number;
  #budget: number;
  #bytes = 0;

  constructor({ budgetBytes, close }: TileCacheOptions<Bitmap>) {
    this.#givenBudget = budgetBytes;
    this.#budget = budgetBytes;
    this.#close = close;
  }

  get bytes(): number {
    return this.#bytes;
  }

  get size(): number {
    return this.#entries.size;
  }

  /** What `bytes` stays within, unless a single tile is larger. */
  get budgetBytes(): number {
    return this.#budget;
  }

  /**
   * Tells how many bytes of tiles the viewport shows. A budget that they nearly fill would let each scroll
   * push out the tiles that the next one needs, so it grows to twice their size while they need it.
   */
  fitViewport(visibleBytes: number): void {
    this.#budget = Math.max(this.#givenBudget, 2 * visibleBytes);
    this.#evict();
  }

  get(key: string): Bitmap | undefined {
    const entry = this.#entries.get(key);
    if (!entry) return undefined;
    this.#entries.delete(key);
    this.#entries.set(key, entry);
    return entry.bitmap;
  }

  /** The new tile always stays, even when it alone exceeds the budget. */
  set(key: string, bitmap: Bitmap, bytes: number): void {
    this.delete(key);
    this.#entries.set(key, { bitmap, bytes });
    this.#bytes += bytes;
    this.#evict();
  }

  delete(key: string): void {
    const entry = this.#entries.get(key);
    if (!entry) return;
    this.#entries.delete(key);
    this.#bytes -= entry.bytes;
    this.#close(entry.bitmap);
  }

  clear(): void {
    for (const key of [...this.#entries.keys()]) this.delete(key);
  }

  #evict(): void {
    for (const key of this.#entries.keys()) {
      if (this.#bytes <= this.#budget || this.#entries.size <= 1) return;
      this.delete(key);
    }
  }
}
