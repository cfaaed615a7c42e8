/*
 * Defines four convolution reverbs from one factory that differ only in their ranges, defaults and
 * response generator. Turning a knob calls `set`, which compares the size and damping with those
 * last asked for. If either has moved far enough, `set` hands the room a function that makes the
 * response, and the room decides when to call it. Each pedal has its own room, while all pedals of
 * one model go through the same `responseOf`.
 */
import type { ReverbOptions, Signal } from "./impulse-response.ts";
import { keepLatest } from "./keep-latest.ts";
import { audioBuffer } from "./nodes.ts";
import { knob } from "./param-spec.ts";
import { definePedal, type PedalModule } from "./pedal-module.ts";
import { generateAmbientIr, generatePlateIr, generateReverbIr, generateSpringIr } from "./reverb-irs.ts";
import { createRoom } from "./room.ts";

interface ConvolverReverbConfig {
  readonly model: string;
  readonly color: 1 | 6 | 8 | 9;
  readonly size: readonly [min: number, max: number, initial: number];
  readonly damp: number;
  readonly mix: number;
  readonly generate: (options: ReverbOptions) => readonly Signal[];
}

/** A new response takes milliseconds to make, so a knob has to move by more than this for it. */
const AUDIBLE_CHANGE = 0.01;

/** A reverb that folds the sound with a generated response. */
const createConvolverReverbModule = ({
  model,
  color,
  size,
  damp,
  mix,
  generate,
}: ConvolverReverbConfig): PedalModule => {
  // Made once per model, outside `build`, so that every pedal of the model shares it.
  const responseOf = keepLatest((sampleRate: number, seconds: number, damp: number) =>
    audioBuffer({ sampleRate }, generate({ sampleRate, seconds, damp })),
  );
  return definePedal({
    category: "reverb",
    model,
    color,
    plainSignal: "beside",
    paramSpec: [
      knob("size", size, { unit: "s", curve: "log" }),
      knob("damp", [0, 1, damp]),
      knob("mix", [0, 1, mix]),
    ],
    build(context, wetInput, wetOutput) {
      const room = createRoom(context, wetInput, wetOutput);
      // NaN makes both comparisons in `isBuilt` false, so the first `set` gets through whatever
      // its values.
      let built = { size: Number.NaN, damp: Number.NaN };
      const isBuilt = (size: number, damp: number) =>
        Math.abs(size - built.size) <= AUDIBLE_CHANGE && Math.abs(damp - built.damp) <= AUDIBLE_CHANGE;
      return {
        set({ size, damp }) {
          // The comparison is with the last accepted values, so small steps add up: from 1.8, a
          // size of 1.806 is ignored but 1.812 is taken. `mix` isn't looked at, so turning it
          // alone makes no response.
          if (isBuilt(size, damp)) return;
          built = { size, damp };
          room.enter(() => responseOf(context.sampleRate, size, damp));
        },
        dispose: room.dispose,
      };
    },
  });
};

export const hallReverb = createConvolverReverbModule({
  model: "hall",
  color: 6,
  size: [0.4, 5, 1.8],
  damp: 0.5,
  mix: 0.3,
  generate: generateReverbIr,
});

export const plateReverb = createConvolverReverbModule({
  model: "plate",
  color: 9,
  size: [0.4, 4, 1.4],
  damp: 0.35,
  mix: 0.3,
  generate: generatePlateIr,
});

export const springReverb = createConvolverReverbModule({
  model: "spring",
  color: 8,
  size: [0.4, 3, 1.2],
  damp: 0.4,
  mix: 0.3,
  generate: generateSpringIr,
});

export const ambientReverb = createConvolverReverbModule({
  model: "ambient",
  color: 1,
  size: [1, 8, 4],
  damp: 0.6,
  mix: 0.35,
  generate: generateAmbientIr,
});
