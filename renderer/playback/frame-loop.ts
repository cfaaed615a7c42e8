const LONGEST_WAIT_MS = 50;

/** Calls back for every frame, and by a timer while the window is hidden and gets none. */
export class FrameLoop {
  readonly #step: () => void;
  #frame = 0;
  #timer = 0;

  constructor(step: () => void) {
    this.#step = step;
  }

  start(): void {
    this.#frame = requestAnimationFrame(this.#run);
    this.#timer = window.setTimeout(this.#run, LONGEST_WAIT_MS);
  }

  stop(): void {
    cancelAnimationFrame(this.#frame);
    clearTimeout(this.#timer);
  }

  readonly #run = (): void => {
    this.stop();
    this.start();
    this.#step();
  };
}
