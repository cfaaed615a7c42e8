import { readFileSync } from "node:fs";
import { createRequire } from "node:module";
import { type KernelExports, kernelExportsOf, type OverrideArgs } from "../src/exports.ts";

const QUANTUM = 128;
const NO_OVERRIDES: OverrideArgs = [Number.NaN, Number.NaN, Number.NaN, Number.NaN, -1, Number.NaN];

const bytes = readFileSync(createRequire(import.meta.url).resolve("@quavrelle/kernel/thrumwellString.wasm"));

export const newKernel = (): KernelExports =>
  kernelExportsOf(new WebAssembly.Instance(new WebAssembly.Module(bytes)));

export const hz = (key: number): number => 440 * 2 ** ((key - 69) / 12);

export interface Note {
  readonly key: number;
  readonly rate?: number;
  readonly seconds?: number;
  readonly velocity?: number;
  readonly seed?: number;
  /** The clean guitar by default. */
  readonly sound?: number;
  readonly variant?: number;
  /** What happens to the note, by its second. */
  readonly events?: readonly (readonly [seconds: number, act: (kernel: KernelExports) => void])[];
}

export function pluck(kernel: KernelExports, slot: number, note: Note): void {
  const { key, velocity = 0.75, seed = 1, sound = 0, variant = 0 } = note;
  kernel.rt_pluck(slot, hz(key), velocity, seed, 9000, 1, -1, sound, variant, ...NO_OVERRIDES);
}

/** One note in slot 0, rendered as the worklet does: in quanta, cut where something happens. */
export function play(kernel: KernelExports, note: Note): Float32Array {
  const { rate = 48000, seconds = 1.5, events = [] } = note;
  const left = new Float32Array(kernel.memory.buffer, kernel.rt_scratch_ptr(), QUANTUM);
  const samples = new Float32Array(Math.ceil((seconds * rate) / QUANTUM) * QUANTUM);
  const due = events.map(([time, act]) => ({ frame: Math.round(time * rate), act }));
  kernel.rt_init(rate);
  pluck(kernel, 0, note);
  for (let start = 0; start < samples.length; start += QUANTUM) {
    kernel.rt_clear_scratch(1);
    let position = 0;
    while (due.length > 0 && due[0]!.frame < start + QUANTUM) {
      const { frame, act } = due.shift()!;
      kernel.rt_render(0, 0, position, frame - start, 1, 1);
      position = frame - start;
      act(kernel);
    }
    kernel.rt_render(0, 0, position, QUANTUM, 1, 1);
    samples.set(left, start);
  }
  return samples;
}

export function wholePluck(kernel: KernelExports, note: Note): Float32Array {
  const { key, rate = 48000, seed = 1, sound = 0, variant = 0 } = note;
  const count = kernel.offline_pluck(rate, hz(key), -1, sound, variant, seed, ...NO_OVERRIDES);
  return new Float32Array(kernel.memory.buffer, kernel.pluck_ptr(), Math.max(count, 0)).slice();
}

export function drumHit(kernel: KernelExports, drum: number, velocity = 1, seed = 1, rate = 48000) {
  const count = kernel.drum_hit(rate, drum, velocity, seed);
  return new Float32Array(kernel.memory.buffer, kernel.drum_ptr(), Math.max(count, 0)).slice();
}
