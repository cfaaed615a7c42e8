import type { FrameMode } from "../../contracts/index.ts";
import type { AnalysisInput } from "../analysis-input.ts";
import { estimateInharmonicity, INHARMONICITY_FRAME, type InharmonicityEstimate } from "./inharmonicity.ts";
import { frameRms } from "./level.ts";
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
import { SoundTap } from "./sound-tap.ts";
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

export interface CaptureAnalysis {
  readonly note: CaptureNoteEvent | null;
  readonly pitch: PitchEstimate | null;
  readonly pending: PendingNote | null;
  readonly rms: number;
}

const SILENCE: CaptureAnalysis = { note: null, pitch: null, pending: null, rms: 0 };

/** Hears single notes in an input. Call `analyze` once for each hop. */
export class CaptureAnalyzer {
  readonly #context: AnalysisInput["context"];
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
    this.#context = input.context;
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

  analyze(): CaptureAnalysis {
    if (this.#isDisposed) return SILENCE;
    const { sampleRate, frameSeconds } = this.#tap;
    const frame = this.#tap.read();
    const time = this.#context.currentTime;
    const onsetAt = detectOnsets(frame, sampleRate, time - frameSeconds, this.#lastOnsetAt).at(-1) ?? null;
    this.#lastOnsetAt = onsetAt ?? this.#lastOnsetAt;
    const pitch = yinPitch(frame, sampleRate, this.#minHz);
    const rms = pitch?.rms ?? frameRms(frame);
    const heard = { time, frameSeconds, onsetAt, pitch, rms };
    const { gate, note } = advanceNoteGate(this.#gate, heard, this.#a4Hz);
    this.#gate = gate;
    return { note: note && this.#withTimbre(note), pitch, pending: pendingNoteOf(gate), rms };
  }

  dispose(): void {
    if (this.#isDisposed) return;
    this.#isDisposed = true;
    this.#tap.disconnect();
    this.#timbre.disconnect();
  }

  #withTimbre(note: HeardNote): CaptureNoteEvent {
    const fundamental = frequencyOfMidi(note.midi + note.cents / 100, this.#a4Hz);
    const inharmonicity = estimateInharmonicity(this.#timbre.read(), this.#context.sampleRate, fundamental);
    return inharmonicity ? { ...note, inharmonicity } : note;
  }
}
