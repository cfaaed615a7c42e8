import {
  childElement,
  childElements,
  decodeXmlEntities,
  elementText,
  type XmlElement,
  type XmlNode,
} from "../xml/index.ts";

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

export const concatenatedText = (element: XmlElement): string =>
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

/** The pieces between separators, trimmed, without the empty ones. */
export const splitSafe = (text: string | null, separator = " "): readonly string[] =>
  (text ?? "")
    .split(separator)
    .map((piece) => piece.trim())
    .filter((piece) => piece !== "");

/** Numbers of bars per system. */
export const parseSystemsLayout = (text: string | null): readonly number[] =>
  splitSafe(text)
    .map((piece) => parseIntSafe(piece, 4))
    .filter((count) => count >= 1);

/** The number that a property such as a bend's offset holds. */
export const propertyFloat = (property: XmlElement): number =>
  parseFloatSafe(childText(property, "Float"), 0);
