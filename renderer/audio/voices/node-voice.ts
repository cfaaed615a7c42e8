import { connectInLine } from "../effects/nodes.ts";
import { createRounding } from "../exact-sum.ts";
import type { VoiceHandle } from "./voice-source.ts";

const BEND_SECONDS = 0.02;

/** The end of the tail, where a voice goes from hardly audible to silent. */
const END_SECONDS = 0.01;
const END_TIME_CONSTANT = 0.001;

/** A voice made of audio nodes. */
export interface NodeVoiceParts {
  /** As `soonest` gives it. */
  readonly startAt: number;
  /** What makes the sound; all of them start and end together. */
  readonly players: readonly AudioScheduledSourceNode[];
  /** The players' pitches, each with the cents that it stands off by itself. */
  readonly pitches?: readonly { readonly detune: AudioParam; readonly cents: number }[];
  /** What the players run through. The last one carries the voice on, and fades it. */
  readonly nodes: readonly [...AudioNode[], GainNode];
  readonly releaseTimeConstant: number;
  /** How long the players go on after the stop. */
  readonly tailSeconds: number;
}

export interface NodeVoice extends VoiceHandle {
  /** Ends the voice now, also when a later stop is already set. */
  cut(): void;
}

/** When a note asked for at a time can start. */
export const soonest = (context: BaseAudioContext, atTime: number): number =>
  Math.max(atTime, context.currentTime);

/** Starts the players into the output, and takes everything apart when they have ended. */
export function startNodeVoice(
  context: BaseAudioContext,
  { startAt, players, pitches = [], nodes, releaseTimeConstant, tailSeconds }: NodeVoiceParts,
  output: AudioNode,
  onEnded: () => void,
): NodeVoice {
  const fade = nodes.at(-1) as GainNode;
  const rounding = createRounding(context);
  connectInLine(fade, ...rounding, output);
  for (const player of players) player.start(startAt);
  players[0]?.addEventListener("ended", () => {
    for (const node of [...players, ...nodes, ...rounding]) node.disconnect();
    onEnded();
  });

  const end = (stopAt: number) => {
    const at = soonest(context, stopAt);
    const endAt = at + tailSeconds;
    // Silent before its players end: the page learns of that at any time, and what still rang would be cut off there.
    fade.gain
      .cancelAndHoldAtTime(at)
      .setTargetAtTime(0, at, releaseTimeConstant)
      .setTargetAtTime(0, endAt - END_SECONDS, END_TIME_CONSTANT)
      .setValueAtTime(0, endAt);
    // A voice that is stopped before its start never sounds.
    for (const player of players) player.stop(at < startAt ? at : endAt);
  };
  let isStopped = false;
  return {
    stop(stopAt) {
      if (!isStopped) end(stopAt);
      isStopped = true;
    },
    cut() {
      end(context.currentTime);
      isStopped = true;
    },
    bend(semitones, bendAt) {
      for (const { detune, cents } of pitches) {
        const target = cents + semitones * 100;
        // A bend that is due with the note belongs to its start: gliding there would scoop.
        if (bendAt <= startAt) detune.setValueAtTime(target, startAt);
        else detune.setTargetAtTime(target, soonest(context, bendAt), BEND_SECONDS);
      }
    },
  };
}
