import { clamp } from "@quavrelle/model";
import type { ChannelMixerState } from "@quavrelle/sequence";
import { connectInLine, createRounding, moveFader } from "../nodes.ts";
import { UNMIXED } from "./routes.ts";

/** The node that a channel's sound goes on to. */
export type Destination = (channel: number) => AudioNode;

/** Gives back what the panner takes from a voice in the middle. */
const MAKEUP_GAIN = Math.SQRT2;

const OPEN_TONE_HZ = 20_000;
const LOWEST_TONE_HZ = 10;

/**
 * A small mixer: level, pan and tone of each channel. A strip is made when its channel first sounds, with the
 * settings that it was given before.
 */
export class ChannelStrips {
  readonly #context: BaseAudioContext;
  readonly #destinationOf: Destination;
  readonly #strips = new Map<number, Strip>();
  readonly #mixers = new Map<number, ChannelMixerState>();
  readonly #tones = new Map<number, number | null>();

  constructor(context: BaseAudioContext, destinationOf: Destination) {
    this.#context = context;
    this.#destinationOf = destinationOf;
  }

  /**
   * Where the channel's voices enter: the same node each time. For those that are held, the tone's filter is there from the
   * start: put into their sound, it would click.
   */
  destinationFor(channel: number, isHeld = false): AudioNode {
    const strip = this.#strips.get(channel) ?? this.#createStrip(channel);
    if (isHeld && !strip.tone) this.#addTone(strip, null);
    return strip.input;
  }

  setMixer(channel: number, state: ChannelMixerState): void {
    this.#mixers.set(channel, state);
    const strip = this.#strips.get(channel);
    if (!strip) return;
    moveFader(this.#context, strip.input.gain, gainOf(state));
    moveFader(this.#context, strip.panner.pan, panOf(state));
  }

  /** Null opens the filter. */
  setTone(channel: number, cutoffHz: number | null): void {
    this.#tones.set(channel, cutoffHz);
    const strip = this.#strips.get(channel);
    if (strip) this.#applyTone(strip, cutoffHz);
  }

  dispose(): void {
    for (const { input, panner, output, tone } of this.#strips.values())
      for (const node of [input, tone, panner, ...output]) node?.disconnect();
    this.#strips.clear();
    this.#mixers.clear();
    this.#tones.clear();
  }

  #createStrip(channel: number): Strip {
    const context = this.#context;
    const state = this.#mixers.get(channel) ?? UNMIXED;
    const strip: Strip = {
      input: new GainNode(context, { gain: gainOf(state) }),
      panner: new StereoPannerNode(context, { pan: panOf(state) }),
      output: [new GainNode(context, { gain: MAKEUP_GAIN }), ...createRounding(context)],
      tone: null,
    };
    connectInLine(strip.input, strip.panner, ...strip.output, this.#destinationOf(channel));
    this.#strips.set(channel, strip);
    this.#applyTone(strip, this.#tones.get(channel) ?? null);
    return strip;
  }

  #applyTone(strip: Strip, cutoffHz: number | null): void {
    if (strip.tone) moveFader(this.#context, strip.tone.frequency, this.#toneFrequency(cutoffHz));
    else if (cutoffHz !== null) this.#addTone(strip, cutoffHz);
  }

  #addTone(strip: Strip, cutoffHz: number | null): void {
    const frequency = this.#toneFrequency(cutoffHz);
    strip.tone = new BiquadFilterNode(this.#context, { type: "lowpass", Q: 0, frequency });
    strip.input.disconnect();
    strip.input.connect(strip.tone).connect(strip.panner);
  }

  #toneFrequency(cutoffHz: number | null): number {
    const frequency = cutoffHz !== null && Number.isFinite(cutoffHz) ? cutoffHz : OPEN_TONE_HZ;
    return clamp(frequency, LOWEST_TONE_HZ, this.#context.sampleRate / 2);
  }
}

interface Strip {
  readonly input: GainNode;
  readonly panner: StereoPannerNode;
  /** The way from the panner to the destination. */
  readonly output: readonly AudioNode[];
  /** Made once the channel first wants one, and then kept. */
  tone: BiquadFilterNode | null;
}

const gainOf = ({ gain, muted }: ChannelMixerState): number => (muted ? 0 : gain);
const panOf = ({ pan }: ChannelMixerState): number => clamp(pan, -1, 1);
