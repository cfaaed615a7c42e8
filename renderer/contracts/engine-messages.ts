import type { EngineMessage } from "@quavrelle/sequence";

export type {
  ChannelMixerState,
  EngineMessage,
  EngineMessageBatch,
  NoteArticulation,
} from "@quavrelle/sequence";

/** What playback, the recorder and the offline render need of an audio engine. */
export interface MessageEngine {
  /** Seconds. It stands still within one task on some machines and moves on in others: read it once per step. */
  currentTime(): number;
  /** To be called before music begins: makes what its first notes would have to wait for. */
  prepare(): void;
  handleMessages(messages: readonly EngineMessage[], atTime: number): void;
  /** Silences everything at once, also what was handed over for later. */
  allNotesOff(): void;
}
