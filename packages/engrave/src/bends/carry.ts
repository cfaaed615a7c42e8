import {
  type BarModel,
  type BeatModel,
  graceStepsOf,
  type NoteModel,
  noteIdentityKey,
} from "@quavrelle/model";
import type { BendCarry, VoiceBendCarry } from "../types/bends.ts";

/** What bends and whammies run on after a bar. Gives a new carry and leaves the old one as it is. */
export function advanceBendCarryBar(carry: BendCarry, bar: BarModel): BendCarry {
  let current = carry;
  for (const [voiceIndex, voice] of bar.voices.entries()) {
    for (const beat of voice.beats) current = advanceBendCarryBeat(current, voiceIndex, beat);
  }
  return current;
}

/** The carry after a beat with its grace notes. */
export function advanceBendCarryBeat(carry: BendCarry, voiceIndex: number, beat: BeatModel): BendCarry {
  let current = carry;
  for (const notes of graceStepsOf(beat.grace)) current = advanceBendCarry(current, voiceIndex, { notes });
  return advanceBendCarry(current, voiceIndex, beat.isRest ? { ...beat, notes: [] } : beat);
}

/** The carry after the notes of one beat or grace step; a tied note without a bend holds what it had. */
export function advanceBendCarry(
  carry: BendCarry,
  voiceIndex: number,
  step: Pick<BeatModel, "notes" | "whammy">,
): BendCarry {
  const before = voiceOf(carry, voiceIndex);
  const carriesNothing = before.notes.size === 0 && before.whammy === 0;
  if (carriesNothing && !step.whammy && !step.notes.some((note) => note.bend)) return carry;
  const notes = new Map(before.notes);
  for (const note of step.notes) {
    const key = noteIdentityKey(note);
    if (note.bend) notes.set(key, note.bend.points.at(-1)?.quarterTones ?? 0);
    else if (!note.tiedToPrevious) notes.delete(key);
  }
  const voices = [...carry.voices];
  while (voices.length < voiceIndex) voices.push(EMPTY_VOICE);
  voices[voiceIndex] = { notes, whammy: step.whammy?.points.at(-1)?.value ?? 0 };
  return { voices };
}

/** The bend value at which a note starts because it is tied to a bent one, in quarter tones. */
export function carriedBendOf(carry: BendCarry, voiceIndex: number, note: NoteModel): number | undefined {
  return note.tiedToPrevious && voiceOf(carry, voiceIndex).notes.get(noteIdentityKey(note));
}

/** The whammy value at which a voice's next beat is entered, in quarter tones. */
export const carriedWhammyOf = (carry: BendCarry, voiceIndex: number): number =>
  voiceOf(carry, voiceIndex).whammy;

export const EMPTY_BEND_CARRY: BendCarry = { voices: [] };

export const isEmptyBendCarry = (carry: BendCarry): boolean =>
  carry.voices.every((voice) => voice.notes.size === 0 && voice.whammy === 0);

const EMPTY_VOICE: VoiceBendCarry = { notes: new Map(), whammy: 0 };

const voiceOf = (carry: BendCarry, voiceIndex: number): VoiceBendCarry =>
  carry.voices[voiceIndex] ?? EMPTY_VOICE;

/** Whether anything of a beat is bent, its grace notes included. */
export const isBent = ({ whammy, notes, grace }: BeatModel): boolean =>
  whammy !== undefined ||
  notes.some((note) => note.bend) ||
  graceStepsOf(grace).some((step) => step.some((note) => note.bend));

/** A text by which carries are compared: equal texts mean that the same is carried. Empty for an empty carry. */
export function bendCarryDigest(carry: BendCarry): string {
  if (isEmptyBendCarry(carry)) return "";
  return carry.voices
    .map((voice, index) => {
      const notes = [...voice.notes].map(([key, value]) => `${key}=${value}`).sort();
      return `${index}:${notes.join(",")};w${voice.whammy}`;
    })
    .join("/");
}
