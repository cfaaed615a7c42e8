import { GpError } from "../errors.ts";

/**
 * A document that keeps every character it was written with. Nodes never change: an editor makes new ones
 * along its path and shares the others, so what it did not touch is written as it was read.
 */
export interface XmlDocument {
  readonly prolog: readonly XmlNode[];
  readonly root: XmlElement;
  readonly epilog: readonly XmlNode[];
}

export type XmlNode = XmlElement | XmlText | XmlCdata | XmlComment | XmlMisc;

export interface XmlElement {
  readonly kind: "element";
  readonly name: string;
  readonly attributes: readonly XmlAttribute[];
  readonly children: readonly XmlNode[];
  /** Written as `<name/>`. */
  readonly selfClosing: boolean;
  /** The blanks before the start tag's end. */
  readonly closeGap: string;
  /** The blanks before the end tag's end. */
  readonly endTagGap: string;
}

interface XmlAttribute {
  readonly name: string;
  /** Between the quotes, as written. */
  readonly rawValue: string;
  readonly quote: '"' | "'";
  /** The blanks before the name. */
  readonly leadingGap: string;
  readonly gapBeforeEq: string;
  readonly gapAfterEq: string;
}

/** Character data as written, references such as `&amp;` undecoded. */
interface XmlText {
  readonly kind: "text";
  readonly raw: string;
}

interface XmlCdata {
  readonly kind: "cdata";
  readonly text: string;
}

interface XmlComment {
  readonly kind: "comment";
  readonly text: string;
}

/** A processing instruction or, outside the root, a declaration: whole, with its brackets. */
interface XmlMisc {
  readonly kind: "misc";
  readonly raw: string;
}

/**
 * Reads a document so that `serializeXml` gives the same text back. Knows no document types, entities of
 * their own or namespaces, and guesses nothing: a mistake is an `XmlSyntaxError`.
 */
export const parseXml = (text: string): XmlDocument => new Parser(text).parseDocument();

/** Deeper nesting would exhaust the call stack. */
const MAX_DEPTH = 1000;

/**
 * Elements, attributes, comments and the like: twice those of 30 tracks with 330 dense bars. A short file can name millions,
 * which would take gigabytes, and hold the window while they are read.
 */
const MAX_PARTS = 2_500_000;

class Parser {
  private readonly source: string;
  private pos = 0;
  private depth = 0;
  private partCount = 0;

  constructor(source: string) {
    this.source = source;
  }

  parseDocument(): XmlDocument {
    const prolog: XmlNode[] = [];
    const epilog: XmlNode[] = [];
    let root: XmlElement | null = null;
    while (this.pos < this.source.length) {
      const nodes = root ? epilog : prolog;
      if (this.startsWith("<?")) nodes.push(this.parseProcessingInstruction());
      else if (this.startsWith("<!--")) nodes.push(this.parseComment());
      else if (this.startsWith("<!")) nodes.push(this.parseDoctype());
      else if (!this.startsWith("<")) nodes.push(this.parseOuterText());
      else if (root) this.fail("a second element follows the root");
      else root = this.parseElement();
    }
    return root ? { prolog, root, epilog } : this.fail("there is no root element", 0);
  }

  private parseElement(): XmlElement {
    this.depth += 1;
    if (this.depth > MAX_DEPTH) this.fail(`elements are nested more than ${MAX_DEPTH} deep`);
    this.countPart();
    this.pos += 1;
    const name = this.readName("an element");
    const attributes: XmlAttribute[] = [];
    for (;;) {
      const closeGap = this.readWhitespace();
      if (this.take("/>")) {
        this.depth -= 1;
        return {
          kind: "element",
          name,
          attributes,
          children: [],
          selfClosing: true,
          closeGap,
          endTagGap: "",
        };
      }
      if (this.take(">")) {
        const { children, endTagGap } = this.parseContent(name);
        this.depth -= 1;
        return { kind: "element", name, attributes, children, selfClosing: false, closeGap, endTagGap };
      }
      if (this.pos >= this.source.length) this.fail(`the text ends within the start tag <${name}>`);
      attributes.push(this.parseAttribute(closeGap));
    }
  }

