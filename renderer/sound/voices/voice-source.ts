import { clamp } from "@quavrelle/model";
import type { ChannelMixerState, NoteArticulation } from "@quavrelle/sequence";
import type { PluckOverrides, PluckVariant } from "../kernel/string-kernel.ts";
import type { InstrumentProfile } from "../rack/routes.ts";

export type VoiceType = "workletKarplus" | "karplus" | "subtractive";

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
  /** Which rendering of the note is to be heard, where there are several. By default they take turns. */
  readonly take?: number;
}

/** One sounding note. */
export interface VoiceHandle {
  /** Lets the note fade. Only the first call counts. */
  stop(atTime: number): void;
  /** Instead of `stop` where the same key is struck again at that time: a note that would run into the new one ends before. */
  leave?(atTime: number): void;
  /** Moves the pitch to so many semitones from the note's key. */
  bend(semitones: number, atTime: number): void;
  /** Strikes the sounding string once more. */
  reexcite?(intensity: number, atTime: number): void;
}

/** What became of the string kernel: "unavailable" while it isn't loaded, isn't ready or isn't used. */
export type KernelStatus = "wasm" | "failed" | "unavailable";

/** For notes that can't sound: playback goes on without them. */
export const SILENT_VOICE: VoiceHandle = { stop: () => {}, bend: () => {} };

/** Takes the place of the sources that need the string kernel when it didn't load. */
export const createSilentStringVoiceSource = (): VoiceSource => ({
  type: "karplus",
  start: () => SILENT_VOICE,
  stringKernelSource: () => "unavailable",
});

/** The most telling flag first: a dead note stays dead, however else it is played. */
const VARIANTS = ["dead", "harmonic", "palmMute", "slap", "pop", "tap"] as const satisfies PluckVariant[];

export const variantOf = (articulation: NoteArticulation = {}): PluckVariant =>
  VARIANTS.find((variant) => articulation[variant]) ?? "standard";

const RELEASE_SECONDS = 0.04;
export const STACCATO_RELEASE_SECONDS = 0.012;
/** The hand that lies on the string ends the note, long after its place in the score. */
const DAMPED_RELEASE_SECONDS = 0.15;

/** The time constant with which a plucked note fades once it is let go. */
export function releaseTimeConstantOf({ staccato, palmMute, dead }: NoteArticulation = {}): number {
  if (staccato) return STACCATO_RELEASE_SECONDS;
  return palmMute || dead ? DAMPED_RELEASE_SECONDS : RELEASE_SECONDS;
}

/** A soft pluck is a dull one: 1800 Hz at velocity 0, 9000 Hz at 1. */
export const velocityToneCutoffHz = (velocity: number): number => 1800 * 5 ** clamp(velocity, 0, 1);

const MAKEUP_FROM_HZ = 330;
const MAKEUP_DB_PER_OCTAVE = 1;
const MAX_MAKEUP_DB = 1;

/** Thin high strings are lifted a little, so that a melody stays in front of its chords. */
export function pitchMakeupGain(frequency: number): number {
  if (!(frequency > MAKEUP_FROM_HZ) || !Number.isFinite(frequency)) return 1;
  const decibels = MAKEUP_DB_PER_OCTAVE * Math.log2(frequency / MAKEUP_FROM_HZ);
  return 10 ** (Math.min(MAX_MAKEUP_DB, decibels) / 20);
}

/** The keys that plucks are rendered at. */
const LOWEST_KEY = 20;
const HIGHEST_KEY = 108;

export const midiKeyToFrequency = (key: number): number => 440 * 2 ** ((key - 69) / 12);

export const clampMidiKey = (key: number): number => clamp(Math.round(key), LOWEST_KEY, HIGHEST_KEY);

/** How often a note is rendered differently before the first take comes again. */
export const ROUND_ROBIN_TAKES = 7;

/** Each key has seeds of its own, so that a repeated note never sounds the same twice in a row. */
export const roundRobinSeed = (key: number, take: number): number =>
  clampMidiKey(key) * ROUND_ROBIN_TAKES + take;

/** Gives the takes of each name in turn, and then the first one again. */
export function createRoundRobinCounter(takes = ROUND_ROBIN_TAKES): (name: string) => number {
  const next = new Map<string, number>();
  return (name) => {
    const take = next.get(name) ?? 0;
    next.set(name, (take + 1) % takes);
    return take;
  };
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
