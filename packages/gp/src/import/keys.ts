import {
  clamp,
  DEFAULT_KEY_SIGNATURE,
  type KeySignature,
  MOST_ACCIDENTALS,
  transposeKey,
} from "@quavrelle/model";
import type { GpifDocument } from "../gpif/document.ts";
import { childInnerText, lastChildText, parseIntSafe } from "../gpif/values.ts";
import { childElement, childElements } from "../xml/edit.ts";
import type { XmlElement } from "../xml/parse.ts";

/** The key that the file gives a bar, before any transposition. */
export function keyOf(masterBar: XmlElement): KeySignature {
  const key = childElement(masterBar, "Key");
  if (!key) return DEFAULT_KEY_SIGNATURE;
  const accidentals = parseIntSafe(childInnerText(key, "AccidentalCount"), 0);
  return {
    accidentals: clamp(accidentals, -MOST_ACCIDENTALS, MOST_ACCIDENTALS),
    mode: childInnerText(key, "Mode").toLowerCase() === "minor" ? "minor" : "major",
  };
}

/**
 * For each master bar the key as a track of that transposition writes it, where it differs from the key of
 * the bar before; the first bar is compared with `initial`. Bars that the track lacks change nothing.
 */
export function keyChanges(
  { masterBars }: Pick<GpifDocument, "masterBars">,
  transposeIndex: number,
  barCount: number,
  initial: KeySignature | null,
): readonly (KeySignature | undefined)[] {
  let previous = initial;
  return masterBars.map((masterBar, barIndex) => {
    if (barIndex >= barCount) return undefined;
    const { accidentals, mode } = keyOf(masterBar);
    const key = { accidentals: transposeKey(accidentals, transposeIndex), mode };
    if (key.accidentals === previous?.accidentals && key.mode === previous.mode) return undefined;
    previous = key;
    return key;
  });
}

/** How far a track's notes sound from where they are written, within an octave, 0 to 11: that changes its keys. */
export function trackTransposeIndex(track: XmlElement): number {
  let index = 0;
  for (const child of childElements(track)) {
    if (child.name === "Transpose") index = ((parseTransposePitch(child) % 12) + 12) % 12;
    const key = child.name === "PartSounding" ? lastChildText(child, "NominalKey") : null;
    if (key !== null) index = Math.max(0, NOMINAL_KEYS.indexOf(key));
  }
  return index;
}

/** The semitones from the written to the sounding notes. */
export const parseTransposePitch = (transpose: XmlElement): number =>
  12 * parseIntSafe(lastChildText(transpose, "Octave"), 0) +
  parseIntSafe(lastChildText(transpose, "Chromatic"), 0);

/** The keys that a transposing instrument may be named for, by semitones above C. */
const NOMINAL_KEYS: readonly string[] = ["C", "Db", "D", "Eb", "E", "F", "Gb", "G", "Ab", "A", "Bb", "B"];
