/*
 * Takes a source through an optional splitter into one mono gain node, which feeds both the meter
 * and at most one live target. The channel is fixed at construction; gain and target can change
 * later.
 */
import type { AudioInputChannel } from "../../contracts/index.ts";
import { disconnectFrom } from "../effects/nodes.ts";
import { moveFader } from "../mixing.ts";
import { RmsMeter } from "./rms-meter.ts";

const METER_SIZE = 2048;

/** Brings one channel of a source, or all of them mixed, into the engine as a mono signal. */
export class InputBus {
  readonly channel: AudioInputChannel;
  readonly source: AudioNode;
  /** How many channels the source has. */
  readonly channels: number;
  readonly node: GainNode;
  readonly #splitter: ChannelSplitterNode | null = null;
  readonly #meter: RmsMeter;
  readonly #analyser: AnalyserNode;
  #liveTarget: AudioNode | null = null;

  constructor(
    context: BaseAudioContext,
    source: AudioNode,
    channels: number,
    channel: AudioInputChannel,
    gain: number,
  ) {
    this.source = source;
    this.channels = channels;
    this.channel = channel;
    // An explicit count of one makes the node mix down whatever arrives: stereo becomes half of
    // left plus half of right.
    this.node = new GainNode(context, {
      gain,
      channelCount: 1,
      channelCountMode: "explicit",
      channelInterpretation: "speakers",
    });
    // A source with a single channel skips the splitter, so "left" and "right" both give that
    // channel instead of an empty output.
    if (channels >= 2 && channel !== "mono") {
      this.#splitter = new ChannelSplitterNode(context, { numberOfOutputs: 2 });
      source.connect(this.#splitter);
      this.#splitter.connect(this.node, channel === "left" ? 0 : 1);
    } else source.connect(this.node);
    this.#analyser = new AnalyserNode(context, { fftSize: METER_SIZE });
    // Tapped after the gain, so the level follows `setGain` and is measured even when there is no
    // live target.
    this.node.connect(this.#analyser);
    this.#meter = new RmsMeter(this.#analyser);
  }

  get level(): number {
    return this.#meter.read();
  }

  setGain(gain: number): void {
    moveFader(this.node.context, this.node.gain, gain);
  }

  /** The one place where the input is heard; null for none. */
  playInto(target: AudioNode | null): void {
    if (target === this.#liveTarget) return;
    // Names the old target, because the node must go on feeding the analyser.
    if (this.#liveTarget) disconnectFrom(this.node, this.#liveTarget);
    if (target) this.node.connect(target);
    this.#liveTarget = target;
  }

  disconnect(): void {
    // The source comes from outside and may be used again for the next bus, so only its link to
    // this one is cut.
    disconnectFrom(this.source, this.#splitter ?? this.node);
    for (const node of [this.#splitter, this.node, this.#analyser]) node?.disconnect();
  }
}
