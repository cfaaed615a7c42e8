import type { VoiceHandle } from "./voice-source.ts";

const BEND_SECONDS = 0.02;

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

/** Starts the players, and takes everything apart when they have ended. */
export function startNodeVoice(
  context: BaseAudioContext,
  { startAt, players, pitches = [], nodes, releaseTimeConstant, tailSeconds }: NodeVoiceParts,
  onEnded: () => void,
): NodeVoice {
  for (const player of players) player.start(startAt);
  players[0]?.addEventListener("ended", () => {
    for (const node of [...players, ...nodes]) node.disconnect();
    onEnded();
  });

  const { gain } = nodes.at(-1) as GainNode;
  const end = (stopAt: number) => {
    const at = soonest(context, stopAt);
    gain.cancelAndHoldAtTime(at).setTargetAtTime(0, at, releaseTimeConstant);
    // A voice that is stopped before its start never sounds.
    for (const player of players) player.stop(at < startAt ? at : at + tailSeconds);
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
