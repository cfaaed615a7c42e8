import type { NoteValue } from "@quavrelle/model";
import type { KeptInSettings, PageStore } from "./page-store.ts";

export type AudioInputChannel = "mono" | "left" | "right";
export type FrameMode = "standard" | "low";
export type AudioInputStatus = "closed" | "opening" | "open" | "error";
export type AudioInputErrorKind = "denied" | "not-found" | "in-use" | "timeout" | "unknown";
export type RecordingGrid = "quarter" | "eighth" | "sixteenth";

/** A listed input device; the empty id stands for the system's default. */
export interface AudioInputDevice {
  readonly deviceId: string;
  readonly label: string;
}

/** The measured strings of one of the user's guitars, lowest string first in every list. */
export interface GuitarProfile {
  readonly id: string;
  readonly name: string;
  readonly stiffness: { readonly openB: readonly number[]; readonly openMidi: readonly number[] };
  readonly strings: readonly {
    readonly source: "measured" | "default";
    readonly sampleCount: number;
    readonly spread: number;
  }[];
  /** ISO 8601. */
  readonly measuredAt: string;
}

export type AudioCommandAction =
  | "undo"
  | "redo"
  | "rest"
  | "durationMenu"
  | "dot"
  | "prevBeat"
  | "nextBeat"
  | "prevBar"
  | "nextBar"
  | "deleteNote";

/** The note that opens the command dial; the fret counts from the nut. */
export interface AudioCommandTrigger {
  readonly string: number;
  readonly fret: number;
}

/** The action of each string, string 1 first. */
export type AudioCommandLayout = readonly (AudioCommandAction | null)[];

export interface AudioInputFields {
  readonly isEnabled: boolean;
  readonly deviceId: string;
  readonly channel: AudioInputChannel;
  /** 415 to 466. */
  readonly a4Hz: number;
  /** 0.25 to 16. */
  readonly gain: number;
  readonly frameMode: FrameMode;
  readonly guitars: readonly GuitarProfile[];
  readonly activeGuitarId: string | null;
  readonly isCommandsEnabled: boolean;
  readonly commandTrigger: AudioCommandTrigger;
  readonly commandLayout: AudioCommandLayout;
  readonly recordingGrid: RecordingGrid;
  readonly recordingSpeed: 0.5 | 0.75 | 1;
  /** −200 to 200. */
  readonly recordingOffsetMs: number;
  readonly devices: readonly AudioInputDevice[];
  readonly status: AudioInputStatus;
  /** Set only while `status` is "error". */
  readonly error: AudioInputErrorKind | null;
  readonly inputLevel: number;
  readonly isLiveOn: boolean;
  /** The warning about feedback waits for an answer. */
  readonly isLiveConfirmPending: boolean;
}

/** The user's input settings and the state of the one shared input. */
export type AudioInputStore = PageStore<AudioInputFields, KeptInSettings>;

/** What an open string stands for on the command dial. */
export type DialItem =
  | { readonly kind: "action"; readonly action: AudioCommandAction }
  | { readonly kind: "duration"; readonly duration: NoteValue };

export type CaptureRejection = "inputOff" | "playing" | "dialog" | "nonString" | "outOfRange" | "noBeat";

/** A played note that was written into the score; `at` in seconds on the audio clock. */
export interface CapturedNote {
  readonly midi: number;
  readonly string: number;
  readonly fret: number;
  readonly at: number;
}

/** A command that was played on the dial; `at` in seconds on the page's clock. */
export interface ExecutedAudioCommand {
  readonly item: DialItem;
  readonly at: number;
}

export interface CaptureFields {
  readonly isOn: boolean;
  readonly isListening: boolean;
  readonly lastNote: CapturedNote | null;
  readonly lastCommand: ExecutedAudioCommand | null;
  readonly rejection: CaptureRejection | null;
}

export interface CaptureActions {
  setOn(on: boolean): void;
  toggle(): void;
  setListening(on: boolean): void;
  noteAccepted(note: CapturedNote): void;
  noteRejected(reason: CaptureRejection): void;
  commandExecuted(command: ExecutedAudioCommand): void;
  /** Clears the rejection when it still is this one. */
  dismissRejection(reason: CaptureRejection): void;
  /** Forgets what was heard; `isOn` stays. */
  clear(): void;
}

/** Note entry by playing: whether it is on, and what it heard last. */
export type CaptureStore = PageStore<CaptureFields, CaptureActions>;
