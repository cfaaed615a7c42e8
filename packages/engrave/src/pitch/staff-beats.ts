import type { BarModel, BeatModel, Clef, Ottava } from "@quavrelle/model";
import { graceStepBeatOf, graceStepsOf } from "../grace.ts";
import { headWidthOf } from "../heads.ts";
import type { BendCarry } from "../types/bends.ts";
import type { StaffPitch } from "../types/staff.ts";
import type { NoteHead, StaffBeat } from "../types/staff-beat.ts";
import { AccidentalScope } from "./accidental-scope.ts";
import { noteheadGlyph } from "./notehead-glyphs.ts";
import { displayValue, noteLineOf } from "./notes.ts";

/** Names a beat, or a grace step of it, within a staff bar: "0:3", "0:3:g1". */
export function staffBeatKey(voiceIndex: number, beatIndex: number, isGrace = false, graceIndex = 0): string {
  return isGrace ? `${voiceIndex}:${beatIndex}:g${graceIndex}` : `${voiceIndex}:${beatIndex}`;
}

/** A beat without heads. */
export function emptyStaffBeat(
  voiceIndex: number,
  beatIndex: number,
  isGrace: boolean,
  graceIndex = 0,
): StaffBeat {
  return {
    voiceIndex,
    beatIndex,
    isGrace,
    graceIndex,
    direction: "down",
    heads: [],
    accidentals: [],
    accidentalWidth: 0,
    headWidth: 0,
    fingerings: [],
    ghostSteps: [],
    prefixWidth: 0,
    suffixWidth: 0,
    articulations: [],
    bendHeads: [],
    whammyHeads: [],
    techniques: [],
  };
}

export interface StaffBeatOptions {
  readonly clef: Clef;
  readonly clefOttava: Ottava | undefined;
  /** Of the key signature in force. */
  readonly accidentals: number;
  readonly pitch: StaffPitch;
  readonly graceScale: number;
  readonly bendCarry: BendCarry | undefined;
}

function headsOf(beat: BeatModel, scope: AccidentalScope, options: StaffBeatOptions): readonly NoteHead[] {
  const heads: NoteHead[] = [];
  for (const note of beat.notes) {
    const value = displayValue(note, options.pitch, beat.ottava, options.clefOttava);
    if (value === null) continue;
    const glyph = noteheadGlyph(beat.duration, note.isDead === true, note.harmonic?.type === "natural");
    heads.push({ steps: scope.stepsOf(value), glyph, displaced: false, string: noteLineOf(note) });
  }
  return heads;
}

/**
 * The heads of every beat of a bar of standard notation, voice by voice, each beat's grace steps before it.
 * Stem directions and displaced heads follow in `applyDisplacements`.
 */
export function buildStaffBeats(bar: BarModel, options: StaffBeatOptions): readonly StaffBeat[] {
  const scope = new AccidentalScope(options.accidentals, options.clef);
  const staffBeats: StaffBeat[] = [];
  const add = (beat: BeatModel, voiceIndex: number, beatIndex: number, graceIndex: number) => {
    const heads = beat.isRest ? [] : headsOf(beat, scope, options);
    const empty = emptyStaffBeat(voiceIndex, beatIndex, graceIndex >= 0, Math.max(0, graceIndex));
    staffBeats.push({ ...empty, heads, headWidth: headWidthOf(heads) });
  };
  bar.voices.forEach((voice, voiceIndex) => {
    voice.beats.forEach((beat, beatIndex) => {
      graceStepsOf(beat.grace).forEach((_, graceIndex) => {
        add(graceStepBeatOf(beat.grace!, graceIndex), voiceIndex, beatIndex, graceIndex);
      });
      add(beat, voiceIndex, beatIndex, -1);
    });
  });
  return staffBeats;
}
