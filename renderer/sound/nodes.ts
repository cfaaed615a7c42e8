/** Audio nodes work on so many frames at a time. */
export const QUANTUM = 128;

/** Connects each node to the next. */
export function connectInLine(...nodes: readonly AudioNode[]): void {
  nodes.reduce((from, to) => from.connect(to));
}

/** Cuts one connection; it is no error when there is none. */
export function disconnectFrom(node: AudioNode | null, target: AudioNode): void {
  try {
    node?.disconnect(target);
  } catch {
    // It was made before the target, or after it had gone.
  }
}

/** A sound of one or more channels of equal length, at the sample rate given. */
export function audioBuffer(
  { sampleRate }: Pick<BaseAudioContext, "sampleRate">,
  channels: readonly Float32Array<ArrayBuffer>[],
): AudioBuffer {
  const buffer = new AudioBuffer({
    sampleRate,
    length: channels[0]!.length,
    numberOfChannels: channels.length,
  });
  channels.forEach((samples, channel) => {
    buffer.copyToChannel(samples, channel);
  });
  return buffer;
}

/**
 * Frees the memory of samples at once: a long song would fill more than a gigabyte until it is collected. Nobody hears
 * the message that takes them along. `transfer` would only hide them from whoever decides when to collect.
 */
export function letGo(samples: Float32Array<ArrayBuffer>): void {
  const { port1, port2 } = new MessageChannel();
  port2.close();
  port1.postMessage(null, [samples.buffer]);
}

/** Seconds in which a level, a pan or a tone covers two thirds of its way. */
export const FADER_TIME_CONSTANT = 0.02;

/** Moves a control of the mixer without a click: from now on it approaches the value. */
export function moveFader({ currentTime }: BaseAudioContext, param: AudioParam, value: number): void {
  param.setTargetAtTime(value, currentTime, FADER_TIME_CONSTANT);
}

/**
 * What a pan from -1 (left) to 1 (right) leaves of a sound on one side, 0 for the left one: all of it from the middle, and
 * 3 dB more where it comes from that side alone.
 */
export function levelOnSide(side: number, pan: number): number {
  const angle = ((pan + 1) * Math.PI) / 4;
  return Math.SQRT2 * (side === 0 ? Math.cos(angle) : Math.sin(angle));
}

/** As that of the faders, for a pedal's knobs. */
const KNOB_TIME_CONSTANT = 0.01;

/** Moves a knob of a pedal without a click: from now on the parameter approaches the value. */
export function smoothParam(context: BaseAudioContext, param: AudioParam, value: number): void {
  param.setTargetAtTime(value, context.currentTime, KNOB_TIME_CONSTANT);
}

/** No sound in the engine is ever as loud. A power of two. */
const LOUDEST = 32;

/**
 * What a sound runs through before it meets others. The platform adds up what comes together in a node in an order
 * that changes from run to run, and with it the last digits of the sum. Rounded to steps that nobody hears, sounds
 * add up to the same in any order: a song gives the same file every time.
 */
export const createRounding = (context: BaseAudioContext): readonly [GainNode, WaveShaperNode] => [
  new GainNode(context, { gain: 1 / LOUDEST }),
  new WaveShaperNode(context, { curve: Float32Array.of(-LOUDEST, LOUDEST) }),
];

/*
 * The parts that effects are made of. On low-pass and high-pass filters Q is the height of the peak at the
 * cut-off in decibels; at -3 there is none.
 */

export const gain = (context: BaseAudioContext, value = 1): GainNode =>
  new GainNode(context, { gain: value });

/** Bends the wave by a curve, at twice the sample rate: half the foreign tones that a plain shaper adds. */
export const shaper = (context: BaseAudioContext, curve: Float32Array<ArrayBuffer>): WaveShaperNode =>
  new WaveShaperNode(context, { curve, oversample: "2x" });

/** Frames that a shaper takes to go up to twice the sample rate and back. */
const SHAPER_FRAMES = 128;

/** How many seconds later the nodes pass on what they get. */
export const delayOf = ({ sampleRate }: BaseAudioContext, nodes: readonly AudioNode[]): number =>
  (nodes.filter((node) => node instanceof WaveShaperNode).length * SHAPER_FRAMES) / sampleRate;

/** A low-pass or high-pass without a peak. */
export const cut = (
  context: BaseAudioContext,
  type: "lowpass" | "highpass",
  frequency = 1000,
): BiquadFilterNode => new BiquadFilterNode(context, { type, frequency, Q: -3 });

/** How long contexts have played when they begin: they go on where others end. */
const played = new WeakMap<BaseAudioContext, number>();

/** Lets what is built at the beginning of a context move as if it had been there for so many seconds. */
export const continueAfter = (context: BaseAudioContext, seconds: number): void => {
  played.set(context, seconds);
};

/** For how many seconds something has moved that is built now. */
export const movingSince = (context: BaseAudioContext): number =>
  context.currentTime === 0 ? (played.get(context) ?? 0) : 0;

/** The slow wave that moves an effect. */
interface Swing {
  readonly wave: OscillatorNode;
  /** `turn` as for every parameter of a pedal. */
  setRate(rate: number, turn: (param: AudioParam, value: number) => void): void;
}

export function createSwing(context: BaseAudioContext): Swing {
  const wave = new OscillatorNode(context);
  let seconds = movingSince(context);
  wave.start();
  return {
    wave,
    setRate(rate, turn) {
      if (seconds > 0) wave.setPeriodicWave(sineFrom(context, Math.fround(rate) * seconds));
      seconds = 0;
      turn(wave.frequency, rate);
    },
  };
}

/** A sine that begins after so many of its periods. */
function sineFrom(context: BaseAudioContext, periods: number): PeriodicWave {
  const angle = 2 * Math.PI * (periods % 1);
  return new PeriodicWave(context, {
    real: [0, Math.sin(angle)],
    imag: [0, Math.cos(angle)],
    disableNormalization: true,
  });
}

/**
 * How many seconds a delay is to sweep for a depth in milliseconds. Never none at all: the platform places a delay that
 * stands still a little differently, and the jump would click.
 */
export const sweepOf = (milliseconds: number): number => Math.max(milliseconds, 0.001) / 1000;
