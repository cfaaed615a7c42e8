import { type Chord, isSameValue } from "@quavrelle/model";
import { parseIntSafe } from "../../gpif/values.ts";
import { CHORD_LISTS, parseDiagramCollection } from "../../import/chords.ts";
import {
  attributeValue,
  childElements,
  elementOf,
  newElement,
  setAttribute,
  withChildElements,
} from "../../xml/edit.ts";
import type { XmlElement } from "../../xml/parse.ts";
import { withChildAt, withProperty } from "../fields.ts";
import { withStaves } from "../instruments.ts";

/** The chords that the beats of a track may name. Each staff has its own list; new ones go into all of them. */
export class ChordLibrary {
  readonly #chords = new Map<string, Chord>();
  readonly #items = new Map<string, XmlElement>();
  readonly #added: XmlElement[] = [];

  constructor(track: XmlElement) {
    mapCollections(track, (collection) => {
      for (const [id, chord] of parseDiagramCollection(collection)) this.#chords.set(id, chord);
      for (const list of childElements(collection, "Items")) {
        for (const item of childElements(list)) this.#items.set(attributeValue(item, "id") ?? "", item);
      }
      return collection;
    });
  }

  /** The id by which a beat names the chord. It keeps the one it has where that is the chord already. */
  idOf(chord: Chord, present: string | null): string {
    const known = present === null ? undefined : this.#chords.get(present);
    if (present !== null && isSameValue(known, chord)) return present;
    for (const [id, other] of this.#chords) if (isSameValue(other, chord)) return id;

    const id = String(Math.max(-1, ...[...this.#chords.keys()].map((other) => parseIntSafe(other, -1))) + 1);
    const isRenamed = known !== undefined && isSameValue({ ...known, name: chord.name }, chord);
    const item = isRenamed ? this.#items.get(present!)! : newItem(chord);
    this.#chords.set(id, chord);
    this.#added.push(setAttribute(setAttribute(item, "id", id), "name", chord.name));
    return id;
  }

  /** The track with the new chords, and without those that its beats no longer name. */
  finish(track: XmlElement, unused: ReadonlySet<string>): XmlElement {
    const kept =
      unused.size === 0
        ? track
        : mapCollections(track, (collection) =>
            withItems(collection, (items) =>
              items.filter((item) => !unused.has(attributeValue(item, "id") ?? "")),
            ),
          );
    if (this.#added.length === 0) return kept;
    return withStaves(kept, (staff) =>
      withProperty(staff, "DiagramCollection", (collection) =>
        withItems(collection, (items) => [...items, ...this.#added]),
      ),
    );
  }
}

const withItems = (
  collection: XmlElement,
  change: (items: readonly XmlElement[]) => readonly XmlElement[],
): XmlElement =>
  withChildAt(collection, "Items", (list) => withChildElements(list, change(childElements(list))));

const WAY: ReadonlySet<string> = new Set(["Staves", "Staff", "Properties"]);

/** Changes the lists of chords that a track and its staves have among their properties. */
const mapCollections = (element: XmlElement, change: (collection: XmlElement) => XmlElement): XmlElement =>
  withChildElements(
    element,
    childElements(element).map((child) => {
      if (WAY.has(child.name)) return mapCollections(child, change);
      return CHORD_LISTS.has(attributeValue(child, "name")) ? change(child) : child;
    }),
  );

const STEP = "([A-G])([#b]?)";
const ACCIDENTALS: Readonly<Record<string, string>> = { "": "Natural", "#": "Sharp", b: "Flat" };

const noteElement = (name: string, [, step, accidental]: readonly string[]): string =>
  `<${name} step="${step}" accidental="${ACCIDENTALS[accidental!]}"/>`;

function newItem(chord: Chord): XmlElement {
  const key = new RegExp(`^${STEP}`).exec(chord.name) ?? ["", "C", ""];
  const bass = new RegExp(`/${STEP}$`).exec(chord.name) ?? key;
  const notes = elementOf(`<Chord>${noteElement("KeyNote", key)}${noteElement("BassNote", bass)}</Chord>`);
  return newElement("Item", chord.strings ? [diagramOf(chord, chord.strings), notes] : [notes]);
}

/** A finger that stands at several places makes a barre from the second on. */
function diagramOf(chord: Chord, strings: readonly number[]): XmlElement {
  const { barreFrets = [], firstFret = 1 } = chord;
  const baseFret = firstFret - 1;
  const frets = strings
    .map((fret, index) => ({ fret, string: strings.length - 1 - index }))
    .filter(({ fret }) => fret >= 0)
    .map(({ fret, string }) => `<Fret string="${string}" fret="${fret - baseFret}"/>`);
  const positions = [...barreFrets.slice(0, 1), ...barreFrets].map(
    (fret) => `<Position finger="Index" fret="${fret - baseFret}" string="0"/>`,
  );
  const flags = [
    ["ShowDiagram", chord.showDiagram],
    ["ShowName", chord.showName],
    ["ShowFingering", chord.showFingering],
  ].map(([name, value]) => `<Property name="${name}" type="bool" value="${value !== false}"/>`);
  return elementOf(
    `<Diagram stringCount="${strings.length}" fretCount="5" baseFret="${baseFret}" barsStates="1 1 1 1 1">` +
      `${frets.join("")}<Fingering>${positions.join("")}</Fingering>${flags.join("")}</Diagram>`,
  );
}
