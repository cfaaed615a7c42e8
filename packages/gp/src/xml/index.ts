export {
  elementOf,
  insertChild,
  newElement,
  replaceChild,
  setAttribute,
  textNodes,
  withChildElements,
  withChildren,
} from "./edit.ts";
export { decodeXmlEntities } from "./entities.ts";
export {
  type XmlAttribute,
  type XmlDocument,
  type XmlElement,
  type XmlNode,
  XmlSyntaxError,
} from "./nodes.ts";
export { parseXml } from "./parse.ts";
export {
  attributeValue,
  childElement,
  childElements,
  elementText,
  hasChildElement,
  listedElements,
} from "./queries.ts";
export { serializeElement, serializeNode, serializeXml } from "./serialize.ts";
