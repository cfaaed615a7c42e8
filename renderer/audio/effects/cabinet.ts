/*
 * Sends the signal through the impulse response of a chosen speaker cabinet. Choosing another one
 * hands its response to the room, while `mix` is not read by the effect: the pedal's frame divides
 * the level between plain signal and effect.
 */
import { CABINET_IR_IDS, generateCabinetIr } from "./cabinet-ir.ts";
import { keepLatest } from "./keep-latest.ts";
import { audioBuffer } from "./nodes.ts";
import { choice, knob } from "./param-spec.ts";
import { definePedal } from "./pedal-module.ts";
import { createRoom } from "./room.ts";

const responseOf = keepLatest((sampleRate: number, index: number) =>
  audioBuffer({ sampleRate }, [generateCabinetIr({ sampleRate, irId: CABINET_IR_IDS[index]! })]),
);

export const cabinet = definePedal({
  category: "cabinet",
  model: "standard",
  color: 8,
  plainSignal: "shared",
  paramSpec: [choice("irId", "irModel", CABINET_IR_IDS), knob("mix", [0, 1, 1])],
  build(context, wetInput, wetOutput) {
    const speakers = createRoom(context, wetInput, wetOutput, { disableNormalization: true });
    let loaded: number | undefined;
    return {
      set({ irId }) {
        const index = Math.round(irId);
        // Every knob change comes through here, so a turn of `mix` alone must not load the same
        // response again.
        if (index === loaded) return;
        loaded = index;
        speakers.enter(() => responseOf(context.sampleRate, index));
      },
      dispose: speakers.dispose,
    };
  },
});
