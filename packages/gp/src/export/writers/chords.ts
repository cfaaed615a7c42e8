/*
 * Finds or makes the ids by which beats name their chords, and builds the XML items for new chords
 * from their names, frets and barres. The library reads the chord lists of a track once, when it
 * is made. Each search for an id may then queue an item, and finish puts the queued items into the
 * track that it is given. It therefore has to come after the last search, or later chords would
 * have ids without items.
 */
import { barredStrings, type Chord, isSameChordName, isSameValue } from "@quavrelle/model";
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
import { withChild, withChildAt, withProperty } from "../fields.ts";
import { withStaves } from "../instruments.ts";

/** The chords that the beats of a track may name. Each staff has its own list; new ones go into all of them. */
export class ChordLibrary {
  readonly #chords = new Map<string, Chord>();
  /**
   * The items as the file has them, kept so that a renamed chord can carry over what its item
   * already holds.
   */
  readonly #items = new Map<string, XmlElement>();
  /**
   * New items wait here until finish; the track isn't touched before.
   */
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
    // The present id wins even if an earlier id stands for an equal chord, so beats that haven't
    // changed keep their reference.
    if (present !== null && isSameValue(known, chord)) return present;
    for (const [id, other] of this.#chords) if (isSameValue(other, chord)) return id;

    // One more than the highest number in use. Ids that aren't numbers count as -1, so "0", "4"
    // and "x" lead to "5", and an empty library starts at "0".
    const id = String(Math.max(-1, ...[...this.#chords.keys()].map((other) => parseIntSafe(other, -1))) + 1);
    // A chord that differs from the known one by its name alone starts from that one's item
    // instead of a new one.
    const isRenamed = known !== undefined && isSameValue({ ...known, name: chord.name }, chord);
    const item = isRenamed ? renamed(this.#items.get(present!)!, known, chord) : newItem(chord);
    // Entered at once, so that the next beat with an equal chord finds this id and no second item
    // is queued.
    this.#chords.set(id, chord);
    this.#added.push(setAttribute(setAttribute(item, "id", id), "name", chord.name));
    return id;
  }

  /** The track with the new chords, and without those that its beats no longer name. */
  finish(track: XmlElement, unused: ReadonlySet<string>): XmlElement {
    // Unused items go before the new ones come in, so the set of unused ids can't take out what
    // was just added.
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

/**
 * The elements that lead down to the lists; other children are either a list themselves or stay as
 * they are.
 */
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

/**
 * Takes the match of a STEP pattern, whose first entry is the whole match and is skipped.
 */
const noteElement = (name: string, [, step, accidental]: readonly string[]): string =>
  `<${name} step="${step}" accidental="${ACCIDENTALS[accidental!]}"/>`;

/**
 * A chord without strings gets an item with notes but no diagram.
 */
const newItem = (chord: Chord): XmlElement =>
  newElement("Item", [...(chord.strings ? [diagramOf(chord, chord.strings)] : []), notesOf(chord)]);

/** The item of a chord under another name, with other notes unless that says the same chord. */
const renamed = (item: XmlElement, before: Chord, chord: Chord): XmlElement =>
  isSameChordName(before.name, chord.name) ? item : withChild(item, "Chord", notesOf(chord));

function notesOf({ name }: Chord): XmlElement {
  const plain = name.replaceAll("♯", "#").replaceAll("♭", "b");
  const key = new RegExp(`^${STEP}`).exec(plain) ?? ["", "C", ""];
  // The bass has to end the name: "C♯m/G♯" gives C sharp over G sharp, while "C6/9" has no letter
  // behind the slash and takes its key note as bass. A name that starts with no note falls back to
  // C.
  const bass = new RegExp(`/${STEP}$`).exec(plain) ?? key;
  return elementOf(`<Chord>${noteElement("KeyNote", key)}${noteElement("BassNote", bass)}</Chord>`);
}

function diagramOf(chord: Chord, strings: readonly number[]): XmlElement {
  // Frets are written relative to this one: with a first fret of 5 it is 4, and fret 7 becomes 3.
  const baseFret = (chord.firstFret ?? 1) - 1;
  // The file counts strings from the other end: of six strings, index 0 becomes 5.
  const inFile = (index: number): number => strings.length - 1 - index;
  // A string with a negative fret gets no element.
  const frets = strings.flatMap((fret, index) =>
    fret < 0 ? [] : `<Fret string="${inFile(index)}" fret="${fret - baseFret}"/>`,
  );
  const positions = barrePositions(chord, strings).map(
    ({ finger, fret, index }) =>
      `<Position finger="${finger}" fret="${fret - baseFret}" string="${inFile(index)}"/>`,
  );
  // Only an explicit false hides something; undefined is written as true.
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

const FINGERS = ["Index", "Middle", "Ring", "Pinky"] as const;

/** A finger makes a barre from its second string on: it stands at the outer ones, and between them when that counts. */
function barrePositions({ barreFrets = [] }: Chord, strings: readonly number[]) {
  return [...new Set(barreFrets)].flatMap((fret, barre) => {
    const [last, first] = barredStrings(strings, fret);
    // A fret is listed once for each string after the first, so [1, 1] stands for a finger on
    // three strings.
    const count = barreFrets.filter((other) => other === fret).length + 1;
    const between = [...strings.keys()].filter(
      (index) => index > last && index < first && strings[index] === fret,
    );
    const held = [first, ...between.slice(0, Math.max(0, count - 2))];
    // At least the last string is still to come here. If fewer strings lie between than the count
    // asks for, the last is repeated to keep the number of positions: a count of 4 with one string
    // between gives first, between, last, last.
    while (held.length < count) held.push(last);
    return held.map((index) => ({ finger: FINGERS[barre] ?? FINGERS[0], fret, index }));
  });
}
