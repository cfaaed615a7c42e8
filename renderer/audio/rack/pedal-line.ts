import type { PedalChain } from "../../contracts/index.ts";
import { smoothParam } from "../effects/glide.ts";
import { getPedalModule, type PedalNodes } from "../effects/index.ts";

/** A song or a preset file may hold any number of pedals, and each costs time at every moment. */
const MAX_PEDALS = 32;

/**
 * A clipped wave is much louder than a plucked string of the same height. So much lower behind the last pedal, stepping
 * on a distortion changes the tone more than the loudness, and still drives the amplifier.
 */
const CLIPPED_GAIN = 0.42;

const isClipping = ({ type, model, bypass }: PedalChain[number]): boolean =>
  !bypass && (type === "overdrive" || type === "distortion" || model === "higain");

/** The pedals of a chain, connected in a line, with a gain behind them that fades the whole in and out. */
export interface PedalLine {
  readonly pedals: readonly PedalNodes[];
  /** Makes clean and distorted chains equally loud. */
  readonly trim: GainNode;
  /** Where the sound enters. */
  readonly head: AudioNode;
  readonly fade: GainNode;
}

export function buildPedalLine(context: BaseAudioContext, chain: PedalChain, output: AudioNode): PedalLine {
  const fade = new GainNode(context);
  const trim = new GainNode(context);
  const pedals = chain
    .slice(0, MAX_PEDALS)
    .map(({ type, model, params }) => getPedalModule(type, model).create(context, params));
  pedals.forEach((pedal, index) => {
    pedal.output.connect(pedals[index + 1]?.input ?? trim);
  });
  trim.connect(fade).connect(output);
  const line: PedalLine = { pedals, head: pedals[0]?.input ?? trim, trim, fade };
  turnKnobs(line, chain);
  return line;
}

/** Sets the line's pedals as the chain says, which must name the same pedals. */
export function turnKnobs({ pedals, trim }: PedalLine, chain: PedalChain): void {
  smoothParam(trim.context, trim.gain, chain.some(isClipping) ? CLIPPED_GAIN : 1);
  pedals.forEach((pedal, index) => {
    const { params, bypass } = chain[index]!;
    pedal.set(params);
    pedal.setBypass(bypass);
  });
}

export function disposePedalLine({ pedals, fade }: PedalLine): void {
  fade.disconnect();
  for (const pedal of pedals) {
    pedal.output.disconnect();
    pedal.dispose?.();
  }
}

/** Whether a chain differs from another in nothing but its knobs and switches. */
export const hasSamePedals = (a: PedalChain, b: PedalChain): boolean =>
  a.length === b.length &&
  a.every(({ id, type, model }, index) => {
    const other = b[index]!;
    return id === other.id && type === other.type && model === other.model;
  });
