import { frameRms } from "../../audio/index.ts";
import type { FrameMode } from "../../contracts/index.ts";
import type { AnalysisInput } from "../analysis-input.ts";
import { estimateInharmonicity, INHARMONICITY_FRAME, type InharmonicityEstimate } from "./inharmonicity.ts";
import {
  advanceNoteGate,
  CLOSED_GATE,
  type HeardNote,
  type NoteGate,
  type PendingNote,
  pendingNoteOf,
} from "./note-gate.ts";
import { detectOnsets } from "./onsets.ts";
import { DEFAULT_A4_HZ, frequencyOfMidi } from "./pitch.ts";
import { type SoundFrame, SoundTap } from "./sound-tap.ts";
import { type PitchEstimate, yinPitch } from "./yin.ts";

const FRAME_LENGTH = 2048;
const LOWEST_HZ = 20;

export interface CaptureOptions {
  readonly frameMode?: FrameMode;
  readonly a4Hz?: number;
  /** The lowest note that can be played. Without it every pitch is looked for. */
  readonly lowestMidi?: number | undefined;
}

/** A played note, with the stiffness of its string where that could be measured. */
export interface CaptureNoteEvent extends HeardNote {
  readonly inharmonicity?: InharmonicityEstimate;
}

/** What was heard up to a time. */
export interface CaptureAnalysis {
  readonly time: number;
  readonly note: CaptureNoteEvent | null;
  readonly pitch: PitchEstimate | null;
  readonly pending: PendingNote | null;
  readonly rms: number;
}

/** Hears single notes in an input. Call `analyze` about once for each hop. */
export class CaptureAnalyzer {
  readonly #tap: SoundTap;
  /** Reaches further back and has all high partials, which the string is known by. */
  readonly #timbre: SoundTap;
  readonly #a4Hz: number;
  readonly #minHz: number | undefined;
  #lastOnsetAt: number;
  #gate: NoteGate = CLOSED_GATE;
  #isDisposed = false;

  constructor(
    input: AnalysisInput,
    { frameMode = "standard", a4Hz = DEFAULT_A4_HZ, lowestMidi }: CaptureOptions = {},
  ) {
    // What sounds already doesn't begin now.
    this.#lastOnsetAt = input.context.currentTime;
    this.#a4Hz = a4Hz;
    const openMinHz = frameMode === "low" ? LOWEST_HZ : undefined;
    // A string that is a little flat still counts.
    this.#minHz = lowestMidi === undefined ? openMinHz : frequencyOfMidi(lowestMidi - 1, a4Hz);
    this.#tap = new SoundTap(input, FRAME_LENGTH, frameMode);
    this.#timbre = new SoundTap(input, INHARMONICITY_FRAME, "standard");
  }

  /** How far back a frame reaches. */
  get frameSeconds(): number {
    return this.#tap.frameSeconds;
  }

  /** What was heard since the last call, one entry for each hop. */
  analyze(): readonly CaptureAnalysis[] {
    return this.#isDisposed ? [] : Array.from(this.#tap.newFrames(), (frame) => this.#hear(frame));
  }

  dispose(): void {
    if (this.#isDisposed) return;
    this.#isDisposed = true;
    this.#tap.disconnect();
    this.#timbre.disconnect();
  }

  #hear({ samples, time }: SoundFrame): CaptureAnalysis {
    const { sampleRate, frameSeconds } = this.#tap;
    const onsetAt = detectOnsets(samples, sampleRate, time - frameSeconds, this.#lastOnsetAt).at(-1) ?? null;
    this.#lastOnsetAt = onsetAt ?? this.#lastOnsetAt;
    const pitch = yinPitch(samples, sampleRate, this.#minHz);
    const rms = pitch?.rms ?? frameRms(samples);
    const heard = { time, frameSeconds, onsetAt, pitch, rms };
    const { gate, note } = advanceNoteGate(this.#gate, heard, this.#a4Hz);
    this.#gate = gate;
    return { time, note: note && this.#withTimbre(note), pitch, pending: pendingNoteOf(gate), rms };
  }

  #withTimbre(note: HeardNote): CaptureNoteEvent {
    const fundamental = frequencyOfMidi(note.midi + note.cents / 100, this.#a4Hz);
    const { samples } = this.#timbre.frameAt(note.at);
    const inharmonicity = estimateInharmonicity(samples, this.#timbre.sampleRate, fundamental);
    return inharmonicity ? { ...note, inharmonicity } : note;
  }
}
