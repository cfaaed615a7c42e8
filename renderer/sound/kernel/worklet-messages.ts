import type { PluckSelection } from "./string-kernel.ts";

export const KARPLUS_PROCESSOR_NAME = "quavrelle-karplus-string";

/** What the page hands over when it makes the worklet's node. */
export interface KarplusProcessorOptions {
  readonly wasmBytes: BufferSource;
}

/** What the page tells the string worklet. */
export type KarplusWorkletCommand =
  | TimedWorkletCommand
  /** Drops every command that still waits, and releases what sounds. */
  | { readonly type: "allNotesOff" }
  /** Which output each channel plays into; replaces the whole routing. */
  | {
      readonly type: "setChannelOutputs";
      readonly entries: readonly (readonly [channel: number, output: number])[];
    }
  | { readonly type: "setChannelTone"; readonly channel: number; readonly cutoffHz: number | null }
  | {
      readonly type: "setChannelMixer";
      readonly channel: number;
      readonly gain: number;
      readonly muted: boolean;
      readonly pan: number;
    }
  /** As "allNotesOff"; the processor ends once all strings are silent. */
  | { readonly type: "shutdown" };

/** Commands that wait in the worklet until their time has come. `atTime` is in engine seconds. */
export type TimedWorkletCommand =
  | (PluckSelection & {
      readonly type: "noteOn";
      /** Counted by the voice source from 0. */
      readonly id: number;
      /** The track's index. */
      readonly channel: number;
      readonly frequency: number;
      readonly velocity: number;
      readonly atTime: number;
      readonly seed: number;
      readonly toneCutoffHz: number;
      readonly outputGain: number;
      readonly releaseTimeConstant: number;
    })
  | { readonly type: "noteOff"; readonly id: number; readonly atTime: number }
  | { readonly type: "bend"; readonly id: number; readonly semitones: number; readonly atTime: number }
  | { readonly type: "reexcite"; readonly id: number; readonly intensity: number; readonly atTime: number };

/** What the string worklet tells the page. */
export type KarplusWorkletEvent =
  { readonly type: "kernelReady" } | { readonly type: "kernelFailed"; readonly reason: string };
