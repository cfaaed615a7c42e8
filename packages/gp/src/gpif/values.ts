import { attributeValue, childElement, childElements, elementText, listedElements } from "../xml/edit.ts";
import { decodeXmlEntities, type XmlElement, type XmlNode } from "../xml/parse.ts";

/*
 * How the values of a score are read. Nothing here fails: what can't be read is the caller's fallback.
 */

/** The last child that holds something: an element or a CDATA section. */
const lastContent = (element: XmlElement): XmlNode | undefined =>
  element.children.findLast(({ kind }) => kind === "element" || kind === "cdata");

/** Whether the element's content ends in a CDATA section, as texts for people do. */
export const hasCdataChild = (element: XmlElement): boolean => lastContent(element)?.kind === "cdata";

/** The text of an element: its last CDATA section as it stands, or else all text in it, trimmed. */
export function innerText(element: XmlElement): string {
  const last = lastContent(element);
  return last?.kind === "cdata" ? last.text : concatenatedText(element).trim();
}

const concatenatedText = (element: XmlElement): string =>
  element.children
    .map((child) => {
      if (child.kind === "element") return innerText(child);
      if (child.kind === "text") return decodeXmlEntities(child.raw);
      return child.kind === "cdata" ? child.text : "";
    })
    .join("");

/** The text of the first child of the name, or null. */
export function childText(element: XmlElement, name: string): string | null {
  const child = childElement(element, name);
  return child && innerText(child);
}

/** The text of the first child of the name, or "". */
export const childInnerText = (element: XmlElement, name: string): string => childText(element, name) ?? "";

/** The text of the last child of the name, or null. */
export function lastChildText(element: XmlElement, name: string): string | null {
  const child = childElements(element, name).at(-1);
  return child ? innerText(child) : null;
}

/** The untrimmed text of the first child of the name, or null. */
export function rootChildText(element: XmlElement, name: string): string | null {
  const child = childElement(element, name);
  return child && elementText(child);
}

/** The whole number at the start of the text, unless it is beyond counting. */
export function parseIntSafe(text: string | null, fallback: number): number {
  const value = Number.parseInt(text ?? "", 10);
  return Number.isSafeInteger(value) ? value : fallback;
}

/** The number at the start of the text. */
export function parseFloatSafe(text: string | null, fallback: number): number {
  const value = Number.parseFloat(text ?? "");
  return Number.isNaN(value) ? fallback : value;
}

/** Many times what any list of a song holds. A made-up one can hold millions, which would take gigabytes. */
const MAX_PIECES = 100_000;

/** The pieces between separators, trimmed, without the empty ones. */
export const splitSafe = (text: string | null, separator = " "): readonly string[] =>
  (text ?? "")
    .split(separator, MAX_PIECES)
    .map((piece) => piece.trim())
    .filter((piece) => piece !== "");

/** Numbers of bars per system. */
export const parseSystemsLayout = (text: string | null): readonly number[] =>
  splitSafe(text)
    .map((piece) => parseIntSafe(piece, 4))
    .filter((count) => count >= 1);

/** Elements by name. Where a name repeats, the last one counts. */
export class ElementsByName {
  readonly #elements: ReadonlyMap<string, XmlElement>;

  constructor(entries: Iterable<readonly [string, XmlElement]>) {
    this.#elements = new Map(entries);
  }

  get(name: string): XmlElement | undefined {
    return this.#elements.get(name);
  }

  has(name: string): boolean {
    return this.#elements.has(name);
  }

  /** The element's text, or null without the element. */
  text(name: string): string | null {
    const element = this.#elements.get(name);
    return element ? innerText(element) : null;
  }

  /** The text of a child of the element, or null without either. */
  childText(name: string, child: string): string | null {
    const element = this.#elements.get(name);
    return element ? childText(element, child) : null;
  }

  /** Whether the element has an "Enable" child, which is how the file says yes. */
  isEnabled(name: string): boolean {
    const element = this.#elements.get(name);
    return element !== undefined && childElement(element, "Enable") !== null;
  }
}

export const childrenByName = (element: XmlElement): ElementsByName =>
  new ElementsByName(childElements(element).map((child) => [child.name, child]));

/** The "Property" elements of an element by their "name" attribute. */
export const propertiesOf = (element: XmlElement): ElementsByName =>
  new ElementsByName(keyed(element, "Properties", "Property", "name"));

/** The numbers among an element's extended properties by their id. */
export const xPropertiesOf = (element: XmlElement): ReadonlyMap<string, number> =>
  new Map(
    keyed(element, "XProperties", "XProperty", "id").map(([id, property]) => [
      id,
      parseIntSafe(childText(property, "Int"), 0),
    ]),
  );

const keyed = (element: XmlElement, list: string, name: string, key: string): [string, XmlElement][] =>
  listedElements(element, list, name).map((entry) => [attributeValue(entry, key) ?? "", entry]);

/*
 * A song leaves out whatever is at its default. These turn a default into nothing, for `compact` to drop.
 */

/** A song's flag is true or absent. */
export const flag = (isSet: boolean): true | undefined => isSet || undefined;

/** The value, if it isn't the usual one. */
export const unless = <Value>(usual: Value, value: Value | undefined): Value | undefined =>
  value === usual ? undefined : value;

export const unlessEmpty = <Item>(list: readonly Item[] | undefined): readonly Item[] | undefined =>
  list?.length ? list : undefined;
