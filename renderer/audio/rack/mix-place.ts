import { clamp } from "@quavrelle/model";
import type { ChannelMixerState } from "../../contracts/index.ts";

const GLIDE_SECONDS = 0.02;

/** Where a stereo sound stands in the mix: how loud, and how much of it on either side. */
export class MixPlace {
  readonly input: AudioNode;
  readonly #sides: readonly GainNode[];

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
    merger.connect(output);
  }

  move({ gain, pan }: Omit<ChannelMixerState, "muted">): void {
    const angle = ((clamp(pan, -1, 1) + 1) * Math.PI) / 4;
    const shares = [Math.cos(angle), Math.sin(angle)];
    this.#sides.forEach((side, channel) => {
      const level = gain * Math.SQRT2 * shares[channel]!;
      side.gain.setTargetAtTime(level, side.context.currentTime, GLIDE_SECONDS);
    });
  }
}
