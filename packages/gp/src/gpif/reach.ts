import type { XmlElement, XmlNode } from "../xml/index.ts";
import { GpifFormatError } from "./document.ts";

/** What following one reference costs beside reading the row, in characters. */
const STEP_COST = 100;

/** Two million references to small rows, ten times the largest songs. */
const MAX_COST = 200_000_000;

/** Far more beats than a bar has. Looking for the notes that belong together takes their square. */
const MAX_BEATS = 2000;

/**
 * Counts what following the references of a score amounts to, and ends it when that is too much. Rows may
 * be named any number of times, by rows that are themselves: a file of a few kilobytes can spell billions
 * of notes.
 */
export class Reach {
  #cost = 0;
  readonly #sizes = new Map<XmlElement, number>();

  /** A reference was followed to this row. */
  follow(row: XmlElement): void {
    let size = this.#sizes.get(row);
    if (size === undefined) {
      size = sizeOf(row);
      this.#sizes.set(row, size);
    }
    this.#spend(STEP_COST + size);
  }

  /** So many records will be made without a reference. */
  add(count: number): void {
    this.#spend(STEP_COST * count);
  }

  /** A voice has so many beats in one bar. */
  addVoice(beatCount: number): void {
    if (beatCount > MAX_BEATS) throw new GpifFormatError(`a bar has more than ${MAX_BEATS} beats`);
  }

  #spend(cost: number): void {
    this.#cost += cost;
    if (this.#cost > MAX_COST) throw new GpifFormatError("the file spells more notes than a song can hold");
  }
}

/** About as many characters as the node was written with. */
function sizeOf(node: XmlNode): number {
  if (node.kind !== "element") return "text" in node ? node.text.length : node.raw.length;
  let size = 2 * node.name.length;
  for (const { name, rawValue } of node.attributes) size += name.length + rawValue.length;
  for (const child of node.children) size += sizeOf(child);
  return size;
}
