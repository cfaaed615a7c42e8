import { setOrDelete } from "@quavrelle/model";
import type { ChannelMixerState, EngineMessage } from "@quavrelle/sequence";
import { detailOf, type LatencyInfo } from "../../state/index.ts";
import { moveFader } from "../nodes.ts";
import type { PedalChain } from "../pedals/pedal-modules.ts";
import { hasSameRoutes, type InstrumentProfile, type TrackRoute, UNMIXED } from "../rack/routes.ts";
import type { PickupResonanceFor } from "../rack/transducer.ts";
import type { KernelStatus, VoiceType } from "../voices/voice-source.ts";
import { DeviceWatch, nextDevice, sleep } from "./device-watch.ts";
import { type AudioInputChannel, EngineInput } from "./engine-input.ts";
import { createEngineSettings } from "./engine-settings.ts";
import type { EngineSound, Players } from "./engine-sound.ts";
import { type AudioBufferMode, latencyHintFor, liveEngineLatencySeconds } from "./latency.ts";
import { clampMasterGain } from "./levels.ts";
import type { BodyIrFor } from "./master-section.ts";
import { KernelFault, StringAssets } from "./string-assets.ts";

export interface PedalboardEngineOptions {
  /** By default a context that plays live. */
  readonly createContext?: () => BaseAudioContext;
  /** Whether `enable` and `disable` start and stop the context, as they do by default. */
  readonly autoResume?: boolean;
  readonly workletModuleUrl?: string;
  readonly stringKernelBytes?: ArrayBuffer;
  readonly pickupResonanceFor?: PickupResonanceFor;
  readonly bodyIrFor?: BodyIrFor;
  /** In place of the engine's own: no kernel is loaded then, and the voice type is theirs. */
  readonly players?: Players;
}

/** What playback, the recorder and the offline render need of an audio engine. */
export interface MessageEngine {
  /**
   * Seconds. It stands still within one task on some machines and moves on in others: read it once per step. While it
   * is read again and again, the audio device stays awake.
   */
  currentTime(): number;
  /** To be called before music begins: makes what its first notes would have to wait for. */
  prepare(): void;
  handleMessages(messages: readonly EngineMessage[], atTime: number): void;
  /** Silences everything at once, also what was handed over for later. */
  allNotesOff(): void;
}

const LOOK_INTERVAL_MS = 1000;

/**
 * The Thrumwell Engine: notes, drums and clicks in, sound out. A channel is the index of a track. Settings hold
 * from the moment they are made, also before there is any sound; notes only count while the engine is enabled.
 */
export class PedalboardEngine implements MessageEngine {
  readonly #options: PedalboardEngineOptions;
  readonly #isLive: boolean;
  readonly #settings = createEngineSettings();
  readonly #fault = new KernelFault();
  readonly #assets: StringAssets;
  readonly #input = new EngineInput();
  #trackSoundListener: ((trackIndex: number, program: number) => void) | null = null;
  #starting: Promise<EngineSound> | null = null;
  #sound: EngineSound | null = null;
  /** Null for an engine that doesn't play live. */
  #watch: DeviceWatch | null = null;
  #deviceListener: ((isMissing: boolean) => void) | null = null;
  #overloadListener: ((isOverloaded: boolean) => void) | null = null;
  #isOverloaded = false;
  #isWanted = false;
  #isActive = false;
  #timer: ReturnType<typeof setTimeout> | undefined;

  constructor(options: PedalboardEngineOptions = {}) {
    this.#options = options;
    this.#isLive = options.autoResume ?? true;
    this.#assets = new StringAssets({ ...options, onFault: this.#fault.report });
  }

  // Life

