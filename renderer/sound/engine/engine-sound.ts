import { clamp } from "@quavrelle/model";
import type { ChannelMixerState, EngineMessage } from "@quavrelle/sequence";
import { detailOf } from "../../state/index.ts";
import type { AudioBufferMode, PedalChain, VoiceType } from "../boards/pedalboard-store.ts";
import { karplusWorkletUrl, stringKernelUrl } from "../kernel/addresses.ts";
import { instantiateThrumwellString, type StringKernel } from "../kernel/string-kernel.ts";
import type { Destination } from "../rack/channel-strips.ts";
import { PedalRack } from "../rack/pedal-rack.ts";
import type { PickupResonanceFor } from "../rack/rack-entry.ts";
import type { InstrumentProfile, TrackRoute } from "../rack/routes.ts";
import { createKarplusStrongVoiceSource, RenderedSounds } from "../voices/karplus-source.ts";
import { createInstrumentVoiceSource, createSubtractiveVoiceSource } from "../voices/oscillator-source.ts";
import {
  channelOfVoiceId,
  createInstrumentRouter,
  type InstrumentRouter,
  VoicePool,
} from "../voices/voice-pool.ts";
import {
  createChannelVoices,
  createRoundRobinCounter,
  createSilentStringVoiceSource,
  ROUND_ROBIN_TAKES,
  soonest,
  type VoiceHandle,
  type VoiceSource,
} from "../voices/voice-source.ts";
import { createWorkletKarplusVoiceSource } from "../voices/worklet-source.ts";
import { DEFAULT_MASTER_GAIN, RmsMeter } from "./levels.ts";
import { type BodyIrFor, buildMasterSection, type MasterSection } from "./master-section.ts";

/** Plays synthesised drums, each track's through a strip of its own. */
interface DrumMachine {
  readonly kernelSource: "wasm" | "failed";
  /** `drum` is a General MIDI percussion key. Without a time it plays now. */
  hit(drum: number, velocity: number, atTime?: number, strip?: number): void;
  setMixer(state: ChannelMixerState, strip?: number): void;
  /** Also ends hits that are yet to start. */
  allNotesOff(): void;
  dispose(): void;
}

/** General MIDI's channel for drums. */
const DEFAULT_STRIP = 9;

/** About six minutes at 44.1 kHz. */
const MAX_SAMPLES = 16_000_000;

const VELOCITY_LAYERS = [0.25, 0.5, 0.75, 1];

/** Closed, pedal and open: one pair of hi-hats, so each ends the one before. */
const HI_HATS = [42, 44, 46];

const CHOKE_TIME_CONSTANT = 0.008;
const CHOKE_TAIL_SECONDS = 0.05;

/** A drum struck harder sounds different, not only louder: the velocity that a hit is rendered at. */
const drumVelocityLayer = (velocity: number): number =>
  VELOCITY_LAYERS.find((layer) => layer >= velocity) ?? 1;

