export { beatUnitTicks, createBeatTimes, sequenceDocument } from "./build-document.ts";
export { createLoopTimes } from "./loop.ts";
export {
  type ChannelMixerState,
  gainFromVolume,
  panFromBalance,
  toneCutoffHzFromKnob,
  toneKnobOf,
  trackMixerAssignments,
  trackProgramAssignments,
} from "./mixer.ts";
export {
  type EngineMessage,
  type EngineMessageBatch,
  LOOKAHEAD_SECONDS,
  MetronomeTicker,
  SequenceScheduler,
} from "./scheduler.ts";
export type {
  NoteArticulation,
  SequenceDocument,
  SequenceMarker,
  SequenceSource,
  SoundingAddress,
} from "./sequence-document.ts";
export { playedTime, songPerformance } from "./song-performance.ts";
export { countInAt, graceTracksBefore, markerIndexAt, trackSoundsAt } from "./starting-point.ts";
export { tempoAtBarStart } from "./time.ts";
export { midiVelocity } from "./track-events.ts";
export { UnplayableSongError } from "./unplayable.ts";
