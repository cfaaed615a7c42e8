export { beatUnitTicks, createBeatTimes, sequenceDocument } from "./build-document.ts";
export { type CountIn, countInAt, markerIndexAt, trackSoundsAt } from "./count-in.ts";
export { encodeMidiExport } from "./midi/song-to-smf.ts";
export {
  type ChannelMixerState,
  gainFromVolume,
  panFromBalance,
  TONE_KNOB_MAX,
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
  type NoteArticulation,
  SequenceScheduler,
} from "./scheduler.ts";
export type {
  BeatGridEntry,
  BendEvent,
  DrumHitEvent,
  NoteOffEvent,
  NoteOnEvent,
  ReexciteEvent,
  SequenceArticulation,
  SequenceDocument,
  SequenceEvent,
  SequenceMarker,
  SequenceSource,
  SequenceTrack,
  SoundChangeEvent,
  SoundingAddress,
  TempoEvent,
} from "./sequence-document.ts";
export { type SongPerformance, songPerformance } from "./song-performance.ts";
export { leadingCount, tempoAtBarStart } from "./time.ts";
export { midiVelocity } from "./track-events.ts";
