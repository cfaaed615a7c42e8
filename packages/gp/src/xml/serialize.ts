import type { XmlDocument, XmlElement, XmlNode } from "./nodes.ts";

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
