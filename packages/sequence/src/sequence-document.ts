import type { BeatAddress, HarmonicType, Vibrato } from "@quavrelle/model";

/** A song as it is played: every sound in seconds, repeats and jumps written out. */
export interface SequenceDocument {
  /** One for each track of the song, in its order. */
  readonly tracks: readonly SequenceTrack[];
  /** In the order in which they take effect. */
  readonly events: readonly SequenceEvent[];
  /** Seconds to the end of the last bar played. */
  readonly duration: number;
  /** Ascending by time. */
  readonly markers: readonly SequenceMarker[];
  readonly beatGrid: readonly BeatGridEntry[];
}

export interface SequenceTrack {
  readonly trackIndex: number;
  readonly name: string;
  readonly program: number;
  readonly bank?: number;
  readonly isPercussion?: true;
}

/** A place for the cursor: the start of a beat, or of a bar, each time that it is played. */
export interface SequenceMarker {
  /** Seconds. */
  readonly at: number;
  readonly bar: number;
  /** 0 to 1 of the bar. */
  readonly barOffset: number;
  /** How often the bar was played before. */
  readonly repeatPass: number;
  /** The beat that starts here; absent where only the bar does. */
  readonly address?: BeatAddress;
  /** For so many seconds grace notes sound before it. Absent: 0. */
  readonly leadIn?: number;
}

/** A beat of the metronome. */
export interface BeatGridEntry {
  readonly at: number;
  readonly bar: number;
  readonly isDownbeat: boolean;
}

/** The beat, or the step of its grace notes, that a sound is written at. */
export interface SoundingAddress extends BeatAddress {
  readonly isGrace?: true;
  /** Absent: 0. */
  readonly graceIndex?: number;
}

export interface SequenceSource {
  readonly address: SoundingAddress;
  /** With `fret`, on string notes only. */
  readonly string?: number;
  readonly fret?: number;
}

/** The playing flags of one note. Absent flags are off. */
export interface NoteArticulation {
  readonly palmMute?: true;
  readonly dead?: true;
  readonly staccato?: true;
  readonly letRing?: true;
  readonly ghost?: true;
  readonly slap?: true;
  readonly pop?: true;
  readonly tap?: true;
  readonly harmonic?: HarmonicType;
}

/** How a note is played: what the engine hears of it, and its vibrato. */
export interface SequenceArticulation extends NoteArticulation {
  readonly vibrato?: Vibrato;
}

/** What happens at a moment of the performance; `at` in seconds, velocities from 0 to 1. */
export type SequenceEvent =
  TempoEvent | SoundChangeEvent | NoteOnEvent | NoteOffEvent | DrumHitEvent | ReexciteEvent | BendEvent;

interface TempoEvent {
  readonly kind: "tempo";
  readonly at: number;
  readonly bpm: number;
}

interface SoundChangeEvent {
  readonly kind: "soundChange";
  readonly at: number;
  readonly trackIndex: number;
  readonly midiProgram: number;
  readonly midiBank?: number;
  readonly label?: string;
}

/** Always has a later noteOff with the same `voiceId`, which no other note shares. */
export interface NoteOnEvent {
  readonly kind: "noteOn";
  readonly at: number;
  readonly voiceId: string;
  readonly trackIndex: number;
  readonly source: SequenceSource;
  readonly key: number;
  readonly velocity: number;
  readonly articulation?: SequenceArticulation;
  /** The voice follows the track's whammy bar. */
  readonly pitchControl?: true;
}

interface NoteOffEvent {
  readonly kind: "noteOff";
  readonly at: number;
  readonly voiceId: string;
}

export interface DrumHitEvent {
  readonly kind: "drumHit";
  readonly at: number;
  readonly trackIndex: number;
  readonly source: SequenceSource;
  /** A General MIDI percussion key. */
  readonly gmNumber: number;
  readonly velocity: number;
  /** Seconds. */
  readonly duration: number;
}

/** A sounding voice goes on at another key: the end of a legato slide. */
interface ReexciteEvent {
  readonly kind: "reexcite";
  readonly at: number;
  readonly voiceId: string;
  readonly intensity: number;
  readonly key: number;
}

/** Moves one voice, or with its whammy bar the track: then `voiceId` is absent. */
export interface BendEvent {
  readonly kind: "bend";
  readonly at: number;
  readonly trackIndex: number;
  readonly voiceId?: string;
  readonly semitones: number;
  /** Not written in the song: lets the whammy bar go, or says again at a bar's start where it stands. */
  readonly supply?: "release" | "redeclare";
}
