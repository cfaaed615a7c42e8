import type { ChannelMixerState, NoteArticulation, VoiceType } from "../../contracts/index.ts";
import type { InstrumentProfile } from "../routes.ts";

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
