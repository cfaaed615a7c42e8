import type { BeatAddress } from "@quavrelle/model";

/** The transport of the open song, as buttons, menus and the instruments see it. */
export interface SequencePort {
  /** Starts where the transport stands, with a bar of clicks first when count-in is on. */
  play(): void;
  pause(): void;
  playPause(): void;
  /** Pauses and returns to the start of the range, or of the song. */
  stop(): void;
  seekToAddress(address: BeatAddress): void;
  setSpeed(factor: number): void;
  /** The part that is played over and over; null for the whole song once. */
  setRange(range: { readonly start: BeatAddress; readonly end: BeatAddress } | null): void;
  /** Seconds into the performance. */
  position(): number;
  isPlaying(): boolean;
  /** Gives the function that ends the subscription. */
  onStateChange(listener: (isPlaying: boolean) => void): () => void;
}
