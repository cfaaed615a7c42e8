import { frameRms } from "../../sound/index.ts";
import type { FrameMode } from "../audio-input-store.ts";
import { estimateInharmonicity, INHARMONICITY_FRAME, type InharmonicityEstimate } from "./inharmonicity.ts";
import { type AttackSound, hasNewSound, hasNewTone, pitchOfNewSound } from "./new-sound.ts";
import {
  DEFAULT_A4_HZ,
  dbfs,
  frequencyOfMidi,
  type PitchEstimate,
  pitchReadingOf,
  SILENCE_DBFS,
  yinPitch,
} from "./pitch.ts";
import { type AnalysisInput, type SoundFrame, SoundTap } from "./sound-tap.ts";

export interface CaptureOptions {
  readonly frameMode?: FrameMode;
  readonly a4Hz?: number;
  /** The lowest note that can be played. Without it every pitch is looked for. */
  readonly lowestMidi?: number | undefined;
}

/** What was heard up to a time. */
export interface CaptureAnalysis {
  readonly time: number;
  readonly note: CaptureNoteEvent | null;
  readonly pitch: PitchEstimate | null;
  readonly pending: PendingNote | null;
  readonly rms: number;
}

/** A played note, with the stiffness of its string where that could be measured. */
export interface CaptureNoteEvent extends HeardNote {
  readonly inharmonicity?: InharmonicityEstimate;
}

/** A note that was played. */
interface HeardNote {
  readonly midi: number;
  readonly cents: number;
  readonly confidence: number;
  /** When it was certain. */
  readonly at: number;
  readonly onsetAt: number;
}

/** A note that is still to be confirmed, and how far that has come, 0 to 1. */
export interface PendingNote {
  readonly midi: number;
  readonly progress: number;
}

const FRAME_LENGTH = 2048;
const LOWEST_HZ = 20;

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
    const heard: HeardFrame = {
      time,
      frameSeconds,
      onsetAt,
      pitch,
      rms,
      minHz: this.#minHz,
      around: (start, frames) => this.#around(start, frames, time),
    };
    const { gate, note } = advanceNoteGate(this.#gate, heard, this.#a4Hz);
    this.#gate = gate;
    return { time, note: note && this.#withTimbre(note), pitch, pending: pendingNoteOf(gate), rms };
  }

  #around(onsetAt: number, frames: number, now: number): AttackSound {
    const { sampleRate, frameSeconds } = this.#tap;
    const end = Math.min(onsetAt + frames * frameSeconds, now);
    return {
      before: this.#tap.frameAt(onsetAt - ATTACK_SECONDS, frames * FRAME_LENGTH).samples,
      after: this.#tap.frameAt(end, frames * FRAME_LENGTH).samples,
      sampleRate,
    };
  }

  #withTimbre(note: HeardNote): CaptureNoteEvent {
    const fundamental = frequencyOfMidi(note.midi + note.cents / 100, this.#a4Hz);
    const { samples } = this.#timbre.frameAt(note.at);
    const inharmonicity = estimateInharmonicity(samples, this.#timbre.sampleRate, fundamental);
    return inharmonicity ? { ...note, inharmonicity } : note;
  }
}

/** An attack may be noticed so late. */
const ATTACK_SECONDS = 0.022;
/** What is new in so many frames has a pitch, or none. */
const LONGEST_SEARCH = 3;

/** So many frames in a row must agree on a note. */
const REQUIRED_MATCHES = 3;
const REQUIRED_CONFIDENCE = 0.9;
/** The same note again within so short a time is one attack that was heard twice. Fast hands need a little more. */
const RETRIGGER_SECONDS = 0.1;
/** A sound that is so much like itself is one string's. */
const ALONE = 0.98;
/** At the end of a note, when its overtones are gone, a little less is enough. */
const WAS_ALONE = 0.975;
/** When that string is struck again, its sound is less like itself for a moment, even where it stays as loud. */
const DISTURBED = 0.9;
/** Before the search ends, only so certain a pitch will do. */
const CERTAIN = 0.95;
/** Of a note, in semitones: where one rings on, it and a new one may together sound like the note that they belong to. */
const OVERTONES: readonly number[] = [12, 19, 24, 28, 31, 34, 36];

