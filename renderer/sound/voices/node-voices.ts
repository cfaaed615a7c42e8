import type { ChannelMixerState } from "@quavrelle/sequence";
import { audioBuffer, connectInLine, createRounding } from "../nodes.ts";
import { ChannelStrips, type Destination } from "../rack/channel-strips.ts";
import { SILENT_VOICE, type VoiceHandle } from "./voice-source.ts";

/** What all sources of voices made of audio nodes have in common. */
export interface ChannelVoices {
  /** Plays the voice through its channel's strip, until it has ended. */
  play(channel: number, parts: NodeVoiceParts, onEnded?: () => void): VoiceHandle;
  /** Ends every voice, also those that are yet to start. */
  allNotesOff(): void;
  setMixer(channel: number, state: ChannelMixerState): void;
  setChannelTone(channel: number, cutoffHz: number | null): void;
  /** Lets the voices fade, and plays no more. */
  dispose(): void;
}

export function createChannelVoices(context: BaseAudioContext, destinationOf: Destination): ChannelVoices {
  const strips = new ChannelStrips(context, destinationOf);
  const sounding = new Set<NodeVoice>();
  let isDisposed = false;

  const allNotesOff = () => {
    for (const voice of sounding) voice.cut();
  };
  const disposeWhenSilent = () => {
    if (isDisposed && sounding.size === 0) strips.dispose();
  };

  return {
    play(channel, parts, onEnded) {
      if (isDisposed) return SILENT_VOICE;
      const voice = startNodeVoice(context, parts, strips.destinationFor(channel, parts.isHeld), () => {
        sounding.delete(voice);
        onEnded?.();
        disposeWhenSilent();
      });
      sounding.add(voice);
      return voice;
    },
    allNotesOff,
    setMixer: (channel, state) => strips.setMixer(channel, state),
    setChannelTone: (channel, cutoffHz) => strips.setTone(channel, cutoffHz),
    dispose() {
      isDisposed = true;
      allNotesOff();
      disposeWhenSilent();
    },
  };
}

/** A voice made of audio nodes. */
interface NodeVoiceParts {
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
  /** It sounds on at full level, so that whatever is done to its channel would be heard. */
  readonly isHeld?: boolean;
}

interface NodeVoice extends VoiceHandle {
  /** Ends the voice now, also when a later stop is already set. */
  cut(): void;
}

const BEND_SECONDS = 0.02;

/** The end of the tail, where a voice goes from hardly audible to silent. */
export const END_SECONDS = 0.01;

export const END_TIME_CONSTANT = 0.001;

/** Starts the players into the output, and takes everything apart when they have ended. */
function startNodeVoice(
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

/** When a note asked for at a time can start. */
export const soonest = (context: BaseAudioContext, atTime: number): number =>
  Math.max(atTime, context.currentTime);

interface RenderedSoundsOptions {
  readonly context: BaseAudioContext;
  readonly maxSamples: number;
  /** Hears of the first sound that could not be rendered. Nothing is rendered from then on. */
  readonly onFailure: (error: unknown) => void;
}

/** Renders each sound once, and keeps it while there is room: the oldest go first. */
export class RenderedSounds {
  readonly #options: RenderedSoundsOptions;
  readonly #buffers = new Map<string, AudioBuffer>();
  #samples = 0;
  #hasFailed = false;

  constructor(options: RenderedSoundsOptions) {
    this.#options = options;
  }

  get hasFailed(): boolean {
    return this.#hasFailed;
  }

  /** Null for what can't be rendered. */
  get(name: string, render: (sampleRate: number) => Float32Array<ArrayBuffer>): AudioBuffer | null {
    const known = this.#buffers.get(name);
    if (known || this.#hasFailed) return known ?? null;
    const { context, onFailure } = this.#options;
    try {
      const buffer = audioBuffer(context, [render(context.sampleRate)]);
      this.#keep(name, buffer);
      return buffer;
    } catch (error) {
      this.#hasFailed = true;
      onFailure(error);
      return null;
    }
  }

  #keep(name: string, buffer: AudioBuffer): void {
    for (const [oldest, { length }] of this.#buffers) {
      if (this.#samples + buffer.length <= this.#options.maxSamples) break;
      this.#buffers.delete(oldest);
      this.#samples -= length;
    }
    this.#buffers.set(name, buffer);
    this.#samples += buffer.length;
  }
}