  private countPart(): void {
    this.partCount += 1;
    if (this.partCount > MAX_PARTS) this.fail(`there are more than ${MAX_PARTS} elements and other parts`);
  }

  private parseAttribute(leadingGap: string): XmlAttribute {
    this.countPart();
    const start = this.pos;
    const name = this.readName("an attribute");
    const gapBeforeEq = this.readWhitespace();
    if (!this.take("=")) this.fail(`the attribute ${name} has no =`, start);
    const gapAfterEq = this.readWhitespace();
    const quote = this.source[this.pos];
    if (quote !== '"' && quote !== "'") return this.fail(`the attribute ${name} has a value without quotes`);
    const valueAt = this.pos + 1;
    const end = this.source.indexOf(quote, valueAt);
    if (end < 0) this.fail(`the value of the attribute ${name} doesn't end`, start);
    const rawValue = this.source.slice(valueAt, end);
    this.validateEntities(rawValue, valueAt);
    this.pos = end + 1;
    return { name, rawValue, quote, leadingGap, gapBeforeEq, gapAfterEq };
  }

  /** Everything up to and with the end tag. */
  private parseContent(name: string): { children: readonly XmlNode[]; endTagGap: string } {
    const children: XmlNode[] = [];
    for (;;) {
      if (this.pos >= this.source.length) this.fail(`the text ends before </${name}>`);
      if (this.startsWith("</")) return { children, endTagGap: this.parseEndTag(name) };
      children.push(this.parseChild());
    }
  }

  private parseChild(): XmlNode {
    if (!this.startsWith("<")) return this.parseText();
    if (this.startsWith("<!--")) return this.parseComment();
    if (this.startsWith("<![CDATA[")) return this.parseCdata();
    if (this.startsWith("<?")) return this.parseProcessingInstruction();
    if (this.startsWith("<!")) this.fail("a declaration stands within an element");
    return this.parseElement();
  }

  private parseEndTag(name: string): string {
    const start = this.pos;
    this.pos += 2;
    const found = this.readName("an end tag");
    if (found !== name) this.fail(`<${name}> is closed by </${found}>`, start);
    const gap = this.readWhitespace();
    if (!this.take(">")) this.fail(`the end tag </${found}> has no >`, start);
    return gap;
  }

  private parseText(): XmlText {
    const start = this.pos;
    const raw = this.readTextRun();
    const cdataEnd = raw.indexOf("]]>");
    if (cdataEnd >= 0) this.fail("]]> stands in a text", start + cdataEnd);
    this.validateEntities(raw, start);
    return { kind: "text", raw };
  }

  private parseOuterText(): XmlText {
    const start = this.pos;
    const raw = this.readTextRun();
    if (/[^ \n\t\r]/.test(raw)) this.fail("text stands outside the root", start);
    return { kind: "text", raw };
  }

  private parseComment(): XmlComment {
    const start = this.pos + 4;
    const text = this.readUntil("<!--", "-->", "a comment doesn't end");
    const dashes = text.indexOf("--");
    if (dashes >= 0) this.fail("-- stands in a comment", start + dashes);
    return { kind: "comment", text };
  }

  private parseCdata(): XmlCdata {
    return { kind: "cdata", text: this.readUntil("<![CDATA[", "]]>", "a CDATA section doesn't end") };
  }

  private parseProcessingInstruction(): XmlMisc {
    this.countPart();
    const start = this.pos;
    const end = this.source.indexOf("?>", start);
    if (end < 0) this.fail("a processing instruction doesn't end");
    const target = this.source[start + 2];
    if (start + 2 >= end || isWhitespace(target) || target === "?")
      this.fail("a processing instruction without a name");
    this.pos = end + 2;
    return { kind: "misc", raw: this.source.slice(start, this.pos) };
  }

  private parseDoctype(): XmlMisc {
    return { kind: "misc", raw: `<!${this.readUntil("<!", ">", "a declaration doesn't end")}>` };
  }

  /** What stands between the opening, at which we are, and the next closing. */
  private readUntil(opening: string, closing: string, unclosed: string): string {
    this.countPart();
    const start = this.pos + opening.length;
    const end = this.source.indexOf(closing, start);
    if (end < 0) this.fail(unclosed);
    this.pos = end + closing.length;
    return this.source.slice(start, end);
  }