/** What was heard in one frame. */
interface HeardFrame {
  readonly time: number;
  /** How far back it reaches. */
  readonly frameSeconds: number;
  /** When the newest note in it began; null when none did. */
  readonly onsetAt: number | null;
  readonly pitch: PitchEstimate | null;
  readonly rms: number;
  readonly minHz: number | undefined;
  /** The sound since an attack, so many frames long, and as much from before it. */
  around(onsetAt: number, frames: number): AttackSound;
}

type Pitch = Omit<PitchEstimate, "rms">;

interface Attack {
  readonly onsetAt: number;
  /** False when nothing was heard to begin, but the last note to end. */
  readonly isStruck: boolean;
  /** How much the sound was like itself before, and the least since. */
  readonly clarity: number;
  readonly confidence: number;
  /** What the last frames agree on. */
  readonly midi: number | null;
  readonly matches: number;
  /** Whether it brought a sound that didn't ring before; not known at first. */
  readonly isNew?: boolean;
  /** Nothing more will be learnt from that sound. */
  readonly isSearched?: boolean;
}

interface NoteGate {
  /** An attack whose note isn't known yet; null while nothing begins. */
  readonly attack: Attack | null;
  readonly lastNote: { readonly midi: number; readonly onsetAt: number } | null;
  /** How much the last frame in which nothing began was like itself. */
  readonly clarity: number;
}

const CLOSED_GATE: NoteGate = { attack: null, lastNote: null, clarity: 0 };

/**
 * Takes one frame in. Gives the gate as it is then, and a note when one was just confirmed: one for each attack,
 * however long it rings.
 */
function advanceNoteGate(
  { attack, lastNote, clarity }: NoteGate,
  frame: HeardFrame,
  a4Hz: number,
): { readonly gate: NoteGate; readonly note: HeardNote | null } {
  const { time, frameSeconds, pitch, rms } = frame;
  if (dbfs(rms) < SILENCE_DBFS)
    return { gate: { ...CLOSED_GATE, attack: riseFromSilence(attack, frame) }, note: null };
  const reading = pitch && pitch.confidence >= REQUIRED_CONFIDENCE ? pitchReadingOf(pitch.hz, a4Hz) : null;

  const begun = continueAttack(attack, frame) ?? beginAttack(frame, clarity, lastNote !== null && !reading);
  if (!begun) return { gate: { attack: null, lastNote, clarity: pitch?.confidence ?? 0 }, note: null };
  // The first frames of an attack mostly hold the note before.
  const isEarly = time - begun.onsetAt < frameSeconds / 2;
  const midi = reading && !isEarly ? reading.midi : null;
  const matches = midi === null ? 0 : midi === begun.midi ? begun.matches + 1 : 1;
  const counted = { ...begun, midi, matches };
  const known = matches >= REQUIRED_MATCHES ? pitch : null;
  const { attack: next, pitch: found } = lastNote
    ? hearAmongRinging(counted, lastNote, known, frame, a4Hz)
    : { attack: counted, pitch: known };

  const note = found && pitchReadingOf(found.hz, a4Hz);
  if (!found || !note) return { gate: { attack: next, lastNote, clarity }, note: null };
  const { onsetAt } = begun;
  return {
    gate: {
      attack: null,
      lastNote: { midi: note.midi, onsetAt },
      clarity: found === pitch ? found.confidence : 0,
    },
    note: { midi: note.midi, cents: note.cents, confidence: found.confidence, at: time, onsetAt },
  };
}

