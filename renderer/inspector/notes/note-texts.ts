/*
 * Turns notes into the words shown in the inspector, and a typed tone back into its number. The
 * summary of a grace note reuses the pitch and articulation labels, so a grace note reads like a
 * normal one.
 */
import {
  drumLabel,
  type GraceNoteModel,
  isStringGraceNote,
  midiNoteName,
  midiNumberOf,
  type PercussionArticulation,
  resolveDrumLabel,
  TONE_NAMES,
} from "@quavrelle/model";
import type { Translate } from "../options.tsx";

/** Middle C is "C4". */
export const pitchLabel = (octave: number, tone: number): string =>
  midiNoteName(midiNumberOf({ octave, tone }));

export function articulationLabel(articulation: PercussionArticulation, t: Translate): string {
  const name = resolveDrumLabel(drumLabel(articulation), articulation.outputMidiNumber, t);
  return t("inspector.perc.articulation", { name, id: articulation.id });
}

export function graceNoteSummary(
  note: GraceNoteModel | undefined,
  articulations: readonly PercussionArticulation[],
  t: Translate,
): string {
  if (!note) return t("inspector.empty.notes");
  if (isStringGraceNote(note)) {
    const { string, fret, isDead } = note;
    return t("inspector.grace.noteString", { string, fret }) + (isDead ? " (x)" : "");
  }
  // Pitched grace notes are told from drums by their octave. The test is against undefined because
  // octave 0 is a real value.
  if (note.octave !== undefined) return pitchLabel(note.octave, note.tone);
  const articulation = articulations[note.articulation];
  return articulation ? articulationLabel(articulation, t) : String(note.articulation);
}

/** The tone that was typed, by its name or its number: "f#" and "6" are 6. Null for anything else. */
export function parseTone(text: string): number | null {
  const trimmed = text.trim();
  const named = TONE_NAMES.findIndex((name) => name.toLowerCase() === trimmed.toLowerCase());
  if (named >= 0) return named;
  // Only digits pass, so a sign, a decimal point or empty text gives null. With twelve tones, "11"
  // gives 11 and "12" gives null.
  return /^\d+$/.test(trimmed) && Number(trimmed) < TONE_NAMES.length ? Number(trimmed) : null;
}
