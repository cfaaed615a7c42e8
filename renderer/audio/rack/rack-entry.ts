import type { TrackRoute } from "../routes.ts";
import { buildPedalLine, disposePedalLine, hasSamePedals, type PedalLine, turnKnobs } from "./pedal-line.ts";

/** A new compressor is too quiet for so long: the old pedals stay until it has come to its level. */
const SETTLE_SECONDS = 0.15;
const CROSSFADE_SECONDS = 0.05;
const TAKE_DOWN_AFTER_MS = (SETTLE_SECONDS + CROSSFADE_SECONDS) * 1000 + 30;

interface RackEntryOptions {
  readonly context: BaseAudioContext;
  readonly route: TrackRoute;
  readonly output: AudioNode;
  readonly createTransducer: (instrument: TrackRoute["instrument"]) => AudioNode;
}

/** One route at work: its pedals, and the two ways into them. */
export class RackEntry {
  readonly #options: RackEntryOptions;
  #route: TrackRoute;
  #line: PedalLine;
  #transducer: AudioNode | null = null;
  #direct: GainNode | null = null;
  /** Lines that have been replaced and fade out, each with the timer that takes it down. */
  readonly #retiring = new Map<PedalLine, ReturnType<typeof setTimeout>>();
  /** What the newest line replaces. */
  #former: { readonly line: PedalLine; readonly soundsUntil: number } | null = null;
  /** The string output that plays into this entry. */
  outputIndex: number | null = null;

  constructor(options: RackEntryOptions) {
    this.#options = options;
    this.#route = options.route;
    this.#line = buildPedalLine(options.context, options.route.chain, options.output);
  }

  get route(): TrackRoute {
    return this.#route;
  }

  /** The way in for strings: through the pickup or the body of their instrument. */
  get transducer(): AudioNode {
    this.#transducer ??= this.#enter(this.#options.createTransducer(this.#route.instrument));
    return this.#transducer;
  }

  /** The way in for what has been picked up already. */
  get direct(): AudioNode {
    this.#direct ??= this.#enter(new GainNode(this.#options.context));
    return this.#direct;
  }

  /** Turned knobs glide. Other pedals are built beside the old ones, which fade out as they fade in. */
  setChain(chain: TrackRoute["chain"]): void {
    const previous = this.#route.chain;
    this.#route = { ...this.#route, chain };
    if (hasSamePedals(previous, chain)) turnKnobs(this.#line, chain);
    else this.#rebuild();
  }

  dispose(): void {
    for (const node of [this.#transducer, this.#direct]) node?.disconnect();
    for (const line of [...this.#retiring.keys()]) this.#takeDown(line);
    disposePedalLine(this.#line);
  }

  #enter<Node extends AudioNode>(node: Node): Node {
    node.connect(this.#line.head);
    return node;
  }

  #rebuild(): void {
    const { context, output } = this.#options;
    const now = context.currentTime;
    // Pedals that have not been heard yet give way at once, and those before them sound on.
    const isUnheard = this.#former !== null && now < this.#former.soundsUntil;
    const old = isUnheard ? this.#former!.line : this.#line;
    if (isUnheard) this.#takeDown(this.#line);
    this.#line = buildPedalLine(context, this.#route.chain, output);
    if (!this.#transducer && !this.#direct) {
      this.#takeDown(old);
      return;
    }
    for (const node of [this.#transducer, this.#direct]) node?.connect(this.#line.head);

    const swapAt = now + SETTLE_SECONDS;
    const end = swapAt + CROSSFADE_SECONDS;
    this.#line.fade.gain.setValueAtTime(0, now).setValueAtTime(0, swapAt).linearRampToValueAtTime(1, end);
    const { gain } = old.fade;
    gain.cancelAndHoldAtTime(now);
    gain.setValueAtTime(gain.value, swapAt).linearRampToValueAtTime(0, end);
    this.#former = { line: old, soundsUntil: swapAt };
    clearTimeout(this.#retiring.get(old));
    this.#retiring.set(
      old,
      setTimeout(() => this.#takeDown(old), TAKE_DOWN_AFTER_MS),
    );
  }

  #takeDown(line: PedalLine): void {
    clearTimeout(this.#retiring.get(line));
    this.#retiring.delete(line);
    for (const node of [this.#transducer, this.#direct]) disconnectFrom(node, line.head);
    disposePedalLine(line);
  }
}

/** Cuts one connection; it is no error when there is none. */
export function disconnectFrom(node: AudioNode | null, target: AudioNode): void {
  try {
    node?.disconnect(target);
  } catch {
    // It was made before the target, or after it had gone.
  }
}
