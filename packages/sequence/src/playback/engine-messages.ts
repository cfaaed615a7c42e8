import type { HarmonicType } from "@quavrelle/model";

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

/**
 * What the audio engine is asked to do. A `voiceId` names one sounding note from its noteOn to its noteOff;
 * it begins with the track's index and a colon.
 */
export type EngineMessage =
  | {
      readonly kind: "noteOn";
      readonly voiceId: string;
      /** 69 is the A at 440 Hz; fractions are allowed. */
      readonly midiKey: number;
      /** 0 to 1. */
      readonly velocity: number;
      readonly articulation?: NoteArticulation;
    }
  | { readonly kind: "noteOff"; readonly voiceId: string }
  /** `semitones` is the voice's whole offset from its key, and replaces the one before. */
  | { readonly kind: "pitchBend"; readonly voiceId: string; readonly semitones: number }
  /** Strikes a string again that still sounds. */
  | { readonly kind: "reexcite"; readonly voiceId: string; readonly intensity: number }
  /** `drum` is a General MIDI percussion key. */
  | {
      readonly kind: "drumHit";
      readonly drum: number;
      readonly velocity: number;
      readonly trackIndex: number;
    }
  | { readonly kind: "metronomeTick"; readonly isDownbeat: boolean }
  /** The track changes its General MIDI program inside the song. */
  | { readonly kind: "trackSound"; readonly trackIndex: number; readonly program: number }
  | { readonly kind: "channelProgram"; readonly channel: number; readonly program: number | null }
  | { readonly kind: "allNotesOff" };

/** What is due at one moment, in this order. */
export interface EngineMessageBatch {
  /** Seconds on the engine's clock; a time that has passed means now. */
  readonly atTime: number;
  readonly messages: readonly EngineMessage[];
}
