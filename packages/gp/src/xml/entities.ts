import { XmlSyntaxError } from "./nodes.ts";

const NAMED: ReadonlyMap<string, string> = new Map([
  ["amp", "&"],
  ["lt", "<"],
  ["gt", ">"],
  ["quot", '"'],
  ["apos", "'"],
]);

/** Whether XML allows the character at all, in whatever form. */
export const isXmlChar = (code: number): boolean =>
  code === 9 ||
  code === 10 ||
  code === 13 ||
  (code >= 32 && code <= 0xd7ff) ||
  (code >= 0xe000 && code <= 0xfffd) ||
  (code >= 0x10000 && code <= 0x10ffff);

export const codePointToString = (code: number): string | null =>
  isXmlChar(code) ? String.fromCodePoint(code) : null;

/** The character that the text between "&" and ";" stands for, or null. */
export function decodeEntityBody(body: string): string | null {
  const decimal = /^#(\d+)$/.exec(body)?.[1];
  if (decimal) return codePointToString(Number.parseInt(decimal, 10));
  const hexadecimal = /^#x([\da-f]+)$/i.exec(body)?.[1];
  if (hexadecimal && body[1] === "x") return codePointToString(Number.parseInt(hexadecimal, 16));
  return NAMED.get(body) ?? null;
}

/** The text that was meant. */
export function decodeXmlEntities(raw: string): string {
  let text = "";
  let from = 0;
  for (let at = raw.indexOf("&"); at >= 0; at = raw.indexOf("&", from)) {
    const end = raw.indexOf(";", at);
    if (end < 0) throw new XmlSyntaxError(`実体参照が ; で閉じていない: ${raw.slice(at, at + 10)}`, at);
    const body = raw.slice(at + 1, end);
    const character = decodeEntityBody(body);
    if (character === null) throw new XmlSyntaxError(`未知の実体参照: &${body};`, at);
    text += raw.slice(from, at) + character;
    from = end + 1;
  }
  return from === 0 ? raw : text + raw.slice(from);
}

/**
 * The text without the characters that XML allows in no form, such as a pasted vertical tab: one of them
 * makes other programs refuse the whole document. All new text goes through here.
 */
export function dropForbiddenCharacters(text: string): string {
  let kept = "";
  for (const character of text) if (isXmlChar(character.codePointAt(0)!)) kept += character;
  return kept;
}

/** The text as character data. */
export const encodeXmlText = (text: string): string =>
  dropForbiddenCharacters(text)
    .replaceAll("&", "&amp;")
    .replaceAll("<", "&lt;")
    .replaceAll(">", "&gt;")
    .replaceAll("\r", "&#13;");

/** The text as an attribute's value, in quotes of either kind. */
export const encodeXmlAttributeValue = (text: string): string =>
  encodeXmlText(text)
    .replaceAll('"', "&quot;")
    .replaceAll("'", "&apos;")
    .replaceAll("\t", "&#9;")
    .replaceAll("\n", "&#10;");