function createDrumMachine(
  context: BaseAudioContext,
  destinationOf: Destination,
  kernel: StringKernel,
  onFault: (reason: string) => void,
): DrumMachine {
  const voices = createChannelVoices(context, destinationOf);
  const nextTake = createRoundRobinCounter();
  const hits = new RenderedSounds({
    context,
    maxSamples: MAX_SAMPLES,
    onFailure: (error) => {
      console.error("[pedalboard] the WASM drum kernel failed (drums are now silent):", error);
      onFault(detailOf(error));
    },
  });
  const ringingHats = new Map<number, Set<VoiceHandle>>();

  const render = (drum: number, layer: number) => {
    const take = nextTake(String(drum));
    return hits.get(`${drum}:${layer}:${take}`, (sampleRate) =>
      kernel.drumHit({ sampleRate, drum, velocity: layer, seed: drum * ROUND_ROBIN_TAKES + take + 1 }),
    );
  };

  return {
    get kernelSource() {
      return hits.hasFailed ? "failed" : "wasm";
    },
    hit(drum, velocity, atTime = context.currentTime, strip = DEFAULT_STRIP) {
      if (!Number.isFinite(drum)) return;
      const loudness = Number.isFinite(velocity) ? clamp(velocity, 0, 1) : 0;
      const layer = drumVelocityLayer(loudness);
      const buffer = render(drum, layer);
      if (!buffer) return;

      const player = new AudioBufferSourceNode(context, { buffer });
      const level = new GainNode(context, { gain: loudness / layer });
      player.connect(level);
      const hats = HI_HATS.includes(drum) ? hatsOf(strip) : null;
      for (const hat of hats ?? []) hat.stop(atTime);
      const voice = voices.play(
        strip,
        {
          startAt: soonest(context, atTime),
          players: [player],
          nodes: [level],
          releaseTimeConstant: CHOKE_TIME_CONSTANT,
          tailSeconds: CHOKE_TAIL_SECONDS,
        },
        () => hats?.delete(voice),
      );
      hats?.add(voice);
    },
    setMixer: (state, strip = DEFAULT_STRIP) => voices.setMixer(strip, state),
    allNotesOff: voices.allNotesOff,
    dispose: voices.dispose,
  };

  function hatsOf(strip: number): Set<VoiceHandle> {
    const hats = ringingHats.get(strip) ?? new Set();
    ringingHats.set(strip, hats);
    return hats;
  }
}

interface EngineSoundOptions {
  readonly context: BaseAudioContext;
  readonly settings: EngineSettings;
  readonly bodyIrFor: BodyIrFor;
  readonly pickupResonanceFor?: PickupResonanceFor | undefined;
  /** Null leaves strings and drums silent. */
  readonly loaded: LoadedKernel | null;
  /** Whether the context can make string worklets by now. */
  readonly isWorkletReady: () => boolean;
  readonly onFault: (reason: string) => void;
}

const METRONOME_VELOCITY = 95 / 127;
const DOWNBEAT_CLICK = 34;
const BEAT_CLICK = 33;

/** The track that is to sound; null for what belongs to none. */
function trackOf(message: EngineMessage): number | null {
  if ("voiceId" in message) return channelOfVoiceId(message.voiceId);
  return message.kind === "drumHit" ? message.trackIndex : null;
}

/** Everything that sounds in one audio context, set up as the settings say. */
export class EngineSound {
  readonly context: BaseAudioContext;
  readonly master: MasterSection;
  readonly rack: PedalRack;
  readonly outputMeter: RmsMeter;
  /** Null without the string kernel, which makes the drums too. */
  readonly drumMachine: DrumMachine | null = null;
  readonly #metronome: DrumMachine | null = null;
  readonly #options: EngineSoundOptions;
  readonly #pool: VoicePool;
  readonly #isMuted = (track: number): boolean => this.#options.settings.mixers.get(track)?.muted ?? false;
  #voices: InstrumentRouter;

  constructor(options: EngineSoundOptions) {
    const { context, settings, bodyIrFor, pickupResonanceFor, loaded, onFault } = options;
    this.#options = options;
    this.context = context;
    this.master = buildMasterSection(context, settings.masterGain, bodyIrFor);
    this.outputMeter = new RmsMeter(this.master.analyser);
    this.rack = new PedalRack({ context, ...this.master, ...(pickupResonanceFor && { pickupResonanceFor }) });
    if (loaded) {
      const createDrums = (destinationOf: (track: number) => AudioNode) =>
        createDrumMachine(context, destinationOf, loaded.kernel, onFault);
      this.drumMachine = createDrums((track) => this.rack.inputFor("percussion", track));
      this.#metronome = createDrums(() => this.master.drumBus);
    }
    this.#voices = this.#createVoices();
    this.#pool = new VoicePool(this.#voices, () => context.currentTime, this.#isMuted);
    this.#setUpVoices();
  }

  get voices(): InstrumentRouter {
    return this.#voices;
  }