/**
 * The pitch of an attack while older strings may ring on, as soon as it is certain. The attack is null when nothing
 * was struck. `known` is the pitch of everything together, once some frames agree on it.
 */
function hearAmongRinging(
  begun: Attack,
  lastNote: NonNullable<NoteGate["lastNote"]>,
  known: Pitch | null,
  frame: HeardFrame,
  a4Hz: number,
): { readonly attack: Attack | null; readonly pitch: Pitch | null } {
  const { onsetAt, isStruck, clarity, confidence } = begun;
  const frames = Math.min(LONGEST_SEARCH, Math.floor((frame.time - onsetAt) / frame.frameSeconds));
  if (frames < 1) return { attack: begun, pitch: null };
  const attack = { ...begun, isNew: begun.isNew ?? hasNewSound(frame.around(onsetAt, 1)) };
  const midiOf = (pitch: Pitch | null) => pitch && pitchReadingOf(pitch.hz, a4Hz)?.midi;
  const freshPitch = (length: number) => pitchOfNewSound(frame.around(onsetAt, length), frame.minHz);
  const isAtOnce = onsetAt - lastNote.onsetAt < RETRIGGER_SECONDS;
  const wasAlone = isStruck && clarity >= WAS_ALONE;

  // A low string that is muted soon never sounds quite like itself.
  if (known && known.confidence >= (wasAlone && frames > 1 ? CERTAIN : ALONE)) {
    const midi = midiOf(known)!;
    const isHeard =
      midi === lastNote.midi
        ? !isAtOnce && (attack.isNew || (wasAlone && confidence < DISTURBED))
        : (attack.isNew || wasAlone) &&
          (!OVERTONES.includes(lastNote.midi - midi) ||
            hasNewTone(frame.around(onsetAt, frames), known.hz) ||
            midiOf(freshPitch(1)) === midi);
    if (isHeard) return { attack: null, pitch: known };
  }
  if (wasAlone && frames < LONGEST_SEARCH) return { attack, pitch: null };

  // What beats for a moment doesn't stay louder than it was.
  if (!attack.isNew || !hasNewSound(frame.around(onsetAt, frames)))
    return { attack: beginAttack(frame, clarity, false), pitch: null };
  const fresh = attack.isSearched ? null : freshPitch(frames);
  const isCertain =
    frames === LONGEST_SEARCH ||
    (frames === 1 ? midiOf(fresh) === midiOf(known) : fresh !== null && fresh.confidence > CERTAIN);
  const pitch = isCertain ? (fresh ?? known) : null;
  if (pitch && isAtOnce && midiOf(pitch) === lastNote.midi) return { attack: null, pitch: null };
  return { attack: { ...attack, isSearched: frames === LONGEST_SEARCH }, pitch };
}

/** A note that begins in silence is heard in a part of the frame before it fills one. */
function riseFromSilence(attack: Attack | null, frame: HeardFrame): Attack | null {
  const begun = frame.onsetAt === null ? attack : beginAttack(frame, 0, false);
  return begun?.isStruck && frame.time - begun.onsetAt < frame.frameSeconds ? begun : null;
}

function continueAttack(attack: Attack | null, { onsetAt, pitch }: HeardFrame): Attack | null {
  if (!attack || (onsetAt !== null && (attack.isSearched || attack.isNew === false))) return null;
  const isStruckNow = onsetAt !== null && !attack.isStruck;
  return {
    ...attack,
    ...(isStruckNow && { onsetAt, isStruck: true }),
    confidence: Math.min(attack.confidence, pitch?.confidence ?? 0),
  };
}

/** When something is struck, or when the last note is lost: the next one may be softer than that. */
function beginAttack(
  { time, frameSeconds, onsetAt, pitch }: HeardFrame,
  clarity: number,
  isLost: boolean,
): Attack | null {
  if (onsetAt === null && !isLost) return null;
  return {
    // It takes some time until too little is left in the frame to know the last note by.
    onsetAt: onsetAt ?? time - frameSeconds / 4,
    isStruck: onsetAt !== null,
    clarity,
    confidence: pitch?.confidence ?? 0,
    midi: null,
    matches: 0,
  };
}

