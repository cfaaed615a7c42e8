import { CABINET_IR_IDS, generateCabinetIr } from "./cabinet-ir.ts";
import { audioBuffer, connectInLine } from "./nodes.ts";
import { choice, knob } from "./param-spec.ts";
import { definePedal } from "./pedal-module.ts";

export const cabinet = definePedal({
  category: "cabinet",
  model: "standard",
  color: 8,
  plainSignal: "shared",
  paramSpec: [choice("irId", "irModel", CABINET_IR_IDS), knob("mix", [0, 1, 1])],
  build(context, wetInput, wetOutput) {
    const speakers = new ConvolverNode(context, { disableNormalization: true });
    connectInLine(wetInput, speakers, wetOutput);
    let loaded: number | undefined;
    return {
      set({ irId }) {
        const index = Math.round(irId);
        if (index === loaded) return;
        loaded = index;
        const response = generateCabinetIr({ sampleRate: context.sampleRate, irId: CABINET_IR_IDS[index]! });
        speakers.buffer = audioBuffer(context, [response]);
      },
    };
  },
});