  /** What is due at one time is heard at one time: a track starts as much earlier as its pedals are late. */
  play(message: EngineMessage, dueTime: number): void {
    const track = trackOf(message);
    // Pedals that get nothing to hear may rest.
    if (track !== null && !this.#isMuted(track)) this.rack.wake(track);
    const atTime = track === null ? dueTime : dueTime - this.rack.delayOf(track);
    switch (message.kind) {
      case "noteOn":
        this.#pool.noteOn(message.voiceId, message.midiKey, message.velocity, atTime, message.articulation);
        break;
      case "noteOff":
        this.#pool.noteOff(message.voiceId, atTime);
        break;
      case "pitchBend":
        this.#pool.pitchBend(message.voiceId, message.semitones, atTime);
        break;
      case "reexcite":
        this.#pool.reexcite(message.voiceId, message.intensity, atTime);
        break;
      case "drumHit":
        this.drumMachine?.hit(message.drum, message.velocity, atTime, message.trackIndex);
        break;
      case "metronomeTick":
        this.#metronome?.hit(message.isDownbeat ? DOWNBEAT_CLICK : BEAT_CLICK, METRONOME_VELOCITY, atTime);
        break;
      case "allNotesOff":
        this.allNotesOff();
        break;
    }
  }

  allNotesOff(): void {
    this.#pool.allNotesOff();
    this.drumMachine?.allNotesOff();
    this.#metronome?.allNotesOff();
  }

  /** Takes up another type of strings. Ends the notes that sound. */
  replaceVoices(): void {
    this.#voices = this.#createVoices();
    this.#pool.setSource(this.#voices);
    this.#setUpVoices();
  }

  /** Takes up the channel's place in the mix. */
  mix(channel: number): void {
    const state = this.#options.settings.mixers.get(channel);
    if (!state) return;
    const left = this.rack.mix(channel, state);
    this.#voices.setMixer?.(channel, left);
    this.drumMachine?.setMixer(left, channel);
  }

  /** Takes up the chain and the routes. */
  routeTracks(): void {
    const { chain, routes, mixers } = this.#options.settings;
    this.rack.setDefaultChain(chain);
    this.rack.setTrackRoutes(routes);
    this.#voices.setChannelOutputs?.(this.rack.channelOutputs);
    for (const channel of mixers.keys()) this.mix(channel);
  }

  #setUpVoices(): void {
    const { programs, instruments, tones } = this.#options.settings;
    for (const [channel, program] of programs) this.#voices.setChannelProgram(channel, program);
    for (const [channel, profile] of instruments) this.#voices.setChannelInstrument(channel, profile);
    for (const [channel, cutoffHz] of tones) this.#voices.setChannelTone?.(channel, cutoffHz);
    this.routeTracks();
  }

  #createVoices(): InstrumentRouter {
    return createInstrumentRouter(
      this.#createStrings(),
      createInstrumentVoiceSource(this.context, (track) => this.rack.inputFor("instrument", track)),
    );
  }

  #createStrings(): VoiceSource {
    const { context, settings, loaded, isWorkletReady, onFault } = this.#options;
    const destinationOf = (track: number) => this.rack.inputFor("string", track);
    if (settings.voiceType === "subtractive") return createSubtractiveVoiceSource(context, destinationOf);
    if (!loaded) return createSilentStringVoiceSource();
    if (settings.voiceType === "workletKarplus" && isWorkletReady())
      try {
        return createWorkletKarplusVoiceSource(context, this.rack.stringOutputs, loaded.bytes, onFault);
      } catch (error) {
        console.error(
          "[pedalboard] failed to create the worklet voice source (falling back to pre-synthesized Karplus-Strong):",
          error,
        );
      }
    return createKarplusStrongVoiceSource(context, destinationOf, loaded.kernel, onFault);
  }
}

