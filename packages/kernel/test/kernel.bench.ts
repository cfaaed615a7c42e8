import { drumHit, newKernel, pluck, wholePluck } from "./play.ts";

const kernel = newKernel();
const QUANTA = 375;
const CRASH = 49;

/** All slots sound, as thickly as a score can ask for it. */
function playAllSlots(): void {
  kernel.rt_init(48000);
  for (let slot = 0; slot < kernel.rt_slots(); slot++) pluck(kernel, slot, { key: 28 + slot });
  for (let quantum = 0; quantum < QUANTA; quantum++) {
    kernel.rt_clear_scratch(kernel.rt_max_outputs());
    for (let slot = 0; slot < kernel.rt_slots(); slot++) kernel.rt_render(slot, slot % 16, 0, 128, 1, 1);
  }
}

export const rows = [
  { name: "string kernel, one second of 32 strings", goal: 250, run: playAllSlots },
  { name: "string kernel, a whole low pluck", goal: 5, run: () => wholePluck(kernel, { key: 40 }) },
  { name: "string kernel, a whole crash", goal: 5, run: () => drumHit(kernel, CRASH) },
];