const pendingNoteOf = ({ attack }: NoteGate): PendingNote | null =>
  attack?.midi == null ? null : { midi: attack.midi, progress: attack.matches / REQUIRED_MATCHES };

/** Energies are counted in blocks of so many samples; an attack is found to within one. */
const BLOCK = 128;
/** How many blocks are compared with as many before them. */
const WINDOW = 6;
/** Nobody strikes again so soon: a second rise still belongs to the first attack. */
const REFRACTORY_SECONDS = 0.05;

/**
 * Where an attack may show, and how much must rise there. It hardly makes a ringing string louder; but bright
 * strings sound much sharper then, dark ones have more body, and a leap down to a low note brings bass.
 *
 * Each is a difference of the sound, whose order says how much more the high tones weigh, without those above `hz`.
 */
const SIGNS = [
  { order: 2, hz: 6000, rise: 1.4 },
  { order: 1, hz: 1000, rise: 1.4 },
  { order: 0, hz: 300, rise: 1.6 },
] as const;

/**
 * When notes begin in a frame, given when the last one began: seconds, ascending. Frames may overlap; an attack
 * that was found in the frame before is not found again.
 */
function detectOnsets(
  frame: Float32Array,
  sampleRate: number,
  frameStart: number,
  lastOnsetAt: number,
): readonly number[] {
  const loudness = blockEnergies(frame, 0, 1);
  const signs = SIGNS.map(({ order, hz, rise }) => ({
    energies: blockEnergies(frame, order, 1 - Math.exp((-2 * Math.PI * hz) / sampleRate)),
    // Energies go with the square of the level.
    rise: rise ** 2,
    // Bass is a part of the loudness: where it is silent, only noise can have risen.
    isPartOfLoudness: order === 0,
  }));
  const onsets: number[] = [];
  for (let end = 2 * WINDOW; end <= loudness.length; end += 1) {
    const now = end - WINDOW;
    if (isSilent(energyFrom(loudness, now))) continue;
    const hasBegun = signs.some(({ energies, rise, isPartOfLoudness }) => {
      const energy = energyFrom(energies, now);
      return energy > energyFrom(energies, now - WINDOW) * rise && !(isPartOfLoudness && isSilent(energy));
    });
    const time = frameStart + (end * BLOCK) / sampleRate;
    if (hasBegun && time - (onsets.at(-1) ?? lastOnsetAt) >= REFRACTORY_SECONDS) onsets.push(time);
  }
  return onsets;
}

const isSilent = (energy: number): boolean => dbfs(Math.sqrt(energy / (WINDOW * BLOCK))) < SILENCE_DBFS;

/** Of the window that starts with the block. */
function energyFrom(energies: Float64Array, first: number): number {
  let sum = 0;
  for (let block = first; block < first + WINDOW; block += 1) sum += energies[block]!;
  return sum;
}

/** The energy of each block, after two low-passes that let through `share` of every change, and a difference. */
function blockEnergies(frame: Float32Array, order: 0 | 1 | 2, share: number): Float64Array {
  const energies = new Float64Array(Math.floor(frame.length / BLOCK));
  const [minusOne, minusTwo] = (
    [
      [0, 0],
      [-1, 0],
      [-2, 1],
    ] as const
  )[order];
  let once = 0;
  let smooth = 0;
  let before = 0;
  let beforeThat = 0;
  for (let index = 0; index < energies.length * BLOCK; index += 1) {
    once += share * (frame[index]! - once);
    smooth += share * (once - smooth);
    const difference = smooth + minusOne * before + minusTwo * beforeThat;
    beforeThat = before;
    before = smooth;
    energies[Math.floor(index / BLOCK)]! += difference * difference;
  }
  return energies;
}
