import type {
  AudioBufferMode,
  AudioInputChannel,
  ChannelMixerState,
  EngineMessage,
  MessageEngine,
  PedalChain,
  VoiceType,
} from "../../contracts/index.ts";
import { detailOf } from "../../i18n/index.ts";
import { generateBodyIr } from "../effects/index.ts";
import { clampMasterGain, DEFAULT_MASTER_GAIN } from "../gains.ts";
import { type LatencyInfo, latencyHintFor, liveEngineLatencySeconds } from "../latency.ts";
import type { BodyIrFor } from "../master/master-section.ts";
import type { PickupResonanceFor } from "../rack/transducer.ts";
import type { InstrumentProfile, TrackRoute } from "../routes.ts";
import { setOrDelete } from "../set-or-delete.ts";
import type { InstrumentRouter } from "../voices/instrument-router.ts";
import { channelOfVoiceId, VoicePool } from "../voices/voice-pool.ts";
import type { KernelStatus } from "../voices/voice-source.ts";
import { EngineGraph } from "./engine-graph.ts";
import { EngineInput } from "./engine-input.ts";
import { KernelFault } from "./kernel-fault.ts";
import { StringAssets } from "./string-assets.ts";

export interface PedalboardEngineOptions {
  /** By default a context that plays live. */
  readonly createContext?: () => BaseAudioContext;
  /** Whether `enable` and `disable` start and stop the context, as they do by default. */
  readonly autoResume?: boolean;
  readonly workletModuleUrl?: string;
  readonly stringKernelBytes?: ArrayBuffer;
  readonly pickupResonanceFor?: PickupResonanceFor;
  readonly bodyIrFor?: BodyIrFor;
}

/** What sounds once the engine has been enabled. */
interface Sound {
  readonly graph: EngineGraph;
  readonly pool: VoicePool;
  router: InstrumentRouter;
}

const GLIDE_SECONDS = 0.02;
const REST_INTERVAL_MS = 1000;

const METRONOME_VELOCITY = 95 / 127;
const DOWNBEAT_CLICK = 34;
const BEAT_CLICK = 33;

const DEFAULT_MIXER: ChannelMixerState = { gain: 1, pan: 0, muted: false };

const liveContext = (context: BaseAudioContext): AudioContext | null =>
  context instanceof AudioContext ? context : null;

/**
 * The Thrumwell Engine: notes, drums and clicks in, sound out. A channel is the index of a track. Settings hold
 * from the moment they are made, also before there is any sound; notes only count while the engine is enabled.
 */
export class PedalboardEngine implements MessageEngine {
  readonly #options: PedalboardEngineOptions;
  readonly #isLive: boolean;
  readonly #fault = new KernelFault();
  readonly #assets: StringAssets;
  readonly #input = new EngineInput();
  readonly #mixers = new Map<number, ChannelMixerState>();
  readonly #tones = new Map<number, number>();
  readonly #programs = new Map<number, number>();
  readonly #instruments = new Map<number, InstrumentProfile>();
  #chain: PedalChain = [];
  #routes: ReadonlyMap<number, TrackRoute> = new Map();
  #voiceType: VoiceType = "workletKarplus";
  #bufferMode: AudioBufferMode = "low";
  #masterGain = DEFAULT_MASTER_GAIN;
  #trackSoundListener: ((trackIndex: number, program: number) => void) | null = null;
  #starting: Promise<Sound> | null = null;
  #sound: Sound | null = null;
  #isActive = false;
  #restTimer: ReturnType<typeof setInterval> | undefined;

  constructor(options: PedalboardEngineOptions = {}) {
    this.#options = options;
    this.#isLive = options.autoResume ?? true;
    this.#assets = new StringAssets({ ...options, onFault: this.#fault.report });
  }

  // Life

