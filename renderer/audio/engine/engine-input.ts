/*
 * Keeps the input's settings apart from the nodes that carry them out. Gain and live track outlast
 * each bus, so a new one starts with the current gain and is routed at once. A stream that arrives
 * before the sound waits in `#pending` until `plugInto` attaches it; a bare node can't wait and
 * throws.
 */
import type { AudioInputChannel } from "../../contracts/index.ts";
import { clampInputGain } from "../gains.ts";
import type { EngineSound } from "./engine-sound.ts";
import { InputBus } from "./input-bus.ts";

interface StreamRequest {
  readonly stream: MediaStream;
  readonly channel: AudioInputChannel;
}

/** The instrument that is plugged in, from the request to hear it until it is unplugged. */
export class EngineInput {
  #sound: EngineSound | null = null;
  /** Asked for before there was anything to plug it into. */
  #pending: StreamRequest | null = null;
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
    if (this.#pending) this.attachStream(this.#pending.stream, this.#pending.channel);
  }

  attachStream(stream: MediaStream, channel: AudioInputChannel): void {
    // Without a sound, a later request replaces the waiting one; with a sound, nothing is left
    // waiting.
    this.#pending = this.#sound ? null : { stream, channel };
    if (!this.#sound) return;
    const node = new MediaStreamAudioSourceNode(this.#sound.context as AudioContext, { mediaStream: stream });
    // Track settings may lack a channel count, or there may be no audio track; the node's own
    // count then stands in.
    const channels = stream.getAudioTracks()[0]?.getSettings().channelCount ?? node.channelCount;
    this.attachNode(node, channels, channel);
  }

  attachNode(node: AudioNode, channels: number, channel: AudioInputChannel): void {
    if (!this.#sound) throw new Error("Thrumwell Engine is not initialized");
    // Takes the old bus off first, so that two inputs are never heard together. It also drops a
    // waiting stream.
    this.detach();
    this.#bus = new InputBus(this.#sound.context, node, channels, channel, this.#gain);
    this.#route();
  }

  setChannel(channel: AudioInputChannel): void {
    if (this.#pending) this.#pending = { ...this.#pending, channel };
    if (!this.#bus || this.#bus.channel === channel) return;
    const { source, channels } = this.#bus;
    // A bus can't change its channel, so a new one is built around the same source.
    this.attachNode(source, channels, channel);
  }

  detach(): void {
    this.#pending = null;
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
    // Wakes the track's pedals before the input is connected to them, even when nothing is plugged
    // in yet.
    if (track !== null) this.#sound?.rack.wake(track);
    this.#bus?.playInto(track === null ? null : (this.#sound?.rack.inputFor("live", track) ?? null));
  }
}