  private readTextRun(): string {
    const start = this.pos;
    const end = this.source.indexOf("<", start);
    this.pos = end < 0 ? this.source.length : end;
    return this.source.slice(start, this.pos);
  }

  private readName(label: string): string {
    const start = this.pos;
    while (this.pos < this.source.length && !isNameTerminator(this.source[this.pos])) this.pos += 1;
    if (this.pos === start) this.fail(`${label} without a name`);
    return this.source.slice(start, this.pos);
  }

  private readWhitespace(): string {
    const start = this.pos;
    while (isWhitespace(this.source[this.pos])) this.pos += 1;
    return this.source.slice(start, this.pos);
  }

  /** Every "&" must begin a reference that can be decoded later. */
  private validateEntities(text: string, base: number): void {
    for (let at = text.indexOf("&"); at >= 0; at = text.indexOf("&", at + 1)) {
      const end = text.indexOf(";", at);
      if (end < 0) this.fail("a reference without its semicolon", base + at);
      const body = text.slice(at + 1, end);
      if (decodeEntityBody(body) === null) this.fail(`unknown reference &${body};`, base + at);
    }
  }

  private startsWith(text: string): boolean {
    return this.source.startsWith(text, this.pos);
  }

  private take(text: string): boolean {
    if (!this.startsWith(text)) return false;
    this.pos += text.length;
    return true;
  }

  private fail(message: string, offset = this.pos): never {
    throw new XmlSyntaxError(message, offset);
  }
}

const isWhitespace = (char: string | undefined): boolean =>
  char === " " || char === "\n" || char === "\t" || char === "\r";

const isNameTerminator = (char: string | undefined): boolean =>
  isWhitespace(char) || char === "/" || char === ">" || char === "=";

/** The text that was meant. */
export function decodeXmlEntities(raw: string): string {
  let text = "";
  let from = 0;
  for (let at = raw.indexOf("&"); at >= 0; at = raw.indexOf("&", from)) {
    const end = raw.indexOf(";", at);
    if (end < 0) throw new XmlSyntaxError(`a reference without its semicolon: ${raw.slice(at, at + 10)}`, at);
    const body = raw.slice(at + 1, end);
    const character = decodeEntityBody(body);
    if (character === null) throw new XmlSyntaxError(`unknown reference: &${body};`, at);
    text += raw.slice(from, at) + character;
    from = end + 1;
  }
  return from === 0 ? raw : text + raw.slice(from);
}

const NAMED: ReadonlyMap<string, string> = new Map([
  ["amp", "&"],
  ["lt", "<"],
  ["gt", ">"],
  ["quot", '"'],
  ["apos", "'"],
]);

/** The character that the text between "&" and ";" stands for, or null. */
function decodeEntityBody(body: string): string | null {
  const decimal = /^#(\d+)$/.exec(body)?.[1];
  if (decimal) return codePointToString(Number.parseInt(decimal, 10));
  const hexadecimal = /^#x([\da-f]+)$/i.exec(body)?.[1];
  if (hexadecimal && body[1] === "x") return codePointToString(Number.parseInt(hexadecimal, 16));
  return NAMED.get(body) ?? null;
}

const codePointToString = (code: number): string | null =>
  isXmlChar(code) ? String.fromCodePoint(code) : null;

/** Whether XML allows the character at all, in whatever form. */
const isXmlChar = (code: number): boolean =>
  code === 9 ||
  code === 10 ||
  code === 13 ||
  (code >= 32 && code <= 0xd7ff) ||
  (code >= 0xe000 && code <= 0xfffd) ||
  (code >= 0x10000 && code <= 0x10ffff);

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

/**
 * The text without the characters that XML allows in no form, such as a pasted vertical tab: one of them
 * makes other programs refuse the whole document. All new text goes through here.
 */
export function dropForbiddenCharacters(text: string): string {
  let kept = "";
  for (const character of text) if (isXmlChar(character.codePointAt(0)!)) kept += character;
  return kept;
}

class XmlSyntaxError extends GpError {
  /** In UTF-16 code units from the start of the text. */
  readonly offset: number;

  constructor(message: string, offset: number) {
    super(`${message} (offset ${offset})`);
    this.offset = offset;
  }
}
