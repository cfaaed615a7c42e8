export {
  codePointToString,
  decodeXmlEntities,
  dropForbiddenCharacters,
  encodeXmlAttributeValue,
  encodeXmlText,
  isXmlChar,
} from "./entities.ts";
export type { XmlAttribute, XmlDocument, XmlElement, XmlNode } from "./nodes.ts";
export { parseXml } from "./parse.ts";
export { attributeValue, childElement, childElements, elementText, hasChildElement } from "./queries.ts";
export { serializeElement, serializeNode, serializeXml } from "./serialize.ts";