/** What the engine was set to. It is there before the sound, which is set up by it. */
interface EngineSettings {
  chain: PedalChain;
  routes: ReadonlyMap<number, TrackRoute>;
  voiceType: VoiceType;
  bufferMode: AudioBufferMode;
  masterGain: number;
  /** These by channel; what is missing was never set, or was taken back. */
  readonly mixers: Map<number, ChannelMixerState>;
  readonly tones: Map<number, number>;
  readonly programs: Map<number, number>;
  readonly instruments: Map<number, InstrumentProfile>;
}

export const createEngineSettings = (): EngineSettings => ({
  chain: [],
  routes: new Map(),
  voiceType: "workletKarplus",
  bufferMode: "low",
  masterGain: DEFAULT_MASTER_GAIN,
  mixers: new Map(),
  tones: new Map(),
  programs: new Map(),
  instruments: new Map(),
});

/** The string kernel, and its bytes for the worklet, which makes a copy of its own. */
interface LoadedKernel {
  readonly kernel: StringKernel;
  readonly bytes: ArrayBuffer;
}

interface StringAssetsOptions {
  readonly workletModuleUrl?: string | undefined;
  readonly stringKernelBytes?: ArrayBuffer | undefined;
  readonly onFault: (reason: string) => void;
}

/** Loads what the plucked strings and the drums need. Each is fetched once, whether that goes well or not. */
export class StringAssets {
  readonly #options: StringAssetsOptions;
  readonly #worklets = new WeakMap<BaseAudioContext, Promise<boolean>>();
  readonly #ready = new WeakSet<BaseAudioContext>();
  #kernel: Promise<LoadedKernel | null> | undefined;

  constructor(options: StringAssetsOptions) {
    this.#options = options;
  }

  /** Whether the context can make string worklets. */
  isWorkletReady(context: BaseAudioContext): boolean {
    return this.#ready.has(context);
  }

  /** Gives whether it can from now on. */
  ensureWorklet(context: BaseAudioContext): Promise<boolean> {
    const pending = this.#worklets.get(context) ?? this.#loadWorklet(context);
    this.#worklets.set(context, pending);
    return pending;
  }

  /** Null when the kernel can't be had: that is a fault. */
  ensureKernel(): Promise<LoadedKernel | null> {
    this.#kernel ??= this.#loadKernel();
    return this.#kernel;
  }

  async #loadWorklet(context: BaseAudioContext): Promise<boolean> {
    try {
      if (!context.audioWorklet) throw new Error("AudioWorklet is not available in this environment");
      await context.audioWorklet.addModule(this.#options.workletModuleUrl ?? karplusWorkletUrl());
      this.#ready.add(context);
      return true;
    } catch (error) {
      console.error(
        "[pedalboard] failed to load the AudioWorklet module (falling back to pre-synthesized Karplus-Strong):",
        error,
      );
      return false;
    }
  }

  async #loadKernel(): Promise<LoadedKernel | null> {
    try {
      const bytes = this.#options.stringKernelBytes ?? (await fetchBytes(stringKernelUrl()));
      return { kernel: await instantiateThrumwellString(bytes), bytes };
    } catch (error) {
      console.error(
        "[pedalboard] failed to load the WASM string kernel (strings and drums are silent):",
        error,
      );
      this.#options.onFault(detailOf(error));
      return null;
    }
  }
}

async function fetchBytes(url: string): Promise<ArrayBuffer> {
  const response = await fetch(url);
  if (!response.ok) throw new Error(`${response.status} ${response.statusText}`.trim());
  return response.arrayBuffer();
}

/** Passes on the first reason why strings or drums stay silent, and no other. */
export class KernelFault {
  #reason: string | null = null;
  #listener: ((reason: string) => void) | null = null;

  readonly report = (reason: string): void => {
    if (this.#reason !== null) return;
    this.#reason = reason;
    this.#listener?.(reason);
  };

  /** A listener that comes after the fault hears of it at once. */
  setListener(listener: ((reason: string) => void) | null): void {
    this.#listener = listener;
    if (this.#reason !== null) listener?.(this.#reason);
  }
}