  /** Builds the sound at the first call, and plays from then on. Rejects when there can be none. */
  async enable(): Promise<void> {
    this.#isWanted = true;
    try {
      this.#starting ??= this.#start(this.#createContext());
      const sound = await this.#starting;
      if (!this.#isWanted) return;
      if (this.#isLive) {
        clearInterval(this.#timer);
        this.#timer = setInterval(() => this.#look(), LOOK_INTERVAL_MS);
        await this.#watch?.wake();
        if (this.#watch) await untilStringsPlay(sound);
      }
      // Another device may have taken over while this one was asked.
      if (this.#sound === sound) this.#isActive = true;
    } catch (error) {
      throw new Error(`Thrumwell Engine failed to initialize: ${detailOf(error)}`, { cause: error });
    }
  }

  /** Silence, until `enable` is called again. */
  async disable(): Promise<void> {
    this.allNotesOff();
    this.#stop();
    await this.#watch?.sleep();
  }

  /** Silence for good: gives the audio device back. */
  async dispose(): Promise<void> {
    this.#stop();
    await this.#starting?.catch(() => null);
    await this.#letGo();
  }

  #stop(): void {
    this.#isWanted = false;
    this.#isActive = false;
    clearInterval(this.#timer);
  }

  async #start(context: BaseAudioContext): Promise<EngineSound> {
    const { players } = this.#options;
    try {
      // Much of the program is needed for sound alone, and the window is drawn first.
      const [{ EngineSound }, loaded] = await Promise.all([
        import("./engine-sound.ts"),
        players ? null : this.#assets.ensureKernel(),
        this.#needsWorklet && this.#assets.ensureWorklet(context),
      ]);
      const sound = new EngineSound({
        context,
        settings: this.#settings,
        bodyIrFor: this.#options.bodyIrFor,
        pickupResonanceFor: this.#options.pickupResonanceFor,
        loaded,
        isWorkletReady: () => this.#assets.isWorkletReady(context),
        onFault: this.#fault.report,
        players,
      });
      this.#sound = sound;
      const live = liveContext(context);
      if (live && this.#isLive) this.#watch = new DeviceWatch(live, () => this.#replaceDevice());
      this.#awaitWorklet(sound);
      this.#input.plugInto(sound);
      return sound;
    } catch (error) {
      this.#starting = null;
      this.#sound = null;
      await liveContext(context)?.close();
      throw error;
    }
  }

  async #letGo(): Promise<void> {
    const watch = this.#watch;
    // Its pedals may still wait for a quiet moment to be built, in a page that is gone by then.
    this.#sound?.rack.dispose();
    this.#starting = null;
    this.#sound = null;
    this.#watch = null;
    this.#input.unplug();
    await watch?.end();
  }

  /** Whether what it gets will be heard. Not so while a device is missing, and its clock doesn't move then. */
  get isReady(): boolean {
    return this.#isActive;
  }

  /** Hears when there is no device that would play, and when one is back. */
  setDeviceListener(listener: ((isMissing: boolean) => void) | null): void {
    this.#deviceListener = listener;
  }

  /** Hears when the computer gets too slow for the sound, and when it keeps up again. */
  setOverloadListener(listener: ((isOverloaded: boolean) => void) | null): void {
    this.#overloadListener = listener;
  }

  #look(): void {
    if (!this.#sound || this.#watch?.isAsleep) return;
    this.restWhenSilent();
    const isQuiet = this.#input.node === null && this.#sound.rack.isResting && this.currentLevel() === 0;
    this.#watch?.look(isQuiet);
    this.#tellOverload();
  }

  /** Another song is opened: what was too much for the computer is gone. */
  forgetOverload(): void {
    this.#watch?.forgetGaps();
    this.#tellOverload();
  }

  #tellOverload(): void {
    const isOverloaded = this.#watch?.isOverloaded ?? false;
    if (isOverloaded === this.#isOverloaded) return;
    this.#isOverloaded = isOverloaded;
    this.#overloadListener?.(isOverloaded);
  }

  /** The audio device is gone: the same sounds go on with another, as soon as there is one. */
  async #replaceDevice(): Promise<void> {
    this.#isActive = false;
    clearInterval(this.#timer);
    this.#letGo().catch((error) => console.error("[pedalboard] failed to close a lost device:", error));
    try {
      const context = await nextDevice({
        create: () => this.#createContext() as AudioContext,
        isWanted: () => this.#isWanted && !this.#starting,
        onMissing: () => this.#deviceListener?.(true),
      });
      if (!context) return;
      this.#starting = this.#start(context);
      await this.enable();
      this.#deviceListener?.(false);
    } catch (error) {
      console.error("[pedalboard] failed to go on with another device:", error);
      this.#deviceListener?.(true);
    }
  }

  #createContext(): BaseAudioContext {
    const { createContext } = this.#options;
    return createContext?.() ?? new AudioContext({ latencyHint: latencyHintFor(this.#settings.bufferMode) });
  }

  /** Only matters for a context that is yet to be made. */
  setAudioBufferMode(mode: AudioBufferMode): void {
    this.#settings.bufferMode = mode;
  }

  get audioBufferMode(): AudioBufferMode {
    return this.#settings.bufferMode;
  }

  audioContext(): BaseAudioContext | null {
    return this.#sound?.context ?? null;
  }

  /** Spares the pedals that have fallen silent. A live engine does so by itself. */
  restWhenSilent(): void {
    this.#sound?.rack.restWhenSilent(this.#input.liveTrack);
  }

  /** Gives back what silent pedals take. They are built again when the song is about to play. */
  packUp(): void {
    this.#sound?.rack.packUp();
  }

  // Notes

  currentTime(): number {
    this.#watch?.stayAwake();
    return this.#sound?.context.currentTime ?? 0;
  }

  prepare(): void {
    void this.#watch?.wake();
    this.#sound?.rack.prepare();
  }

  handleMessages(messages: readonly EngineMessage[], atTime: number): void {
    if (!this.#isActive) return;
    void this.#watch?.wake();
    for (const message of messages) {
      if (message.kind === "trackSound") this.#trackSoundListener?.(message.trackIndex, message.program);
      else if (message.kind === "channelProgram") this.setChannelProgram(message.channel, message.program);
      else this.#sound?.play(message, atTime);
    }
  }

  allNotesOff(): void {
    this.#sound?.allNotesOff();
  }

  /** Hears of every change of program inside the song. The engine itself changes nothing then. */
  setTrackSoundListener(listener: ((trackIndex: number, program: number) => void) | null): void {
    this.#trackSoundListener = listener;
  }

  // Strings

  /** Ends the notes that sound, unless the strings are of this type already. */
  setVoiceType(type: VoiceType): void {
    if (type === this.#settings.voiceType) return;
    this.#settings.voiceType = type;
    this.#sound?.replaceVoices();
    if (this.#sound) this.#awaitWorklet(this.#sound);
  }

  get #needsWorklet(): boolean {
    return this.#settings.voiceType === "workletKarplus" && !this.#options.players;
  }

  /** Live strings need the worklet. While it loads, rendered plucks stand in for them. */
  #awaitWorklet(sound: EngineSound): void {
    const isWaiting = () => this.#needsWorklet && this.#sound === sound;
    if (!isWaiting() || this.#assets.isWorkletReady(sound.context)) return;
    void this.#assets.ensureWorklet(sound.context).then((isReady) => {
      if (isReady && isWaiting()) sound.replaceVoices();
    });
  }

  /** Hears why strings or drums stay silent: once, and also when it happened before. */
  setKernelFaultListener(listener: ((reason: string) => void) | null): void {
    this.#fault.setListener(listener);
  }

  stringKernelStatus(): KernelStatus {
    return this.#sound?.voices.stringKernelSource?.() ?? "unavailable";
  }

  drumKernelStatus(): KernelStatus {
    return this.#sound?.drumMachine?.kernelSource ?? "unavailable";
  }

  // Channels

  setMixer(channel: number, state: Partial<ChannelMixerState>): void {
    const { mixers } = this.#settings;
    const old = mixers.get(channel);
    const mixer = { ...UNMIXED, ...old, ...state };
    if (old?.gain === mixer.gain && old.pan === mixer.pan && old.muted === mixer.muted) return;
    mixers.set(channel, mixer);
    if (old?.muted && !mixer.muted) this.#sound?.rack.wake(channel);
    this.#sound?.mix(channel);
  }

  setChannelGain(channel: number, gain: number): void {
    this.setMixer(channel, { gain });
  }

  setChannelPan(channel: number, pan: number): void {
    this.setMixer(channel, { pan });
  }

  setChannelMuted(channel: number, muted: boolean): void {
    this.setMixer(channel, { muted });
  }

  /** A low-pass over the channel's notes; null takes it out. */
  setChannelTone(channel: number, cutoffHz: number | null): void {
    const { tones } = this.#settings;
    if (cutoffHz === (tones.get(channel) ?? null)) return;
    setOrDelete(tones, channel, cutoffHz);
    this.#sound?.voices.setChannelTone?.(channel, cutoffHz);
  }

  currentChannelTones(): ReadonlyMap<number, number> {
    return this.#settings.tones;
  }

  /** What the channel plays when it has no strings; null makes it a string channel. */
  setChannelProgram(channel: number, program: number | null): void {
    setOrDelete(this.#settings.programs, channel, program);
  }

  setChannelInstrument(channel: number, profile: InstrumentProfile | null): void {
    setOrDelete(this.#settings.instruments, channel, profile);
  }

  currentChannelInstruments(): ReadonlyMap<number, InstrumentProfile> {
    return this.#settings.instruments;
  }

  // Pedals

  /** What live input and plucked strings go through on a track without a route of its own. */
  setChain(chain: PedalChain): void {
    if (chain === this.#settings.chain) return;
    this.#settings.chain = chain;
    this.#sound?.routeTracks();
  }

  currentChain(): PedalChain {
    return this.#settings.chain;
  }

  setTrackRoutes(routes: ReadonlyMap<number, TrackRoute>): void {
    if (hasSameRoutes(routes, this.#settings.routes)) return;
    this.#settings.routes = routes;
    this.#sound?.routeTracks();
  }

  currentTrackRoutes(): ReadonlyMap<number, TrackRoute> {
    return this.#settings.routes;
  }

  // Output

  setMasterGain(gain: number): void {
    this.#settings.masterGain = clampMasterGain(gain);
    if (!this.#sound) return;
    const { context, master } = this.#sound;
    moveFader(context, master.masterGain.gain, this.#settings.masterGain);
  }

  /** RMS of what has just gone out. */
  currentLevel(): number {
    return !this.#sound || this.#watch?.isAsleep ? 0 : this.#sound.outputMeter.read();
  }

  /** In decibels, the lowest frequency first. */
  currentSpectrum(): { readonly sampleRate: number; readonly bins: Float32Array } {
    if (!this.#sound) return { sampleRate: 0, bins: new Float32Array() };
    const { context, master } = this.#sound;
    const bins = new Float32Array(master.analyser.frequencyBinCount);
    master.analyser.getFloatFrequencyData(bins);
    return { sampleRate: context.sampleRate, bins };
  }

  /** How late live input through the track's pedals is heard; null where the platform doesn't say. */
  latencyInfo(trackIndex: number | null = this.#input.liveTrack): LatencyInfo | null {
    if (!this.#sound) return null;
    const { baseLatency, outputLatency } = liveContext(this.#sound.context) ?? {};
    if (baseLatency === undefined || outputLatency === undefined) return null;
    const engineLatency = liveEngineLatencySeconds(this.#sound.rack.chainForLive(trackIndex));
    return { baseLatency, outputLatency, engineLatency };
  }

  // Input

  /** Plugs a captured instrument in, as soon as there is a sound. */
  attachInputStream(stream: MediaStream, channel: AudioInputChannel): void {
    void this.#watch?.wake();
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

const LONGEST_WAIT_MS = 5000;

/** What live strings are told before their worklet has started comes too late to be heard. */
async function untilStringsPlay({ voices }: EngineSound): Promise<void> {
  const isStarting = () =>
    voices.type === "workletKarplus" && voices.stringKernelSource?.() === "unavailable";
  const end = performance.now() + LONGEST_WAIT_MS;
  while (isStarting() && performance.now() < end) await sleep(20);
}

const liveContext = (context: BaseAudioContext): AudioContext | null =>
  context instanceof AudioContext ? context : null;
