import { clamp } from "@quavrelle/model";
import type { ChannelMixerState } from "../../contracts/index.ts";
import { connectInLine } from "../effects/nodes.ts";
import { createRounding } from "../exact-sum.ts";
import { moveFader } from "../mixing.ts";

/** Where a stereo sound stands in the mix: how loud, and how much of it on either side. */
export class MixPlace {
  readonly input: AudioNode;
  readonly #sides: readonly GainNode[];
  #levels: readonly number[] = [1, 1];

  constructor(context: BaseAudioContext, output: AudioNode) {
    // Explicitly two channels: a mono sound comes to both sides.
    this.input = new GainNode(context, { channelCount: 2, channelCountMode: "explicit" });
    const splitter = new ChannelSplitterNode(context, { numberOfOutputs: 2 });
    const merger = new ChannelMergerNode(context, { numberOfInputs: 2 });
    this.#sides = [0, 1].map((channel) => {
      const side = new GainNode(context);
      splitter.connect(side, channel).connect(merger, 0, channel);
      return side;
    });
    this.input.connect(splitter);
    connectInLine(merger, ...createRounding(context), output);
  }

  move({ gain, pan }: ChannelMixerState): void {
    const angle = ((clamp(pan, -1, 1) + 1) * Math.PI) / 4;
    const levels = [Math.cos(angle), Math.sin(angle)].map((share) => gain * Math.SQRT2 * share);
    this.#sides.forEach(({ gain: param, context }, side) => {
      const level = levels[side]!;
      if (level !== this.#levels[side]) moveFader(context, param, level);
    });
    this.#levels = levels;
  }
}
