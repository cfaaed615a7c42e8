import { type Accidental, resolveSpelling } from "@quavrelle/model";
import { childInnerText, childText, parseIntSafe } from "../../gpif/index.ts";
import { ACCIDENTAL_WORDS } from "../../tables/index.ts";
import { childElement, newElement, textNodes, type XmlElement } from "../../xml/index.ts";
import { propertyOf, withChild, withProperty } from "../score/fields.ts";

const STEPS = ["C", "D", "E", "F", "G", "A", "B"] as const;
const SEMITONES: Readonly<Record<string, number>> = { C: 0, D: 2, E: 4, F: 5, G: 7, A: 9, B: 11 };

/** The accidentals from double flat to double sharp, as the file writes them. */
const ACCIDENTAL_TEXTS = [
  ACCIDENTAL_WORDS.write("doubleFlat"),
  ACCIDENTAL_WORDS.write("flat"),
  "",
  ACCIDENTAL_WORDS.write("sharp"),
  ACCIDENTAL_WORDS.write("doubleSharp"),
];

/** How a pitch is to be written. */
interface PitchSpelling {
  /** Sharps of the key, or flats when negative. */
  readonly key: number;
  /** Holds where the pitch has it; otherwise the key decides. */
  readonly accidental: Accidental | undefined;
}

/** Sets a pitch property, unless it says so already. Its octaves are counted so that 60 is the C of octave 5. */
export function withPitch(note: XmlElement, property: string, midi: number, how: PitchSpelling): XmlElement {
  const present = pitchOf(note, property);
  if (
    present?.midi === midi &&
    (!how.accidental || present.accidental === ACCIDENTAL_WORDS.write(how.accidental))
  )
    return note;
  const { accidentalOffset, degree, octave } = resolveSpelling(how.key, midi, how.accidental);
  const pitch = newElement("Pitch", [
    newElement("Step", textNodes(STEPS[degree]!, false)),
    {
      ...newElement("Accidental", textNodes(ACCIDENTAL_TEXTS[accidentalOffset + 2]!, false)),
      selfClosing: false,
    },
    newElement("Octave", textNodes(String(octave + 1), false)),
  ]);
  return withProperty(note, property, (element) => withChild(element, "Pitch", pitch));
}

/** What a pitch property says; undefined when the note has none. */
export function pitchOf(
  note: XmlElement,
  property: string,
): { readonly midi: number; readonly accidental: string } | undefined {
  const element = propertyOf(note, property);
  const pitch = element && childElement(element, "Pitch");
  if (!pitch) return undefined;
  const accidental = childInnerText(pitch, "Accidental");
  const offset = ACCIDENTAL_TEXTS.indexOf(accidental) - 2;
  const octave = parseIntSafe(childText(pitch, "Octave"), Number.NaN);
  const midi = (SEMITONES[childInnerText(pitch, "Step")] ?? Number.NaN) + offset + 12 * octave;
  return Number.isNaN(midi) ? undefined : { midi, accidental };
}