  /** Builds the sound at the first call, and plays from then on. Rejects when there can be none. */
  async enable(): Promise<void> {
    try {
      this.#starting ??= this.#start();
      const { graph } = await this.#starting;
      if (this.#isLive) {
        await liveContext(graph.context)?.resume();
        clearInterval(this.#restTimer);
        this.#restTimer = setInterval(() => this.restWhenSilent(), REST_INTERVAL_MS);
      }
      this.#isActive = true;
    } catch (error) {
      throw new Error(`Thrumwell Engine failed to initialize: ${detailOf(error)}`, { cause: error });
    }
  }

  /** Spares the pedals that have fallen silent. A live engine does so by itself. */
  restWhenSilent(): void {
    this.#sound?.graph.rack.restWhenSilent(this.#input.liveTrack);
  }

  /** Silence, until `enable` is called again. */
  async disable(): Promise<void> {
    this.allNotesOff();
    this.#isActive = false;
    clearInterval(this.#restTimer);
    if (this.#sound && this.#isLive) await liveContext(this.#sound.graph.context)?.suspend();
  }

  /** Silence for good: gives the audio device back. */
  async dispose(): Promise<void> {
    const starting = this.#starting;
    this.#starting = null;
    this.#isActive = false;
    clearInterval(this.#restTimer);
    const sound = await starting?.catch(() => null);
    this.#sound = null;
    sound?.graph.disconnect();
    if (sound) await liveContext(sound.graph.context)?.close();
  }

  async #start(): Promise<Sound> {
    const context = (this.#options.createContext ?? this.#createLiveContext)();
    try {
      const [loaded] = await Promise.all([
        this.#assets.ensureKernel(),
        this.#voiceType === "workletKarplus" && this.#assets.ensureWorklet(context),
      ]);
      const graph = new EngineGraph({
        context,
        masterGain: this.#masterGain,
        bodyIrFor: this.#options.bodyIrFor ?? ((kind, sampleRate) => generateBodyIr({ kind, sampleRate })),
        pickupResonanceFor: this.#options.pickupResonanceFor,
        loaded,
        onFault: this.#fault.report,
      });
      graph.rack.setDefaultChain(this.#chain);
      graph.rack.setTrackRoutes(this.#routes);
      const router = this.#createVoices(graph);
      this.#sound = { graph, router, pool: new VoicePool(router, () => context.currentTime) };
      this.#setUpChannels(this.#sound);
      this.#awaitWorklet(this.#sound);
      this.#input.plugInto(graph);
      return this.#sound;
    } catch (error) {
      this.#starting = null;
      this.#sound = null;
      await liveContext(context)?.close();
      throw error;
    }
  }

  readonly #createLiveContext = (): BaseAudioContext =>
    new AudioContext({ latencyHint: latencyHintFor(this.#bufferMode) });

  /** Only matters for a context that is yet to be made. */
  setAudioBufferMode(mode: AudioBufferMode): void {
    this.#bufferMode = mode;
  }

  audioContext(): BaseAudioContext | null {
    return this.#sound?.graph.context ?? null;
  }

  // Notes

  currentTime(): number {
    return this.#sound?.graph.context.currentTime ?? 0;
  }

  handleMessages(messages: readonly EngineMessage[], atTime: number): void {
    if (!this.#isActive || !this.#sound) return;
    for (const message of messages) this.#handle(this.#sound, message, atTime);
  }

  allNotesOff(): void {
    if (!this.#sound) return;
    const { pool, graph } = this.#sound;
    pool.allNotesOff();
    graph.drumMachine?.allNotesOff();
    graph.metronome?.allNotesOff();
  }

  #handle({ pool, graph }: Sound, message: EngineMessage, atTime: number): void {
    switch (message.kind) {
      case "noteOn":
        graph.rack.wake(channelOfVoiceId(message.voiceId));
        pool.noteOn(message.voiceId, message.midiKey, message.velocity, atTime, message.articulation);
        break;
      case "noteOff":
        pool.noteOff(message.voiceId, atTime);
        break;
      case "pitchBend":
        pool.pitchBend(message.voiceId, message.semitones, atTime);
        break;
      case "reexcite":
        pool.reexcite(message.voiceId, message.intensity, atTime);
        break;
      case "drumHit":
        graph.rack.wake(message.trackIndex);
        graph.drumMachine?.hit(message.drum, message.velocity, atTime, message.trackIndex);
        break;
      case "metronomeTick":
        graph.metronome?.hit(message.isDownbeat ? DOWNBEAT_CLICK : BEAT_CLICK, METRONOME_VELOCITY, atTime);
        break;
      case "trackSound":
        this.#trackSoundListener?.(message.trackIndex, message.program);
        break;
      case "channelProgram":
        this.setChannelProgram(message.channel, message.program);
        break;
      case "allNotesOff":
        this.allNotesOff();
        break;
    }
  }

  /** Hears of every change of program inside the song. The engine itself changes nothing then. */
  setTrackSoundListener(listener: ((trackIndex: number, program: number) => void) | null): void {
    this.#trackSoundListener = listener;
  }

  // Voices

  /** Ends the notes that sound, unless the strings are of this type already. */
  setVoiceType(type: VoiceType): void {
    if (type === this.#voiceType) return;
    this.#voiceType = type;
    if (!this.#sound) return;
    this.#replaceVoices(this.#sound);
    this.#awaitWorklet(this.#sound);
  }

  #createVoices(graph: EngineGraph): InstrumentRouter {
    return graph.createVoices(this.#voiceType, this.#assets.isWorkletReady(graph.context));
  }

  #replaceVoices(sound: Sound): void {
    sound.router = this.#createVoices(sound.graph);
    sound.pool.setSource(sound.router);
    this.#setUpChannels(sound);
  }

  /** Live strings need the worklet. While it loads, rendered plucks stand in for them. */
  #awaitWorklet(sound: Sound): void {
    const { context } = sound.graph;
    const isWaiting = () => this.#voiceType === "workletKarplus" && this.#sound === sound;
    if (!isWaiting() || this.#assets.isWorkletReady(context)) return;
    void this.#assets.ensureWorklet(context).then((isReady) => {
      if (isReady && isWaiting()) this.#replaceVoices(sound);
    });
  }

  /** Hears why strings or drums stay silent: once, and also when it happened before. */
  setKernelFaultListener(listener: ((reason: string) => void) | null): void {
    this.#fault.setListener(listener);
  }

  stringKernelStatus(): KernelStatus {
    return this.#sound?.router.stringKernelSource?.() ?? "unavailable";
  }

  drumKernelStatus(): KernelStatus {
    return this.#sound?.graph.drumMachine?.kernelSource ?? "unavailable";
  }

  // Channels

  setMixer(channel: number, state: ChannelMixerState): void {
    this.#mixers.set(channel, state);
    if (this.#sound) this.#mix(this.#sound, channel, state);
  }

  setChannelGain(channel: number, gain: number): void {
    this.setMixer(channel, { ...this.#mixerOf(channel), gain });
  }

  setChannelPan(channel: number, pan: number): void {
    this.setMixer(channel, { ...this.#mixerOf(channel), pan });
  }

  setChannelMuted(channel: number, muted: boolean): void {
    this.setMixer(channel, { ...this.#mixerOf(channel), muted });
  }

  /** A low-pass over the channel's strings; null takes it out. */
  setChannelTone(channel: number, cutoffHz: number | null): void {
    setOrDelete(this.#tones, channel, cutoffHz);
    this.#sound?.pool.setChannelTone(channel, cutoffHz);
  }

  /** What the channel plays when it has no strings; null makes it a string channel. */
  setChannelProgram(channel: number, program: number | null): void {
    setOrDelete(this.#programs, channel, program);
    this.#sound?.router.setChannelProgram(channel, program);
  }

  setChannelInstrument(channel: number, profile: InstrumentProfile | null): void {
    setOrDelete(this.#instruments, channel, profile);
    this.#sound?.router.setChannelInstrument(channel, profile);
  }

  currentChannelTones(): ReadonlyMap<number, number> {
    return this.#tones;
  }

  currentChannelInstruments(): ReadonlyMap<number, InstrumentProfile> {
    return this.#instruments;
  }

  #mixerOf(channel: number): ChannelMixerState {
    return this.#mixers.get(channel) ?? DEFAULT_MIXER;
  }

  #mix({ pool, graph }: Sound, channel: number, state: ChannelMixerState): void {
    const rest = graph.rack.mix(channel, state);
    pool.setMixer(channel, rest);
    graph.drumMachine?.setMixer(rest, channel);
  }

  /** What depends on the tracks' routes. */
  #setUpRoutes(sound: Sound): void {
    for (const [channel, state] of this.#mixers) this.#mix(sound, channel, state);
    sound.pool.setChannelOutputs(sound.graph.rack.channelOutputs);
  }

  /** Tells new voices everything that the channels were set to. */
  #setUpChannels(sound: Sound): void {
    const { pool, router } = sound;
    for (const [channel, program] of this.#programs) router.setChannelProgram(channel, program);
    for (const [channel, profile] of this.#instruments) router.setChannelInstrument(channel, profile);
    for (const [channel, cutoffHz] of this.#tones) pool.setChannelTone(channel, cutoffHz);
    this.#setUpRoutes(sound);
  }

  // Pedals

  /** Where strings without a route of their own are heard through. */
  setChain(chain: PedalChain): void {
    this.#chain = chain;
    this.#changeRack(({ rack }) => rack.setDefaultChain(chain));
  }

  setTrackRoutes(routes: ReadonlyMap<number, TrackRoute>): void {
    this.#routes = routes;
    this.#changeRack(({ rack }) => rack.setTrackRoutes(routes));
  }

  currentChain(): PedalChain {
    return this.#chain;
  }

  currentTrackRoutes(): ReadonlyMap<number, TrackRoute> {
    return this.#routes;
  }

  #changeRack(change: (graph: EngineGraph) => void): void {
    if (!this.#sound) return;
    change(this.#sound.graph);
    this.#setUpRoutes(this.#sound);
  }

  // Output

  setMasterGain(gain: number): void {
    this.#masterGain = clampMasterGain(gain);
    if (!this.#sound) return;
    const { context, master } = this.#sound.graph;
    master.masterGain.gain.setTargetAtTime(this.#masterGain, context.currentTime, GLIDE_SECONDS);
  }

  /** RMS of what has just gone out. */
  currentLevel(): number {
    return this.#sound?.graph.outputMeter.read() ?? 0;
  }

  /** In decibels, the lowest frequency first. */
  currentSpectrum(): { readonly sampleRate: number; readonly bins: Float32Array } {
    if (!this.#sound) return { sampleRate: 0, bins: new Float32Array() };
    const { context, master } = this.#sound.graph;
    const bins = new Float32Array(master.analyser.frequencyBinCount);
    master.analyser.getFloatFrequencyData(bins);
    return { sampleRate: context.sampleRate, bins };
  }

  /** How late live input through the track's pedals is heard; null where the platform doesn't say. */
  latencyInfo(trackIndex: number | null = this.#input.liveTrack): LatencyInfo | null {
    const context = this.#sound && liveContext(this.#sound.graph.context);
    if (!context || typeof context.baseLatency !== "number" || typeof context.outputLatency !== "number")
      return null;
    return {
      baseLatency: context.baseLatency,
      outputLatency: context.outputLatency,
      engineLatency: liveEngineLatencySeconds(this.#sound!.graph.rack.chainForLive(trackIndex)),
    };
  }

  // Input

  /** Plugs a captured instrument in, as soon as there is a sound. */
  attachInputStream(stream: MediaStream, channel: AudioInputChannel): void {
    this.#input.attachStream(stream, channel);
  }

  /** As `attachInputStream`, for any node with so many channels. Throws before the engine has been enabled. */
  attachInputNode(node: AudioNode, channels: number, channel: AudioInputChannel): void {
    this.#input.attachNode(node, channels, channel);
  }

  setInputChannel(channel: AudioInputChannel): void {
    this.#input.setChannel(channel);
  }

  detachInput(): void {
    this.#input.detach();
  }

  setInputGain(gain: number): void {
    this.#input.setGain(gain);
  }

  /** RMS of what has just come in. */
  currentInputLevel(): number {
    return this.#input.level;
  }

  /** What comes in, as one channel. */
  inputNode(): AudioNode | null {
    return this.#input.node;
  }

  /** Lets the input be heard through a track's pedals; null silences it. */
  setLiveInput(trackIndex: number | null): void {
    this.#input.setLiveTrack(trackIndex);
  }

  currentLiveInput(): number | null {
    return this.#input.liveTrack;
  }
}
