import type { SongModel } from "@quavrelle/model";
import type { PageStore } from "./page-store.ts";

export interface PlaybackFields {
  /** Track indexes in the order in which they were muted, and soloed. */
  readonly mutedTracks: readonly number[];
  readonly soloTracks: readonly number[];
  /** Track index to tone, 0 to 100; a missing track stands at 100. */
  readonly toneKnobs: Readonly<Record<number, number>>;
  readonly isPlaying: boolean;
  /** 0.25 to 2. */
  readonly playbackSpeed: number;
  readonly isLoopEnabled: boolean;
  readonly isMetronomeOn: boolean;
  readonly isCountInOn: boolean;
}

export interface PlaybackActions {
  toggleTrackMute(trackIndex: number): void;
  toggleTrackSolo(trackIndex: number): void;
  setTrackTone(trackIndex: number, value: number): void;
  /** Carries mute, solo and tone along when tracks move; −1 stands for a track that is gone. */
  remapTracks(newIndexOf: (oldIndex: number) => number): void;
  setIsPlaying(isPlaying: boolean): void;
  setPlaybackSpeed(speed: number): void;
  toggleLoop(): void;
  toggleMetronome(): void;
  toggleCountIn(): void;
  /** Stopped, no loop, and the mute and solo states that the song asks for. */
  resetForDocument(song: SongModel): void;
}

/** The transport's switches and the mixer's toggles for each track. Not kept between sessions. */
export type PlaybackStore = PageStore<PlaybackFields, PlaybackActions>;
