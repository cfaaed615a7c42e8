import type { Spelling } from "@quavrelle/model";
import { childInnerText, childText, parseIntSafe } from "../gpif/values.ts";
import { childElement, newElement, textNodes } from "../xml/edit.ts";
import type { XmlElement } from "../xml/parse.ts";
import { ACCIDENTAL_WORDS } from "./words.ts";

/*
 * Spelled pitches, as notes have them in their properties. Octaves are counted so that 60 is the C of octave 5.
 */

const STEPS = ["C", "D", "E", "F", "G", "A", "B"] as const;
const SEMITONES: Readonly<Record<string, number>> = { C: 0, D: 2, E: 4, F: 5, G: 7, A: 9, B: 11 };

/** The accidentals from double flat to double sharp. */
const ACCIDENTALS = [
  ACCIDENTAL_WORDS.write("doubleFlat"),
  ACCIDENTAL_WORDS.write("flat"),
  "",
  ACCIDENTAL_WORDS.write("sharp"),
  ACCIDENTAL_WORDS.write("doubleSharp"),
];

/** The pitch in a property of a note; undefined without a whole one. */
export function spelledPitchOf(
  property: XmlElement | undefined,
): { readonly midi: number; readonly accidentalOffset: number } | undefined {
  const pitch = property && childElement(property, "Pitch");
  if (!pitch) return undefined;
  const accidentalOffset = ACCIDENTALS.indexOf(childInnerText(pitch, "Accidental")) - 2;
  const octave = parseIntSafe(childText(pitch, "Octave"), Number.NaN);
  const midi = (SEMITONES[childInnerText(pitch, "Step")] ?? Number.NaN) + accidentalOffset + 12 * octave;
  return Number.isNaN(midi) ? undefined : { midi, accidentalOffset };
}

export const pitchElement = ({ accidentalOffset, degree, octave }: Spelling): XmlElement =>
  newElement("Pitch", [
    newElement("Step", textNodes(STEPS[degree]!, false)),
    {
      ...newElement("Accidental", textNodes(ACCIDENTALS[accidentalOffset + 2]!, false)),
      selfClosing: false,
    },
    newElement("Octave", textNodes(String(octave + 1), false)),
  ]);
