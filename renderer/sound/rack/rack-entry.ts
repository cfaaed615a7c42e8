import { clamp } from "@quavrelle/model";
import type { ChannelMixerState } from "@quavrelle/sequence";
import {
  connectInLine,
  createRounding,
  disconnectFrom,
  levelOnSide,
  moveFader,
  smoothParam,
} from "../nodes.ts";
import type { PedalNodes } from "../pedals/pedal-module.ts";
import { getPedalModule, isWide, type PedalChain } from "../pedals/pedal-modules.ts";
import { isSameRoute, type TrackRoute } from "./routes.ts";

interface RackEntryOptions {
  readonly context: BaseAudioContext;
  readonly route: TrackRoute;
  readonly output: AudioNode;
  readonly createTransducer: (instrument: TrackRoute["instrument"]) => AudioNode;
  /** For a file: nobody turns a knob, so only what sounds is built. */
  readonly isForFile?: boolean;
}

/**
 * A new compressor is too quiet at first: the old pedals stay for a while. Playback tells of a change of sound 0.12 s
 * ahead, and both times together are shorter, so that its first note comes through the new pedals alone.
 */
const SETTLE_SECONDS = 0.07;
const CROSSFADE_SECONDS = 0.03;

/**
 * The platform lets a convolver pause in full silence, and half of it while one channel is missing, from a moment on
 * that changes with every run, and with it the last digits of all that follows. So both ways in always have the same
 * channels, and something far too soft to be heard.
 */
const BREATH = 1e-30;

/** Two thirds of a second: no echo slips between two looks. */
const METER_SIZE = 32_768;
const SILENCE = 1e-5;
const QUIET_LOOKS_BEFORE_REST = 2;
const latestSamples = new Float32Array(METER_SIZE);

/**
 * One route at work: two ways in, the pedals, and its place in the mix. Pedals take a while to build, so that waits
 * for a quiet moment, or for the first sound. They cost as much in silence as in sound, so an entry that has fallen
 * silent rests until it is needed again.
 */
export class RackEntry {
  /** The way in for what has been picked up already. */
  readonly direct: GainNode;
  readonly #options: RackEntryOptions;
  readonly #breath: ConstantSourceNode;
  /** All pedal lines end here. */
  readonly #end: GainNode;
  readonly #place: MixPlace;
  /** Null for a file, which has no time to rest: it takes a megabyte. */
  readonly #meter: AnalyserNode | null;
  #route: TrackRoute;
  /** Null until the pedals are built. */
  #line: PedalLine | null = null;
  #waiting = 0;
  #strings: GainNode | null = null;
  /** What stands between the strings and each line. */
  readonly #transducers = new Map<PedalLine, AudioNode>();
  /** Lines that have been replaced and fade out, each with a silent source that ends with it. */
  readonly #retiring = new Map<PedalLine, ConstantSourceNode>();
  /** What the newest line replaces. */
  #former: { readonly line: PedalLine; readonly soundsUntil: number } | null = null;
  #isResting = true;
  #isMono = false;
  #quietLooks = 0;
  /** The string output that plays into this entry. */
  outputIndex: number | null = null;

  constructor(options: RackEntryOptions) {
    const { context, route, output, isForFile } = options;
    this.#options = options;
    this.#route = route;
    this.#breath = new ConstantSourceNode(context, { offset: BREATH });
    this.#breath.start();
    this.direct = this.#createWayIn();
    this.#end = new GainNode(context);
    this.#place = new MixPlace(context, output);
    this.#meter = isForFile ? null : new AnalyserNode(context, { fftSize: METER_SIZE });
    this.#prepareSoon();
  }

  get route(): TrackRoute {
    return this.#route;
  }

  get isResting(): boolean {
    return this.#isResting;
  }

  /** How many seconds later the pedals that are on pass on what they get. */
  get delay(): number {
    return this.#build().pedals.reduce(
      (sum, { delay }, index) => (this.#route.chain[index]!.bypass ? sum : sum + delay),
      0,
    );
  }

