/*
 * Reads the chord diagrams listed in a staff property into a map by id. Each item gives a name
 * and, if it has a diagram, the frets, barres and display switches. Numbers are clamped as they
 * are read, so odd input gives a limited chord and not an error.
 */
import { type Chord, clamp, compact, MAX_FRET } from "@quavrelle/model";
import { parseIntSafe, unlessEmpty } from "../gpif/values.ts";
import { attributeValue, childElement, childElements, listedElements } from "../xml/edit.ts";
import type { XmlElement } from "../xml/parse.ts";

const DEFAULT_STRING_COUNT = 6;
/**
 * Bounds the array that a count in the file can ask for.
 */
const MAX_STRING_COUNT = 32;

/** Fingers can lie across strings; a "None" stands at open and muted ones. */
const FINGERS: ReadonlySet<string> = new Set(["Index", "Middle", "Ring", "Rank", "Pinky", "Thumb"]);

/** The properties that list the chords of a staff. */
export const CHORD_LISTS: ReadonlySet<string | null> = new Set(["DiagramCollection", "ChordCollection"]);

/** The chords of a "DiagramCollection" or "ChordCollection" property by id. */
export const parseDiagramCollection = (property: XmlElement): ReadonlyMap<string, Chord> =>
  new Map(
    listedElements(property, "Items", "Item").map((item) => [
      attributeValue(item, "id") ?? "",
      parseDiagramItem(item),
    ]),
  );

function parseDiagramItem(item: XmlElement): Chord {
  const name = attributeValue(item, "name") ?? "";
  const diagram = childElement(item, "Diagram");
  // A chord without a diagram keeps its name and hides the rest.
  return diagram ? { name, ...parseDiagram(diagram) } : { name, showDiagram: false, showFingering: false };
}

function parseDiagram(diagram: XmlElement): Omit<Chord, "name"> {
  const number = (element: XmlElement, name: string, fallback = 0): number =>
    parseIntSafe(attributeValue(element, name), fallback);
  const baseFret = clamp(number(diagram, "baseFret"), 0, MAX_FRET);
  // Frets in the file count from the base: base 4 and fret 2 give 6, and firstFret becomes 5.
  const fretOf = (element: XmlElement): number => clamp(baseFret + number(element, "fret"), 0, MAX_FRET);

  const stringCount = clamp(number(diagram, "stringCount", DEFAULT_STRING_COUNT), 0, MAX_STRING_COUNT);
  // -1 stays on strings that no fret names.
  const strings = Array.from({ length: stringCount }, () => -1);
  for (const fret of childElements(diagram, "Fret")) {
    // The order is reversed: of six strings, 0 goes to place 5. Places outside the array are
    // skipped.
    const position = stringCount - 1 - number(fret, "string");
    if (position in strings) strings[position] = fretOf(fret);
  }

  const barreFrets: number[] = [];
  const used = new Set<string>();
  for (const position of listedElements(diagram, "Fingering", "Position").slice(0, MAX_STRING_COUNT)) {
    const finger = attributeValue(position, "finger") ?? "";
    // Checked before the finger is added, so its first position isn't a barre but a further one
    // is.
    if (used.has(finger)) barreFrets.push(fretOf(position));
    if (FINGERS.has(finger)) used.add(finger);
  }

  const isHidden = (name: string): false | undefined => {
    // The last entry of a name wins; without one the part isn't marked as hidden.
    const flag = childElements(diagram, "Property").findLast(
      (entry) => attributeValue(entry, "name") === name,
    );
    return flag && attributeValue(flag, "value") !== "true" ? false : undefined;
  };
  return compact<Omit<Chord, "name">>({
    firstFret: baseFret > 0 ? baseFret + 1 : undefined,
    strings: unlessEmpty(strings),
    barreFrets: unlessEmpty(barreFrets),
    showName: isHidden("ShowName"),
    showDiagram: isHidden("ShowDiagram"),
    showFingering: isHidden("ShowFingering"),
  });
}
