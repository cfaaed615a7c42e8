import {
  attributeValue,
  childElement,
  childElements,
  listedElements,
  type XmlElement,
} from "../xml/index.ts";
import { childText, innerText, parseIntSafe } from "./values.ts";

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
