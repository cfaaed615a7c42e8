import { decodeXmlEntities } from "./entities.ts";
import type { XmlElement } from "./nodes.ts";

/** The element's children that are elements, or those of one name. */
export const childElements = (element: XmlElement, name?: string): readonly XmlElement[] =>
  element.children.filter(
    (child): child is XmlElement => child.kind === "element" && (name === undefined || child.name === name),
  );

/** The first child element of the name. */
export const childElement = (element: XmlElement, name: string): XmlElement | null =>
  element.children.find((child): child is XmlElement => child.kind === "element" && child.name === name) ??
  null;

/** The elements in a list, which is the first child element of that name: all, or those of one name. */
export function listedElements(element: XmlElement, list: string, name?: string): readonly XmlElement[] {
  const container = childElement(element, list);
  return container ? childElements(container, name) : [];
}

export const hasChildElement = (element: XmlElement, name: string): boolean =>
  childElement(element, name) !== null;

/** The element's own text, without that of the elements in it. */
export const elementText = (element: XmlElement): string =>
  element.children
    .map((child) =>
      child.kind === "text" ? decodeXmlEntities(child.raw) : child.kind === "cdata" ? child.text : "",
    )
    .join("");

/** The value of the first attribute of the name. */
export function attributeValue(element: XmlElement, name: string): string | null {
  const attribute = element.attributes.find((candidate) => candidate.name === name);
  return attribute ? decodeXmlEntities(attribute.rawValue) : null;
}
