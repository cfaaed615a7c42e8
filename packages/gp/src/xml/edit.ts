import {
  decodeXmlEntities,
  dropForbiddenCharacters,
  encodeXmlAttributeValue,
  encodeXmlText,
  parseXml,
  type XmlDocument,
  type XmlElement,
  type XmlNode,
} from "./parse.ts";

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

/** The very text that the document was parsed from, but for what was changed since. */
export const serializeXml = ({ prolog, root, epilog }: XmlDocument): string =>
  [...prolog, root, ...epilog].map(serializeNode).join("");

export function serializeNode(node: XmlNode): string {
  switch (node.kind) {
    case "element":
      return serializeElement(node);
    case "cdata":
      return `<![CDATA[${node.text}]]>`;
    case "comment":
      return `<!--${node.text}-->`;
    case "text":
    case "misc":
      return node.raw;
  }
}

export function serializeElement(element: XmlElement): string {
  const { name, closeGap, endTagGap } = element;
  const attributes = element.attributes
    .map(
      ({ leadingGap, name, gapBeforeEq, gapAfterEq, quote, rawValue }) =>
        `${leadingGap}${name}${gapBeforeEq}=${gapAfterEq}${quote}${rawValue}${quote}`,
    )
    .join("");
  const start = `<${name}${attributes}${closeGap}`;
  if (element.selfClosing) return `${start}/>`;
  return `${start}>${element.children.map(serializeNode).join("")}</${name}${endTagGap}>`;
}
