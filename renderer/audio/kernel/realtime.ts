import type { KernelExports } from "@quavrelle/kernel";
import { type PluckSelection, selectionArgs } from "./selection.ts";

export interface RealtimePluck extends PluckSelection {
  /** Hz. */
  readonly frequency: number;
  /** 0 to 1. */
  readonly velocity: number;
  readonly seed: number;
  /** Darkens the pluck itself: what the string is struck with is filtered here. */
  readonly toneCutoffHz?: number | undefined;
  /** Linear. */
  readonly outputGain?: number | undefined;
}

/**
 * Strings that sound sample by sample. Each has a slot; it sounds from `pluck` until it has decayed, was
 * released or stopped, and moves on only while it is rendered.
 */
export interface RealtimeStringKernel {
  readonly slots: number;
  readonly maxOutputs: number;
  /** The most frames that one output holds at a time. */
  readonly maxQuantum: number;
  /** Frees all slots, and sets them to the sample rate. */
  init(sampleRate: number): void;
  /** Starts a string in a free slot. */
  pluck(slot: number, request: RealtimePluck): void;
  /** Lets the string fade with a time constant in seconds. */
  release(slot: number, timeConstant: number): void;
  /** Sets how far the string stands from the pitch it was plucked at. */
  bend(slot: number, semitones: number): void;
  /** Strikes the sounding string once more. */
  reexcite(slot: number, intensity: number): void;
  /** Null takes the filter out. */
  setTone(slot: number, cutoffHz: number | null): void;
  /** Silences the slot at once and frees it. */
  forceStop(slot: number): void;
  /** Bit i is set while slot i sounds. */
  activeMask(): number;
  /** Bit i is set while slot i fades after `release`. */
  releasingMask(): number;
  clearScratch(outputs: number): void;
  /** Adds the string's next `end - first` frames to an output, from frame `first` on. */
  render(slot: number, output: number, first: number, end: number, left: number, right: number): void;
  /** The samples of one channel (0 left, 1 right) of an output: always the same view. */
  outputView(output: number, channel: number): Float32Array;
}

/** Takes the output views once: the kernel's memory never grows. */
export function wrapRealtime(kernel: KernelExports): RealtimeStringKernel {
  const maxOutputs = kernel.rt_max_outputs();
  const maxQuantum = kernel.rt_max_quantum();
  const scratch = kernel.rt_scratch_ptr();
  const views = Array.from(
    { length: maxOutputs * 2 },
    (_, index) =>
      new Float32Array(
        kernel.memory.buffer,
        scratch + index * maxQuantum * Float32Array.BYTES_PER_ELEMENT,
        maxQuantum,
      ),
  );
  return {
    slots: kernel.rt_slots(),
    maxOutputs,
    maxQuantum,
    init: (sampleRate) => kernel.rt_init(sampleRate),
    pluck: (slot, request) =>
      kernel.rt_pluck(
        slot,
        request.frequency,
        request.velocity,
        request.seed,
        request.toneCutoffHz ?? Number.NaN,
        request.outputGain ?? Number.NaN,
        ...selectionArgs(request),
      ),
    release: (slot, timeConstant) => kernel.rt_release(slot, timeConstant),
    bend: (slot, semitones) => kernel.rt_bend(slot, semitones),
    reexcite: (slot, intensity) => kernel.rt_reexcite(slot, intensity),
    setTone: (slot, cutoffHz) => kernel.rt_set_tone(slot, cutoffHz ?? Number.NaN),
    forceStop: (slot) => kernel.rt_force_stop(slot),
    activeMask: () => kernel.rt_active_mask() >>> 0,
    releasingMask: () => kernel.rt_releasing_mask() >>> 0,
    clearScratch: (outputs) => kernel.rt_clear_scratch(outputs),
    render: (slot, output, first, end, left, right) =>
      kernel.rt_render(slot, output, first, end, left, right),
    outputView: (output, channel) => views[output * 2 + channel]!,
  };
}
