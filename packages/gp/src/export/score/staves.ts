import { childElement, childElements, withChildElements, type XmlElement } from "../../xml/index.ts";
import { withChild } from "./fields.ts";

/** Changes the elements that describe the staves. Older files describe the only one with the track itself. */
export function withStaves(
  track: XmlElement,
  change: (staff: XmlElement, index: number) => XmlElement,
): XmlElement {
  const list = childElement(track, "Staves");
  if (!list) return change(track, 0);
  return withChild(track, "Staves", withChildElements(list, childElements(list).map(change)));
}
