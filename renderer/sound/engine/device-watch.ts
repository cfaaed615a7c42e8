/** A device that gets nothing but silence still costs a tenth of a core: it is let go after so many quiet looks. */
const QUIET_LOOKS_BEFORE_SLEEP = 5;

/** A busy machine may hold the clock back for a moment, and longer before it first moves. */
const STILL_LOOKS_BEFORE_LOSS = 2;
const LONGEST_START_SECONDS = 10;

/** The share of the sound that may be missing before the user is told, and from which on all is well again. */
const AUDIBLE_GAPS = 0.02;
const NO_GAPS = 0.01;
/** How much one look counts beside those before it. */
const WEIGHT_OF_LOOK = 0.1;
/** More doesn't count: a single moment without sound, as when pedals are built, is no overload. */
const MOST_GAPS = 0.1;

/** What a context says of its own sound, in seconds. Older browsers don't. */
interface PlaybackStats {
  readonly underrunDuration: number;
  readonly totalDuration: number;
}

const statsOf = (context: AudioContext) =>
  (context as { readonly playbackStats?: PlaybackStats }).playbackStats;

/**
 * Looks after the audio device of a live engine: lets it sleep in silence, and notices when it is gone, or gets its sound
 * too late. It sleeps until it is first woken. The clock of its context stands still meanwhile.
 */
export class DeviceWatch {
  readonly #context: AudioContext;
  readonly #onLoss: () => void;
  #isAsleep = true;
  #quietLooks = 0;
  #stillLooks = 0;
  #lastTime = Number.NaN;
  #lastStats: PlaybackStats | null = null;
  #gaps = 0;
  #isOverloaded = false;

  constructor(context: AudioContext, onLoss: () => void) {
    this.#context = context;
    this.#onLoss = onLoss;
    context.addEventListener("error", onLoss);
  }

  get isAsleep(): boolean {
    return this.#isAsleep;
  }

  /** Whether the sound had gaps when it was last heard, because the computer is too slow for it. */
  get isOverloaded(): boolean {
    return this.#isOverloaded;
  }

  /** Another song may be less than that. */
  forgetGaps(): void {
    this.#lastStats = null;
    this.#gaps = 0;
    this.#isOverloaded = false;
  }

  /** To be called once a second while it is awake. */
  look(isQuiet: boolean): void {
    const { currentTime } = this.#context;
    this.#stillLooks = currentTime === this.#lastTime ? this.#stillLooks + 1 : 0;
    this.#lastTime = currentTime;
    this.#quietLooks = isQuiet ? this.#quietLooks + 1 : 0;
    // Nobody hears a gap in silence, and what helps can still be read then.
    if (isQuiet) this.#lastStats = null;
    else this.#countGaps();
    if (this.#stillLooks >= (currentTime === 0 ? LONGEST_START_SECONDS : STILL_LOOKS_BEFORE_LOSS))
      this.#onLoss();
    else if (this.#quietLooks >= QUIET_LOOKS_BEFORE_SLEEP) void this.sleep();
  }

  #countGaps(): void {
    const stats = statsOf(this.#context);
    if (!stats) return;
    const { underrunDuration, totalDuration } = stats;
    const last = this.#lastStats;
    this.#lastStats = { underrunDuration, totalDuration };
    if (!last || totalDuration <= last.totalDuration) return;
    const missing = (underrunDuration - last.underrunDuration) / (totalDuration - last.totalDuration);
    this.#gaps += WEIGHT_OF_LOOK * (Math.min(missing, MOST_GAPS) - this.#gaps);
    this.#isOverloaded = this.#gaps > (this.#isOverloaded ? NO_GAPS : AUDIBLE_GAPS);
  }

  /** Somebody counts on the device: it doesn't fall asleep for a while. */
  stayAwake(): void {
    this.#quietLooks = 0;
  }

  /** To be called before anything is to sound. */
  async wake(): Promise<void> {
    this.stayAwake();
    if (!this.#isAsleep) return;
    this.#isAsleep = false;
    this.#lastTime = Number.NaN;
    this.#lastStats = null;
    this.#gaps = 0;
    // It fails when the context has been closed meanwhile, and there is nothing left to wake.
    await this.#context.resume().catch(() => {});
  }

  async sleep(): Promise<void> {
    this.#isAsleep = true;
    await this.#context.suspend();
  }

  /** Ends the watch and gives the device back. */
  async end(): Promise<void> {
    this.#context.removeEventListener("error", this.#onLoss);
    await this.#context.close();
  }
}

/** The system needs a moment to bring another device in. */
const FIRST_PAUSE_MS = 200;
const LONGEST_PAUSE_MS = 10_000;

interface DeviceSearch {
  readonly create: () => AudioContext;
  readonly isWanted: () => boolean;
  /** Called for every device that doesn't play. */
  readonly onMissing: () => void;
}

/** Tries until a new context plays. Gives null as soon as none is wanted any more. */
export async function nextDevice({
  create,
  isWanted,
  onMissing,
}: DeviceSearch): Promise<AudioContext | null> {
  for (let pause = FIRST_PAUSE_MS; ; pause = Math.min(2 * pause, LONGEST_PAUSE_MS)) {
    await sleep(pause);
    if (!isWanted()) return null;
    const context = create();
    const isRunning = await startsInTime(context);
    if (isRunning && isWanted()) return context;
    if (context.state !== "closed") await context.close();
    if (!isRunning) onMissing();
  }
}

async function startsInTime(context: AudioContext): Promise<boolean> {
  context.resume().catch(() => {});
  const end = performance.now() + 1000 * LONGEST_START_SECONDS;
  while (context.currentTime === 0 && performance.now() < end) await sleep(20);
  return context.currentTime > 0;
}

export const sleep = (milliseconds: number) => new Promise((resolve) => setTimeout(resolve, milliseconds));