  /** The way in for strings: through the pickup or the body of their instrument. */
  get strings(): AudioNode {
    if (!this.#strings) {
      this.#strings = this.#createWayIn();
      if (this.#line) this.#plugInto(this.#line);
    }
    return this.#strings;
  }

  /** Turned knobs glide. Another instrument and other pedals come beside those that sound, which fade out meanwhile. */
  setRoute(route: TrackRoute): void {
    const previous = this.#route;
    if (isSameRoute(route, previous)) return;
    this.#route = route;
    if (!this.#line) return;
    if (route.instrument === previous.instrument && hasSamePedals(previous.chain, route.chain))
      turnKnobs(this.#line, route.chain);
    else if (this.#isResting) {
      this.packUp();
      this.#prepareSoon();
    } else this.#replace(this.#line);
  }

  /** Gives back what the pedals take while they rest. They are built again for the next sound. */
  packUp(): void {
    if (!this.#isResting || !this.#line) return;
    this.#takeDown(this.#line);
    this.#line = null;
  }

  /**
   * Level and pan behind the pedals: in front of a distortion they would hardly be heard. What comes in may be in the
   * middle by then, the same on both sides: one channel of it does.
   */
  place(state: ChannelMixerState, isInMiddle: boolean): void {
    this.#place.move(state);
    if (this.#isMono === isInMiddle) return;
    this.#isMono = isInMiddle;
    for (const input of [this.direct, this.#strings]) if (input) input.channelCount = this.#channels;
    if (this.#line) narrow(this.#line, this.#route.chain, this.#channels);
  }

  get #channels(): number {
    return this.#isMono ? 1 : 2;
  }

  /** Builds the pedals if they are not there yet, and lets them come to their level. */
  prepare(): void {
    if (!this.#line) this.wake();
  }

  wake(): void {
    this.#build();
    this.#quietLooks = 0;
    if (!this.#isResting) return;
    this.#isResting = false;
    this.#end.connect(this.#place.input);
    if (this.#meter) this.#end.connect(this.#meter);
  }

  /** To be called now and then. */
  restWhenSilent(): void {
    if (this.#isResting || !this.#meter) return;
    this.#meter.getFloatTimeDomainData(latestSamples);
    const isQuiet = latestSamples.every((sample) => Math.abs(sample) < SILENCE);
    this.#quietLooks = isQuiet ? this.#quietLooks + 1 : 0;
    if (this.#quietLooks < QUIET_LOOKS_BEFORE_REST) return;
    this.#isResting = true;
    this.#end.disconnect();
  }

  dispose(): void {
    cancelIdleCallback(this.#waiting);
    this.#breath.stop();
    for (const node of [this.#breath, this.#strings, this.direct, this.#end]) node?.disconnect();
    for (const line of [...this.#retiring.keys()]) this.#takeDown(line);
    if (this.#line) disposePedalLine(this.#line);
  }

  #createWayIn(): GainNode {
    const input = new GainNode(this.#options.context, {
      channelCount: this.#channels,
      channelCountMode: "explicit",
    });
    this.#breath.connect(input);
    return input;
  }

  #prepareSoon(): void {
    if (this.#options.isForFile) return;
    this.#waiting = requestIdleCallback(() => this.prepare());
  }

  #build(): PedalLine {
    if (this.#line) return this.#line;
    cancelIdleCallback(this.#waiting);
    this.#line = buildPedalLine(this.#options, this.#route.chain, this.#end);
    narrow(this.#line, this.#route.chain, this.#channels);
    this.#plugInto(this.#line);
    return this.#line;
  }

  /** Lets what comes in be heard through the line. */
  #plugInto(line: PedalLine): void {
    this.direct.connect(line.head);
    if (!this.#strings || this.#transducers.has(line)) return;
    const transducer = this.#options.createTransducer(this.#route.instrument);
    this.#transducers.set(line, transducer);
    connectInLine(this.#strings, transducer, line.head);
  }

  #replace(line: PedalLine): void {
    const { context } = this.#options;
    // Pedals that have not been heard yet give way at once, and those before them sound on.
    const isUnheard = this.#former !== null && context.currentTime < this.#former.soundsUntil;
    const old = isUnheard ? this.#former!.line : line;
    if (isUnheard) this.#takeDown(line);
    this.#line = null;
    const { fade } = this.#build();

    const now = context.currentTime;
    const swapAt = now + SETTLE_SECONDS;
    const end = swapAt + CROSSFADE_SECONDS;
    fade.gain.setValueAtTime(0, now).setValueAtTime(0, swapAt).linearRampToValueAtTime(1, end);
    const { gain } = old.fade;
    gain.cancelAndHoldAtTime(now);
    gain.setValueAtTime(gain.value, swapAt).linearRampToValueAtTime(0, end);
    this.#former = { line: old, soundsUntil: swapAt };
    this.#retire(old, end);
  }

  /** Takes the line down when it has been heard to its end, which no timer of the page can tell. */
  #retire(line: PedalLine, end: number): void {
    let last = this.#retiring.get(line);
    if (!last) {
      last = new ConstantSourceNode(this.#options.context, { offset: 0 });
      last.connect(line.fade);
      last.addEventListener("ended", () => {
        if (this.#retiring.has(line)) this.#takeDown(line);
      });
      last.start();
      this.#retiring.set(line, last);
    }
    last.stop(end);
  }

  #takeDown(line: PedalLine): void {
    this.#retiring.get(line)?.disconnect();
    this.#retiring.delete(line);
    if (this.#former?.line === line) this.#former = null;
    disconnectFrom(this.direct, line.head);
    const transducer = this.#transducers.get(line);
    if (transducer) disconnectFrom(this.#strings, transducer);
    this.#transducers.delete(line);
    disposePedalLine(line);
  }
}

/** The pedals of a chain, connected in a line, with a gain behind them that fades the whole in and out. */
interface PedalLine {
  readonly pedals: readonly PedalNodes[];
  /** Makes clean and distorted chains equally loud. */
  readonly trim: GainNode;
  /** Where the sound enters. */
  readonly head: AudioNode;
  readonly fade: GainNode;
}

/** A song or a preset file may hold any number of pedals, and each costs time at every moment. */
const MAX_PEDALS = 32;

function buildPedalLine(
  { context, isForFile }: RackEntryOptions,
  chain: PedalChain,
  output: AudioNode,
): PedalLine {
  const fade = new GainNode(context);
  const trim = new GainNode(context);
  const clipped = clippedBefore(chain);
  const pedals = chain
    .slice(0, MAX_PEDALS)
    .map(({ type, model, params, bypass }, index) =>
      isForFile && bypass
        ? createWire(context)
        : getPedalModule(type, model).create(context, params, clipped[index]),
    );
  pedals.forEach((pedal, index) => {
    pedal.output.connect(pedals[index + 1]?.input ?? trim);
  });
  trim.connect(fade).connect(output);
  const line: PedalLine = { pedals, head: pedals[0]?.input ?? trim, trim, fade };
  turnKnobs(line, chain);
  return line;
}

/** In place of a pedal that is off and stays so. */
function createWire(context: BaseAudioContext): PedalNodes {
  const wire = new GainNode(context);
  return { input: wire, output: wire, delay: 0, set: () => {}, setBypass: () => {} };
}

/**
 * A clipped wave is much louder than a plucked string of the same height. So much lower behind the last pedal, stepping
 * on a distortion changes the tone more than the loudness, and still drives the amplifier.
 */
const CLIPPED_GAIN = 0.42;

/** How much of a wave is clipped before each pedal, and at the end: as much as by the one that does so the most. */
function clippedBefore(chain: PedalChain): readonly number[] {
  let clipped = 0;
  const behind = chain.map(({ type, model, params, bypass }) => {
    if (!bypass) clipped = Math.max(clipped, getPedalModule(type, model).clippingFor(params));
    return clipped;
  });
  return [0, ...behind];
}

/** Sets the line's pedals as the chain says, which must name the same pedals. */
function turnKnobs({ pedals, trim }: PedalLine, chain: PedalChain): void {
  const clipped = clippedBefore(chain);
  smoothParam(trim.context, trim.gain, CLIPPED_GAIN ** clipped.at(-1)!);
  pedals.forEach((pedal, index) => {
    const { params, bypass } = chain[index]!;
    pedal.set(params, clipped[index]);
    pedal.setBypass(bypass);
  });
}

/**
 * Lets so many channels through the pedals, as far as the first that makes the sound wide. Some give out two of whatever
 * they get, and all that follow would have the work twice.
 */
function narrow({ pedals }: PedalLine, chain: PedalChain, channelCount: number): void {
  const wide = chain.findIndex(({ type }) => isWide(type));
  for (const { input } of pedals.slice(0, wide < 0 ? undefined : wide + 1)) {
    input.channelCount = channelCount;
    input.channelCountMode = channelCount === 1 ? "explicit" : "max";
  }
}

function disposePedalLine({ pedals, fade }: PedalLine): void {
  fade.disconnect();
  for (const pedal of pedals) {
    pedal.output.disconnect();
    pedal.dispose?.();
  }
}

/** Whether a chain differs from another in nothing but its knobs and switches. */
const hasSamePedals = (a: PedalChain, b: PedalChain): boolean =>
  a.length === b.length &&
  a.every(({ id, type, model }, index) => {
    const other = b[index]!;
    return id === other.id && type === other.type && model === other.model;
  });

/** Where a stereo sound stands in the mix: how loud, and how much of it on either side. */
class MixPlace {
  readonly input: AudioNode;
  readonly #sides: readonly GainNode[];
  #levels: readonly number[] = [1, 1];

  constructor(context: BaseAudioContext, output: AudioNode) {
    // Explicitly two channels: a mono sound comes to both sides.
    this.input = new GainNode(context, { channelCount: 2, channelCountMode: "explicit" });
    const splitter = new ChannelSplitterNode(context, { numberOfOutputs: 2 });
    const merger = new ChannelMergerNode(context, { numberOfInputs: 2 });
    this.#sides = [0, 1].map((channel) => {
      const side = new GainNode(context);
      splitter.connect(side, channel).connect(merger, 0, channel);
      return side;
    });
    this.input.connect(splitter);
    connectInLine(merger, ...createRounding(context), output);
  }

  move({ gain, pan }: ChannelMixerState): void {
    const levels = [0, 1].map((side) => gain * levelOnSide(side, clamp(pan, -1, 1)));
    this.#sides.forEach(({ gain: param, context }, side) => {
      const level = levels[side]!;
      if (level !== this.#levels[side]) moveFader(context, param, level);
    });
    this.#levels = levels;
  }
}
