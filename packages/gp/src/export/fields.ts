import { isSameValue } from "@quavrelle/model";
import { hasCdataChild, innerText } from "../gpif/values.ts";
import { CHILD_ORDERS } from "../tables/properties.ts";
import {
  attributeValue,
  childElement,
  childElements,
  insertChild,
  listedElements,
  newElement,
  replaceChild,
  setAttribute,
  textNodes,
  withChildren,
} from "../xml/edit.ts";
import type { XmlElement } from "../xml/parse.ts";

/*
 * How the values of a score are written: the counterpart of the readers in `gpif/values.ts`. Everything gives
 * the very same element when it already says so.
 */

/** The place of a child among its siblings, lowest first; −1 for one that may stand anywhere. */
function rankIn(parent: XmlElement, child: XmlElement): number {
  if (child.name === "XProperty") return Number(attributeValue(child, "id"));
  return CHILD_ORDERS.get(parent.name)?.indexOf(attributeValue(child, "name") ?? child.name) ?? -1;
}

/** Adds a child where files have it. */
function insertInOrder(parent: XmlElement, child: XmlElement): XmlElement {
  const rank = rankIn(parent, child);
  const next = rank < 0 ? null : childElements(parent).find((sibling) => rankIn(parent, sibling) > rank);
  return insertChild(parent, child, next);
}

/** Sets the first child of the name; null takes it away. */
export function withChild(element: XmlElement, name: string, child: XmlElement | null): XmlElement {
  const present = childElement(element, name);
  if (present) return replaceChild(element, present, child);
  return child ? insertInOrder(element, child) : element;
}

/** Changes the first child of the name, or a new one. */
export const withChildAt = (
  element: XmlElement,
  name: string,
  change: (child: XmlElement) => XmlElement | null,
): XmlElement => withChild(element, name, change(childElement(element, name) ?? newElement(name)));

/**
 * Sets the text of a child; null takes the child away. Texts for people stand in CDATA sections, as do those
 * whose outer blanks would get lost otherwise.
 */
export function withText(
  element: XmlElement,
  name: string,
  text: string | number | null,
  kind: "word" | "forPeople" = "word",
): XmlElement {
  if (text === null) return withChild(element, name, null);
  const wanted = String(text);
  const present = childElement(element, name);
  if (present && innerText(present) === wanted) return element;
  const asCdata = present
    ? hasCdataChild(present) || wanted !== wanted.trim()
    : kind === "forPeople" || wanted !== wanted.trim();
  const child = withChildren(present ?? newElement(name), textNodes(wanted, asCdata));
  return withChild(element, name, { ...child, selfClosing: false });
}

/** An empty child that says yes by being there. */
export function withFlag(element: XmlElement, name: string, isOn: boolean): XmlElement {
  const present = childElement(element, name);
  if (isOn) return present ? element : withChild(element, name, newElement(name));
  return withChild(element, name, null);
}

/** The property of the name among those of an element. */
export const propertyOf = (element: XmlElement, name: string): XmlElement | undefined =>
  listedElements(element, "Properties", "Property").find((child) => attributeValue(child, "name") === name);

/** Changes a property, or a new one of the name. Null takes it away. */
export const withProperty = (
  element: XmlElement,
  name: string,
  change: ((property: XmlElement) => XmlElement) | null,
): XmlElement => withNamed(element, "Properties", "Property", "name", name, change);

/** Sets the one value of a property; null takes the property away. */
export const withPropertyText = (
  element: XmlElement,
  name: string,
  child: string,
  text: string | number | null,
): XmlElement =>
  withProperty(element, name, text === null ? null : (property) => withText(property, child, text));

/** A property that says yes by being there and enabled. */
export const withPropertyFlag = (element: XmlElement, name: string, isOn: boolean): XmlElement =>
  withProperty(element, name, isOn ? (property) => withFlag(property, "Enable", true) : null);

/** Sets the whole number of an extended property, or changes the property; null takes it away. */
export const withXProperty = (
  element: XmlElement,
  id: string,
  value: number | null | ((property: XmlElement) => XmlElement),
): XmlElement =>
  withNamed(
    element,
    "XProperties",
    "XProperty",
    "id",
    id,
    typeof value === "number" ? (property) => withText(property, "Int", value) : value,
  );

function withNamed(
  element: XmlElement,
  list: string,
  kind: string,
  attribute: string,
  name: string,
  change: ((child: XmlElement) => XmlElement) | null,
): XmlElement {
  const container = childElement(element, list) ?? newElement(list);
  const child = childElements(container, kind).find((entry) => attributeValue(entry, attribute) === name);
  if (!change) {
    if (!child) return element;
    const others = replaceChild(container, child, null);
    return withChild(element, list, childElements(others).length > 0 ? others : null);
  }
  const changed = change(child ?? setAttribute(newElement(kind), attribute, name));
  return withChild(
    element,
    list,
    child ? replaceChild(container, child, changed) : insertInOrder(container, changed),
  );
}

/**
 * Writes one field of a record into the element that stands for it, beside everything else that is there.
 * Gives null when the file has no words for the value: what was there then stays.
 */
type FieldWriter<Model, Value, Context> = (
  element: XmlElement,
  value: Value,
  record: Model,
  context: Context,
) => XmlElement | null;

/** The fields of a record that the file can hold. */
export type FieldWriters<Model, Context = undefined> = {
  readonly [Field in Extract<keyof Model, string>]?: FieldWriter<Model, Model[Field], Context>;
};

/** The element with the fields in which the record differs from what the element was read as. */
export function writeFields<Model extends object, Context>(
  writers: FieldWriters<Model, Context>,
  element: XmlElement,
  record: Model,
  before: Partial<NoInfer<Model>>,
  context: Context,
): XmlElement {
  let written = element;
  for (const field of Object.keys(writers) as Extract<keyof Model, string>[]) {
    const value = record[field];
    if (!isSameValue(value, before[field])) {
      written = writers[field]!(written, value, record, context) ?? written;
    }
  }
  return written;
}
