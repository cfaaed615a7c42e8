import type { ChannelMixerState } from "../../contracts/index.ts";
import { ChannelStrips, type Destination } from "../rack/channel-strips.ts";
import { type NodeVoice, type NodeVoiceParts, startNodeVoice } from "./node-voice.ts";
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
      const voice = startNodeVoice(context, parts, strips.destinationFor(channel), () => {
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
