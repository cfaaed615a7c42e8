export type * from "./document/sequence-document.ts";
export * from "./mixer/assignments.ts";
export * from "./mixer/channel-values.ts";
export type * from "./playback/engine-messages.ts";
export { MetronomeTicker } from "./playback/metronome-ticker.ts";
export { SequenceScheduler } from "./playback/scheduler.ts";
export { LOOKAHEAD_SECONDS } from "./playback/upcoming.ts";
