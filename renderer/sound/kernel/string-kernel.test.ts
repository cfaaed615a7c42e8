import { expect, test } from "vitest";
import { wrapThrumwellString } from "./string-kernel.ts";

/** A kernel that writes down what it is called with and answers as told. */
function stubKernel(answers: Readonly<Record<string, number>> = {}) {
  const calls: Record<string, readonly number[]> = {};
  const exports = new Proxy(
    { memory: { buffer: new ArrayBuffer(1024) } },
    {
      has: () => true,
      get: (target, name: string) =>
        name === "memory"
          ? target.memory
          : (...args: number[]) => {
              calls[name] = args;
              return answers[name] ?? 0;
            },
    },
  );
  return { calls, kernel: wrapThrumwellString({ exports } as unknown as WebAssembly.Instance) };
}

const pluck = { sampleRate: 44100, frequency: 30, variant: "standard", seed: 1 } as const;
const hit = { sampleRate: 44100, drum: 38, velocity: 1 };

test.each([
  [-1, "invalid arguments"],
  [-2, "loop too short for this frequency"],
  [-3, "output exceeds the kernel buffer capacity"],
  [-7, "code -7"],
  [0, "code 0"],
])("a refusal with %i throws its reason", (code, reason) => {
  const { kernel } = stubKernel({ offline_pluck: code, drum_hit: code });
  expect(() => kernel.offlinePluck(pluck)).toThrow(
    `thrumwellString: offlinePluck failed (${reason}) at 30Hz / 44100Hz`,
  );
  expect(() => kernel.drumHit(hit)).toThrow(
    `thrumwellString: drumHit failed (${reason}) for GM 38 at 44100Hz`,
  );
});

test("more than the buffer holds throws", () => {
  const { kernel } = stubKernel({ excitation_capacity: 8, excitation: 8, rng_fill_u32: 8 });
  const request = { length: 9, brightness: 1, pluckPosition: 0.1, seed: 1 };
  expect(() => kernel.excitation(request)).toThrow("thrumwellString: excitation length 9 exceeds capacity 8");
  expect(() => kernel.rngU32(9, 1)).toThrow("thrumwellString: rng count 9 exceeds capacity 8");
});

test("what is not given reaches the kernel as -1 and NaN, and a hit's seed as 1", () => {
  const { kernel, calls } = stubKernel({ drum_hit: 1 });
  kernel.realtime.pluck(3, { frequency: 110, velocity: 0.5, seed: 7, variant: "tap" });
  expect(calls.rt_pluck).toEqual([3, 110, 0.5, 7, NaN, NaN, -1, -1, 6, NaN, NaN, NaN, NaN, -1, NaN]);
  kernel.realtime.setTone(3, null);
  expect(calls.rt_set_tone).toEqual([3, NaN]);
  kernel.drumHit(hit);
  expect(calls.drum_hit).toEqual([44100, 38, 1, 1]);
});

test("the masks are never negative", () => {
  const { kernel } = stubKernel({ rt_active_mask: -2147483648, rt_releasing_mask: -1 });
  expect(kernel.realtime.activeMask()).toBe(2 ** 31);
  expect(kernel.realtime.releasingMask()).toBe(2 ** 32 - 1);
});

test("a module without all exports is refused", () => {
  expect(() =>
    wrapThrumwellString({ exports: { rt_init: () => 0 } } as unknown as WebAssembly.Instance),
  ).toThrow("missing exports memory");
});
