import { dropForbiddenCharacters, encodeXmlAttributeValue, encodeXmlText } from "./entities.ts";
import type { XmlElement, XmlNode } from "./nodes.ts";
import { parseXml } from "./parse.ts";
import { childElements } from "./queries.ts";

/*
 * How elements are changed: each function gives a new element and shares what it didn't touch, or the very
 * same element when nothing changes.
 */

export const newElement = (name: string, children: readonly XmlNode[] = []): XmlElement => ({
  kind: "element",
  name,
  attributes: [],
  children,
  selfClosing: children.length === 0,
  closeGap: "",
  endTagGap: "",
});

/** An element from its text, for those that are easier to read that way. */
export const elementOf = (text: string): XmlElement => parseXml(text).root;

export const withChildren = (element: XmlElement, children: readonly XmlNode[]): XmlElement => ({
  ...element,
  children,
  selfClosing: element.selfClosing && children.length === 0,
});

/** The nodes that hold a text. CDATA keeps its outer blanks, but can't hold "]]>". */
export function textNodes(text: string, asCdata: boolean): readonly XmlNode[] {
  if (asCdata && !text.includes("]]>")) return [{ kind: "cdata", text: dropForbiddenCharacters(text) }];
  return text === "" ? [] : [{ kind: "text", raw: encodeXmlText(text) }];
}

/** Sets an attribute, a new one behind the others. */
export function setAttribute(element: XmlElement, name: string, value: string): XmlElement {
  const rawValue = encodeXmlAttributeValue(value);
  const { attributes } = element;
  const present = attributes.find((attribute) => attribute.name === name);
  if (present?.rawValue === rawValue) return element;
  const written = present
    ? { ...present, rawValue }
    : ({ name, rawValue, quote: '"', leadingGap: " ", gapBeforeEq: "", gapAfterEq: "" } as const);
  return {
    ...element,
    attributes: present
      ? attributes.map((attribute) => (attribute === present ? written : attribute))
      : [...attributes, written],
  };
}

const isBlank = (node: XmlNode | undefined): boolean => node?.kind === "text" && node.raw.trim() === "";

/** The blanks that put each child on a line of its own, where the children have them. */
function indentOf({ children }: XmlElement): readonly XmlNode[] {
  const before = children[children.findIndex(({ kind }) => kind === "element") - 1];
  return before && isBlank(before) ? [before] : [];
}

/** Adds a child, on a line of its own when the others have one: before a child given, or else at the end. */
export function insertChild(element: XmlElement, added: XmlElement, before?: XmlElement | null): XmlElement {
  const { children } = element;
  const indent = indentOf(element);
  if (before) return withChildren(element, children.toSpliced(children.indexOf(before), 0, added, ...indent));
  const hasClosingLine = indent.length > 0 && isBlank(children.at(-1));
  const at = hasClosingLine ? children.length - 1 : children.length;
  return withChildren(element, children.toSpliced(at, 0, ...indent, added));
}

/** Puts another element in the place of a child, or takes the child away together with the blanks before it. */
export function replaceChild(
  element: XmlElement,
  child: XmlElement,
  replacement: XmlElement | null,
): XmlElement {
  if (child === replacement) return element;
  const { children } = element;
  const at = children.indexOf(child);
  if (replacement) return withChildren(element, children.with(at, replacement));
  const hasLine = isBlank(children[at - 1]);
  return withChildren(element, children.toSpliced(hasLine ? at - 1 : at, hasLine ? 2 : 1));
}

/**
 * Gives the element these child elements in place of those it has. What stands between them stays as long as
 * their number does.
 */
export function withChildElements(element: XmlElement, elements: readonly XmlElement[]): XmlElement {
  const { children } = element;
  const present = childElements(element);
  if (present.length === elements.length) {
    if (present.every((child, index) => child === elements[index])) return element;
    const next = elements.values();
    return withChildren(
      element,
      children.map((child) => (child.kind === "element" ? next.next().value! : child)),
    );
  }
  const indent = indentOf(element);
  const first = children.findIndex(({ kind }) => kind === "element");
  const last = children.findLastIndex(({ kind }) => kind === "element");
  const [start, ...others] = elements.map((child) => [...indent, child]);
  const head = first < 0 ? children : children.slice(0, first);
  const tail = first < 0 ? [] : children.slice(last + 1);
  return withChildren(element, [...head, ...(start?.slice(-1) ?? []), ...others.flat(), ...tail]);
}
