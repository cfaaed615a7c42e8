import { disconnectFrom, moveFader } from "../nodes.ts";
import type { EngineSound } from "./engine-sound.ts";
import { clampInputGain, RmsMeter } from "./levels.ts";

/** Which channels of the input are heard. */
export type AudioInputChannel = "mono" | "left" | "right";

interface StreamRequest {
  readonly stream: MediaStream;
  readonly channel: AudioInputChannel;
}

/** The instrument that is plugged in, from the request to hear it until it is unplugged. */
export class EngineInput {
  #sound: EngineSound | null = null;
  /** What is captured, also while there is nothing to plug it into. */
  #request: StreamRequest | null = null;
  #bus: InputBus | null = null;
  #gain = 1;
  #liveTrack: number | null = null;

  get node(): AudioNode | null {
    return this.#bus?.node ?? null;
  }

  get level(): number {
    return this.#bus?.level ?? 0;
  }

  get liveTrack(): number | null {
    return this.#liveTrack;
  }

  plugInto(sound: EngineSound): void {
    this.#sound = sound;
    if (this.#request) this.attachStream(this.#request.stream, this.#request.channel);
  }

  /** Until there is another sound to plug it into. */
  unplug(): void {
    this.#pull();
    this.#sound = null;
  }

  attachStream(stream: MediaStream, channel: AudioInputChannel): void {
    if (this.#sound) {
      const node = new MediaStreamAudioSourceNode(this.#sound.context as AudioContext, {
        mediaStream: stream,
      });
      const channels = stream.getAudioTracks()[0]?.getSettings().channelCount ?? node.channelCount;
      this.attachNode(node, channels, channel);
    }
    this.#request = { stream, channel };
  }

  attachNode(node: AudioNode, channels: number, channel: AudioInputChannel): void {
    if (!this.#sound) throw new Error("Thrumwell Engine is not initialized");
    this.detach();
    this.#plugIn(this.#sound, node, channels, channel);
  }

  setChannel(channel: AudioInputChannel): void {
    if (this.#request) this.#request = { ...this.#request, channel };
    if (!this.#sound || !this.#bus || this.#bus.channel === channel) return;
    const { source, channels } = this.#bus;
    this.#pull();
    this.#plugIn(this.#sound, source, channels, channel);
  }

  detach(): void {
    this.#request = null;
    this.#pull();
  }

  #plugIn({ context }: EngineSound, node: AudioNode, channels: number, channel: AudioInputChannel): void {
    this.#bus = new InputBus(context, node, channels, channel, this.#gain);
    this.#route();
  }

  #pull(): void {
    this.#bus?.disconnect();
    this.#bus = null;
  }

  setGain(gain: number): void {
    this.#gain = clampInputGain(gain);
    this.#bus?.setGain(this.#gain);
  }

  /** Lets the input be heard through a track's pedals; null silences it. */
  setLiveTrack(trackIndex: number | null): void {
    this.#liveTrack = trackIndex;
    this.#route();
  }

  #route(): void {
    const track = this.#liveTrack;
    if (track !== null) this.#sound?.rack.wake(track);
    this.#bus?.playInto(track === null ? null : (this.#sound?.rack.inputFor("live", track) ?? null));
  }
}

const METER_SIZE = 2048;

/** Brings one channel of a source, or all of them mixed, into the engine as a mono signal. */
class InputBus {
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
    this.node = new GainNode(context, {
      gain,
      channelCount: 1,
      channelCountMode: "explicit",
      channelInterpretation: "speakers",
    });
    if (channels >= 2 && channel !== "mono") {
      this.#splitter = new ChannelSplitterNode(context, { numberOfOutputs: 2 });
      source.connect(this.#splitter);
      this.#splitter.connect(this.node, channel === "left" ? 0 : 1);
    } else source.connect(this.node);
    this.#analyser = new AnalyserNode(context, { fftSize: METER_SIZE });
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
    if (this.#liveTarget) disconnectFrom(this.node, this.#liveTarget);
    if (target) this.node.connect(target);
    this.#liveTarget = target;
  }

  disconnect(): void {
    disconnectFrom(this.source, this.#splitter ?? this.node);
    for (const node of [this.#splitter, this.node, this.#analyser]) node?.disconnect();
  }
}
