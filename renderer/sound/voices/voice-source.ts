import { clamp } from "@quavrelle/model";
import type { ChannelMixerState, NoteArticulation } from "@quavrelle/sequence";
import type { VoiceType } from "../boards/pedalboard-store.ts";
import { createRounding } from "../engine/levels.ts";
import type { PluckOverrides, PluckVariant } from "../kernel/string-kernel.ts";
import { connectInLine } from "../pedals/nodes.ts";
import { ChannelStrips, type Destination } from "../rack/channel-strips.ts";
import type { InstrumentProfile } from "../rack/routes.ts";

/** A note to be played. Its channel is the index of its track. */
export interface VoiceStartRequest extends Partial<InstrumentProfile> {
  /** 69 is the A at 440 Hz; fractions are allowed. */
  readonly midiKey: number;
  /** 0 to 1. */
  readonly velocity: number;
  /** Engine seconds, as all times here; one that has passed means now. */
  readonly atTime: number;
  readonly articulation?: NoteArticulation | undefined;
  readonly channel: number;
}

/** One sounding note. */
export interface VoiceHandle {
  /** Lets the note fade. Only the first call counts. */
  stop(atTime: number): void;
  /** Moves the pitch to so many semitones from the note's key. */
  bend(semitones: number, atTime: number): void;
  /** Strikes the sounding string once more. */
  reexcite?(intensity: number, atTime: number): void;
}

/** What became of the string kernel: "unavailable" while it isn't loaded, isn't ready or isn't used. */
export type KernelStatus = "wasm" | "failed" | "unavailable";

/** Makes the sound of notes. What a source doesn't offer has no effect on it. */
export interface VoiceSource {
  readonly type: VoiceType;
  start(request: VoiceStartRequest): VoiceHandle;
  stringKernelSource?(): KernelStatus;
  /** Ends everything that sounds, also what has been stopped, and whatever is due later. */
  allNotesOff?(): void;
  setMixer?(channel: number, state: ChannelMixerState): void;
  /** A low-pass over the channel; null takes it out. */
  setChannelTone?(channel: number, cutoffHz: number | null): void;
  /** Which string output of the pedal rack each channel plays into. */
  setChannelOutputs?(outputs: ReadonlyMap<number, number>): void;
  dispose?(): void;
}

/** For notes that can't sound: playback goes on without them. */
export const SILENT_VOICE: VoiceHandle = { stop: () => {}, bend: () => {} };

/** Takes the place of the sources that need the string kernel when it didn't load. */
export const createSilentStringVoiceSource = (): VoiceSource => ({
  type: "karplus",
  start: () => SILENT_VOICE,
  stringKernelSource: () => "unavailable",
});

const BEND_SECONDS = 0.02;

/** The end of the tail, where a voice goes from hardly audible to silent. */
const END_SECONDS = 0.01;
const END_TIME_CONSTANT = 0.001;

/** A voice made of audio nodes. */
interface NodeVoiceParts {
  /** As `soonest` gives it. */
  readonly startAt: number;
  /** What makes the sound; all of them start and end together. */
  readonly players: readonly AudioScheduledSourceNode[];
  /** The players' pitches, each with the cents that it stands off by itself. */
  readonly pitches?: readonly { readonly detune: AudioParam; readonly cents: number }[];
  /** What the players run through. The last one carries the voice on, and fades it. */
  readonly nodes: readonly [...AudioNode[], GainNode];
  readonly releaseTimeConstant: number;
  /** How long the players go on after the stop. */
  readonly tailSeconds: number;
}

interface NodeVoice extends VoiceHandle {
  /** Ends the voice now, also when a later stop is already set. */
  cut(): void;
}

/** When a note asked for at a time can start. */
export const soonest = (context: BaseAudioContext, atTime: number): number =>
  Math.max(atTime, context.currentTime);

/** Starts the players into the output, and takes everything apart when they have ended. */
function startNodeVoice(
  context: BaseAudioContext,
  { startAt, players, pitches = [], nodes, releaseTimeConstant, tailSeconds }: NodeVoiceParts,
  output: AudioNode,
  onEnded: () => void,
): NodeVoice {
  const fade = nodes.at(-1) as GainNode;
  const rounding = createRounding(context);
  connectInLine(fade, ...rounding, output);
  for (const player of players) player.start(startAt);
  players[0]?.addEventListener("ended", () => {
    for (const node of [...players, ...nodes, ...rounding]) node.disconnect();
    onEnded();
  });

  const end = (stopAt: number) => {
    const at = soonest(context, stopAt);
    const endAt = at + tailSeconds;
    // Silent before its players end: the page learns of that at any time, and what still rang would be cut off there.
    fade.gain
      .cancelAndHoldAtTime(at)
      .setTargetAtTime(0, at, releaseTimeConstant)
      .setTargetAtTime(0, endAt - END_SECONDS, END_TIME_CONSTANT)
      .setValueAtTime(0, endAt);
    // A voice that is stopped before its start never sounds.
    for (const player of players) player.stop(at < startAt ? at : endAt);
  };
  let isStopped = false;
  return {
    stop(stopAt) {
      if (!isStopped) end(stopAt);
      isStopped = true;
    },
    cut() {
      end(context.currentTime);
      isStopped = true;
    },
    bend(semitones, bendAt) {
      for (const { detune, cents } of pitches) {
        const target = cents + semitones * 100;
        // A bend that is due with the note belongs to its start: gliding there would scoop.
        if (bendAt <= startAt) detune.setValueAtTime(target, startAt);
        else detune.setTargetAtTime(target, soonest(context, bendAt), BEND_SECONDS);
      }
    },
  };
}

