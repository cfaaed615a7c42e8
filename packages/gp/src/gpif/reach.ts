import type { XmlElement, XmlNode } from "../xml/index.ts";
import { GpifFormatError } from "./document.ts";

/** What following one reference costs beside reading the row, in characters. */
const STEP_COST = 100;

/** What an element costs beside its text. */
const ELEMENT_COST = 20;

/** Three times a song of 30 tracks and 400 bars in eighths, and a few seconds of reading. */
const MAX_COST = 500_000_000;

/** Far more than any song has side by side. Laying them out, or finding the notes that belong together, takes longer. */
const LIMITS = { staves: 1000, bars: 50_000, "beats in a bar": 2000 } as const;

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

  /** So many of them stand side by side. */
  verifyCount(what: keyof typeof LIMITS, count: number): void {
    if (count > LIMITS[what]) throw new GpifFormatError(`the file has more than ${LIMITS[what]} ${what}`);
  }

  #spend(cost: number): void {
    this.#cost += cost;
    if (this.#cost > MAX_COST) throw new GpifFormatError("the file spells more notes than a song can hold");
  }
}

/** What it takes to read the node, in characters. */
function sizeOf(node: XmlNode): number {
  if (node.kind !== "element") return "text" in node ? node.text.length : node.raw.length;
  let size = ELEMENT_COST + node.name.length;
  for (const { name, rawValue } of node.attributes) size += name.length + rawValue.length;
  for (const child of node.children) size += sizeOf(child);
  return size;
}
