import { remember } from "@quavrelle/model";
import type { EngineMessage } from "@quavrelle/sequence";
import { isLate, type PedalChain } from "../pedals/pedal-modules.ts";
import { PedalRack, type RackInput } from "../rack/pedal-rack.ts";
import type { TrackRoute } from "../rack/routes.ts";
import { generateBodyIr, type PickupResonanceFor } from "../rack/transducer.ts";
import { createDrumMachine, type DrumMachine } from "../voices/drum-machine.ts";
import { createKarplusStrongVoiceSource } from "../voices/karplus-source.ts";
import {
  createInstrumentVoiceSource,
  createSubtractiveVoiceSource,
  type InstrumentVoiceSource,
} from "../voices/oscillator-source.ts";
import {
  channelOfVoiceId,
  createInstrumentRouter,
  isHeldNote,
  recipeFor,
  VoicePool,
} from "../voices/voice-pool.ts";
import { createSilentStringVoiceSource, type VoiceSource } from "../voices/voice-source.ts";
import { createWorkletKarplusVoiceSource } from "../voices/worklet-source.ts";
import type { EngineSettings } from "./engine-settings.ts";
import { RmsMeter } from "./levels.ts";
import { type BodyIrFor, buildMasterSection, type MasterSection } from "./master-section.ts";
import type { LoadedKernel } from "./string-assets.ts";

interface EngineSoundOptions {
  readonly context: BaseAudioContext;
  readonly settings: EngineSettings;
  readonly bodyIrFor: BodyIrFor | undefined;
  readonly pickupResonanceFor?: PickupResonanceFor | undefined;
  /** Null leaves strings and drums silent. */
  readonly loaded: LoadedKernel | null;
  /** Whether the context can make string worklets by now. */
  readonly isWorkletReady: () => boolean;
  readonly onFault: (reason: string) => void;
  readonly players?: Players | undefined;
}

/** What makes the sound of notes and hits. */
export interface Players {
  readonly strings: VoiceSource;
  readonly instruments: InstrumentVoiceSource;
  readonly drums: DrumMachine;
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
  #voices: VoiceSource;

  constructor(options: EngineSoundOptions) {
    const { context, settings, pickupResonanceFor, loaded, onFault, players } = options;
    const bodyIrFor: BodyIrFor =
      options.bodyIrFor ?? ((kind, sampleRate) => generateBodyIr({ kind, sampleRate }));
    this.#options = options;
    this.context = context;
    this.master = buildMasterSection(context, settings.masterGain, bodyIrFor);
    this.outputMeter = new RmsMeter(this.master.analyser);
    this.rack = new PedalRack({ context, ...this.master, ...(pickupResonanceFor && { pickupResonanceFor }) });
    if (players) this.drumMachine = players.drums;
    else if (loaded) {
      const createDrums = (destinationOf: (track: number) => AudioNode) =>
        createDrumMachine(context, destinationOf, loaded.kernel, onFault);
      this.drumMachine = createDrums((track) => this.rack.inputFor("percussion", track));
      this.#metronome = createDrums(() => this.master.drumBus);
    }
    this.#voices = this.#createVoices();
    this.#pool = new VoicePool(this.#voices, () => context.currentTime, this.#isMuted);
    this.#setUpVoices();
  }

  get voices(): VoiceSource {
    return this.#voices;
  }

  /** What is due at one time is heard at one time: a track starts as much earlier as its pedals are late. */
  play(message: EngineMessage, dueTime: number): void {
    const track = trackOf(message);
    const { settings } = this.#options;
    if (message.kind === "noteHeld" && !isHeldNote(track!, message.articulation, settings)) return;
    // Pedals that get nothing to hear may rest.
    if (track !== null && !this.#isMuted(track)) this.rack.wake(track, inputOf(message, track, settings));
    const atTime = track === null ? dueTime : dueTime - this.rack.delayOf(track);
    switch (message.kind) {
      case "noteOn":
      case "noteHeld":
        this.#pool.noteOn(
          message.voiceId,
          message.midiKey,
          forceOf(message.velocity),
          atTime,
          message.articulation,
        );
        break;
      case "noteOff":
        this.#pool.noteOff(message.voiceId, atTime, message.isStruckAgain);
        break;
      case "pitchBend":
        this.#pool.pitchBend(message.voiceId, message.semitones, atTime);
        break;
      case "reexcite":
        this.#pool.reexcite(message.voiceId, message.intensity, atTime);
        break;
      case "drumHit":
        this.drumMachine?.hit(message.drum, forceOf(message.velocity), atTime, message.trackIndex);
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
    const isSilent = this.#options.players !== undefined;
    this.rack.setDefaultChain(isSilent ? lateChainOf(chain) : chain);
    this.rack.setTrackRoutes(isSilent ? lateRoutes(routes) : routes);
    this.#voices.setChannelOutputs?.(this.rack.channelOutputs);
    for (const channel of mixers.keys()) this.mix(channel);
  }

  #setUpVoices(): void {
    for (const [channel, cutoffHz] of this.#options.settings.tones)
      this.#voices.setChannelTone?.(channel, cutoffHz);
    this.routeTracks();
  }

  #createVoices(): VoiceSource {
    const { players, settings } = this.#options;
    return createInstrumentRouter(
      players?.strings ?? this.#createStrings(),
      players?.instruments ??
        createInstrumentVoiceSource(this.context, (track) => this.rack.inputFor("instrument", track)),
      settings,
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

/**
 * Nothing comes through the pedals when others play, and all that matters is how late they are. So the rest is left out:
 * reverbs and cabinets would keep the page waiting for seconds.
 */
const lateChainOf = remember((chain: PedalChain): PedalChain => chain.filter(({ type }) => isLate(type)));

const lateRoutes = (routes: ReadonlyMap<number, TrackRoute>): ReadonlyMap<number, TrackRoute> =>
  new Map(
    [...routes].map(([track, route]) => [track, { ...route, chain: lateChainOf(route.chain) }] as const),
  );

const METRONOME_VELOCITY = 95 / 127;
const DOWNBEAT_CLICK = 34;
const BEAT_CLICK = 33;

const FORTE = 0.7;

/**
 * How hard a note is played. From one dynamic to the next soft notes lose up to 7 dB, so that *ppp* is a whisper;
 * what is written without dynamics is *f* and stays as it is.
 */
const forceOf = (velocity: number): number =>
  velocity < FORTE ? (velocity * velocity) / FORTE : Math.min(1, FORTE + 1.5 * (velocity - FORTE));

/** The track that is to sound; null for what belongs to none. */
function trackOf(message: EngineMessage): number | null {
  if ("voiceId" in message) return channelOfVoiceId(message.voiceId);
  return message.kind === "drumHit" ? message.trackIndex : null;
}

/** By which way into the rack the track sounds. */
function inputOf(message: EngineMessage, track: number, settings: EngineSettings): RackInput {
  if (message.kind === "drumHit") return "percussion";
  const articulation = "articulation" in message ? message.articulation : undefined;
  return recipeFor(track, articulation, settings) ? "instrument" : "string";
}
