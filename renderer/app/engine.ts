import { groupMemberIndexes, type SoundId } from "@quavrelle/model";
import { gainFromVolume } from "@quavrelle/sequence";
import { PedalboardEngine } from "../audio/index.ts";
import type { PedalChain } from "../contracts/index.ts";
import { scoreStore } from "../editing/index.ts";
import { pedalboardStore, resolveSoundDefault } from "../pedalboard/index.ts";

let engine: PedalboardEngine | null = null;

/** The window's audio engine: the same one each time, until it is closed. */
export function getEngine(): PedalboardEngine {
  engine ??= new PedalboardEngine();
  return engine;
}

/** Gives the audio device back. */
export function closeEngine(): void {
  engine?.dispose().catch((error) => console.error("[pedalboard] failed to close the output engine:", error));
  engine = null;
}

/** What a sound plays through in a song that has no board for it. */
export const defaultChainFor = (sound: SoundId): PedalChain =>
  resolveSoundDefault(pedalboardStore.getState().soundDefaults, sound).chain;

/** Lets a volume be heard on all staves of the track's instrument, without an edit. */
export function previewTrackVolume(trackIndex: number, volume: number): void {
  for (const index of groupMemberIndexes(scoreStore.getState().model, trackIndex))
    engine?.setChannelGain(index, gainFromVolume(volume));
}