/** What all sources of voices made of audio nodes have in common. */
export interface ChannelVoices {
  /** Plays the voice through its channel's strip, until it has ended. */
  play(channel: number, parts: NodeVoiceParts, onEnded?: () => void): VoiceHandle;
  /** Ends every voice, also those that are yet to start. */
  allNotesOff(): void;
  setMixer(channel: number, state: ChannelMixerState): void;
  setChannelTone(channel: number, cutoffHz: number | null): void;
  /** Lets the voices fade, and plays no more. */
  dispose(): void;
}

export function createChannelVoices(context: BaseAudioContext, destinationOf: Destination): ChannelVoices {
  const strips = new ChannelStrips(context, destinationOf);
  const sounding = new Set<NodeVoice>();
  let isDisposed = false;

  const allNotesOff = () => {
    for (const voice of sounding) voice.cut();
  };
  const disposeWhenSilent = () => {
    if (isDisposed && sounding.size === 0) strips.dispose();
  };

  return {
    play(channel, parts, onEnded) {
      if (isDisposed) return SILENT_VOICE;
      const voice = startNodeVoice(context, parts, strips.destinationFor(channel), () => {
        sounding.delete(voice);
        onEnded?.();
        disposeWhenSilent();
      });
      sounding.add(voice);
      return voice;
    },
    allNotesOff,
    setMixer: (channel, state) => strips.setMixer(channel, state),
    setChannelTone: (channel, cutoffHz) => strips.setTone(channel, cutoffHz),
    dispose() {
      isDisposed = true;
      allNotesOff();
      disposeWhenSilent();
    },
  };
}

/** The keys that plucks are rendered at. */
const LOWEST_KEY = 20;
const HIGHEST_KEY = 108;

export const midiKeyToFrequency = (key: number): number => 440 * 2 ** ((key - 69) / 12);

export const clampMidiKey = (key: number): number => clamp(Math.round(key), LOWEST_KEY, HIGHEST_KEY);

/** How often a note is rendered differently before the first take comes again. */
export const ROUND_ROBIN_TAKES = 3;

/** Each key has seeds of its own, so that a repeated note never sounds the same twice in a row. */
export const roundRobinSeed = (key: number, take: number): number =>
  clampMidiKey(key) * ROUND_ROBIN_TAKES + take;

/** Gives the takes of each name in turn: 0, 1, 2 and 0 again. */
export function createRoundRobinCounter(): (name: string) => number {
  const next = new Map<string, number>();
  return (name) => {
    const take = next.get(name) ?? 0;
    next.set(name, (take + 1) % ROUND_ROBIN_TAKES);
    return take;
  };
}

/** The most telling flag first: a dead note stays dead, however else it is played. */
const VARIANTS = ["dead", "harmonic", "palmMute", "slap", "pop", "tap"] as const satisfies PluckVariant[];

export const variantOf = (articulation: NoteArticulation = {}): PluckVariant =>
  VARIANTS.find((variant) => articulation[variant]) ?? "standard";

const RELEASE_SECONDS = 0.04;
export const STACCATO_RELEASE_SECONDS = 0.012;

/** The time constant with which a plucked note fades once it is let go. */
export const releaseTimeConstantOf = (articulation: NoteArticulation | undefined): number =>
  articulation?.staccato ? STACCATO_RELEASE_SECONDS : RELEASE_SECONDS;

/** A soft pluck is a dull one: 1800 Hz at velocity 0, 9000 Hz at 1. */
export const velocityToneCutoffHz = (velocity: number): number => 1800 * 5 ** clamp(velocity, 0, 1);

const MAKEUP_FROM_HZ = 330;
const MAKEUP_DB_PER_OCTAVE = 3;
const MAX_MAKEUP_DB = 6;

/** Thin high strings are lifted, so that a melody stays in front of its chords. */
export function pitchMakeupGain(frequency: number): number {
  if (!(frequency > MAKEUP_FROM_HZ) || !Number.isFinite(frequency)) return 1;
  const decibels = MAKEUP_DB_PER_OCTAVE * Math.log2(frequency / MAKEUP_FROM_HZ);
  return 10 ** (Math.min(MAX_MAKEUP_DB, decibels) / 20);
}

const OVERRIDES = [
  "t60Seconds",
  "brightness",
  "pluckPosition",
  "pickupPosition",
  "excitationShape",
  "pluckNoise",
] as const satisfies (keyof PluckOverrides)[];

/** Names the overrides, so that plucks rendered with the same ones are found again. */
export const overrideKey = (overrides: PluckOverrides | undefined): string =>
  overrides ? OVERRIDES.map((name) => overrides[name] ?? "-").join("/") : "-";
