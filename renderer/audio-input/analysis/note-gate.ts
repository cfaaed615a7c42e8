import { dbfs, SILENCE_DBFS } from "./level.ts";
import { DEFAULT_A4_HZ, pitchReadingOf } from "./pitch.ts";
import type { PitchEstimate } from "./yin.ts";

/** So many frames in a row must agree on a note. */
const REQUIRED_MATCHES = 3;
const REQUIRED_CONFIDENCE = 0.9;
/** The same note again within so short a time is one attack that was heard twice. Fast hands need a little more. */
const RETRIGGER_SECONDS = 0.1;
/** What is so much softer than the last note is that one still ringing. */
const RINGING_LEVEL = 0.25;
/** So is what sounded this much like itself all through its attack, as when a ringing string beats. */
const UNDISTURBED = 0.98;

/** What was heard in one frame. */
export interface HeardFrame {
  readonly time: number;
  /** How far back it reaches. */
  readonly frameSeconds: number;
  /** When the newest note in it began; null when none did. */
  readonly onsetAt: number | null;
  readonly pitch: PitchEstimate | null;
  readonly rms: number;
}

/** A note that was played. */
export interface HeardNote {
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

interface Attack {
  readonly onsetAt: number;
  /** False when nothing was heard to begin, but the last note to end. */
  readonly isStruck: boolean;
  readonly peakRms: number;
  /** The least confidence since it began: a struck string is not quite like itself for a moment. */
  readonly confidence: number;
  /** What the last frames agree on. */
  readonly midi: number | null;
  readonly matches: number;
}

export interface NoteGate {
  /** An attack whose note isn't known yet; null while nothing begins. */
  readonly attack: Attack | null;
  readonly lastNote: { readonly midi: number; readonly onsetAt: number; readonly peakRms: number } | null;
}

export const CLOSED_GATE: NoteGate = { attack: null, lastNote: null };

/**
 * Takes one frame in. Gives the gate as it is then, and a note when one was just confirmed: one for each attack,
 * however long it rings.
 */
export function advanceNoteGate(
  { attack, lastNote }: NoteGate,
  frame: HeardFrame,
  a4Hz = DEFAULT_A4_HZ,
): { readonly gate: NoteGate; readonly note: HeardNote | null } {
  const { time, frameSeconds, pitch, rms } = frame;
  if (dbfs(rms) < SILENCE_DBFS)
    return { gate: { attack: riseFromSilence(attack, frame), lastNote: null }, note: null };
  const reading = pitch && pitch.confidence >= REQUIRED_CONFIDENCE ? pitchReadingOf(pitch.hz, a4Hz) : null;

  const begun = continueAttack(attack, frame) ?? beginAttack(frame, lastNote !== null && !reading);
  // The first frames of an attack mostly hold the note before.
  const isEarly = begun && time - begun.onsetAt < frameSeconds / 2;
  if (!begun || !reading || isEarly)
    return { gate: { attack: begun && { ...begun, midi: null, matches: 0 }, lastNote }, note: null };
  const { midi, cents } = reading;
  const matches = midi === begun.midi ? begun.matches + 1 : 1;
  if (matches < REQUIRED_MATCHES)
    return { gate: { attack: { ...begun, midi, matches }, lastNote }, note: null };

  if (lastNote && isStillRinging(lastNote, midi, begun))
    return { gate: { attack: null, lastNote }, note: null };
  const { onsetAt, peakRms } = begun;
  return {
    gate: { attack: null, lastNote: { midi, onsetAt, peakRms } },
    note: { midi, cents, confidence: pitch!.confidence, at: time, onsetAt },
  };
}

/** A note that begins in silence is heard in a part of the frame before it fills one. */
function riseFromSilence(attack: Attack | null, frame: HeardFrame): Attack | null {
  const begun = frame.onsetAt === null ? attack : beginAttack(frame, false);
  return begun?.isStruck && frame.time - begun.onsetAt < frame.frameSeconds ? begun : null;
}

function continueAttack(attack: Attack | null, { onsetAt, pitch, rms }: HeardFrame): Attack | null {
  if (!attack) return null;
  const isStruckNow = onsetAt !== null && !attack.isStruck;
  return {
    ...attack,
    ...(isStruckNow && { onsetAt, isStruck: true }),
    peakRms: Math.max(attack.peakRms, rms),
    confidence: Math.min(attack.confidence, pitch?.confidence ?? 0),
  };
}

/** When something is struck, or when the last note is lost: the next one may be softer than that. */
function beginAttack(
  { time, frameSeconds, onsetAt, pitch, rms }: HeardFrame,
  isLost: boolean,
): Attack | null {
  if (onsetAt === null && !isLost) return null;
  return {
    // It takes some time until too little is left in the frame to know the last note by.
    onsetAt: onsetAt ?? time - frameSeconds / 4,
    isStruck: onsetAt !== null,
    peakRms: rms,
    confidence: pitch?.confidence ?? 0,
    midi: null,
    matches: 0,
  };
}

function isStillRinging(last: NonNullable<NoteGate["lastNote"]>, midi: number, attack: Attack): boolean {
  const isSofter = attack.peakRms < last.peakRms * RINGING_LEVEL;
  if (midi !== last.midi) return !attack.isStruck && isSofter;
  const isAtOnce = attack.onsetAt - last.onsetAt < RETRIGGER_SECONDS;
  return !attack.isStruck || isAtOnce || isSofter || attack.confidence > UNDISTURBED;
}

export const pendingNoteOf = ({ attack }: NoteGate): PendingNote | null =>
  attack?.midi == null ? null : { midi: attack.midi, progress: attack.matches / REQUIRED_MATCHES };
