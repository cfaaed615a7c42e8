import { decodeEntityBody } from "./entities.ts";
import {
  type XmlAttribute,
  type XmlCdata,
  type XmlComment,
  type XmlDocument,
  type XmlElement,
  type XmlMisc,
  type XmlNode,
  XmlSyntaxError,
  type XmlText,
} from "./nodes.ts";

/** Deeper nesting would exhaust the call stack. */
const MAX_DEPTH = 1000;

/**
 * Reads a document so that `serializeXml` gives the same text back. Knows no document types, entities of
 * their own or namespaces, and guesses nothing: a mistake is an `XmlSyntaxError`.
 */
export const parseXml = (text: string): XmlDocument => new Parser(text).parseDocument();

export const isWhitespace = (char: string | undefined): boolean =>
  char === " " || char === "\n" || char === "\t" || char === "\r";

const isNameTerminator = (char: string | undefined): boolean =>
  isWhitespace(char) || char === "/" || char === ">" || char === "=";

class Parser {
  private readonly source: string;
  private pos = 0;
  private depth = 0;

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
      else if (root) this.fail("ルート要素の後に 2 つ目の要素がある");
      else root = this.parseElement();
    }
    return root ? { prolog, root, epilog } : this.fail("ルート要素が存在しない", 0);
  }

  private parseElement(): XmlElement {
    this.depth += 1;
    if (this.depth > MAX_DEPTH) this.fail(`要素のネストが深すぎる(上限 ${MAX_DEPTH})`);
    this.pos += 1;
    const name = this.readName("要素名");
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
      if (this.pos >= this.source.length) this.fail(`<${name}> の開始タグの途中で入力が終わった`);
      attributes.push(this.parseAttribute(closeGap));
    }
  }

  private parseAttribute(leadingGap: string): XmlAttribute {
    const start = this.pos;
    const name = this.readName("属性名");
    const gapBeforeEq = this.readWhitespace();
    if (!this.take("=")) this.fail(`属性 ${name} に = が無い`, start);
    const gapAfterEq = this.readWhitespace();
    const quote = this.source[this.pos];
    if (quote !== '"' && quote !== "'") return this.fail(`属性 ${name} の値が引用符で始まらない`);
    const valueAt = this.pos + 1;
    const end = this.source.indexOf(quote, valueAt);
    if (end < 0) this.fail(`属性 ${name} の引用符が閉じない`, start);
    const rawValue = this.source.slice(valueAt, end);
    this.validateEntities(rawValue, valueAt);
    this.pos = end + 1;
    return { name, rawValue, quote, leadingGap, gapBeforeEq, gapAfterEq };
  }

  /** Everything up to and with the end tag. */
  private parseContent(name: string): { children: readonly XmlNode[]; endTagGap: string } {
    const children: XmlNode[] = [];
    for (;;) {
      if (this.pos >= this.source.length) this.fail(`</${name}> が現れる前に入力が終わった`);
      if (this.startsWith("</")) return { children, endTagGap: this.parseEndTag(name) };
      children.push(this.parseChild());
    }
  }

  private parseChild(): XmlNode {
    if (!this.startsWith("<")) return this.parseText();
    if (this.startsWith("<!--")) return this.parseComment();
    if (this.startsWith("<![CDATA[")) return this.parseCdata();
    if (this.startsWith("<?")) return this.parseProcessingInstruction();
    if (this.startsWith("<!")) this.fail("要素内容に <! 構文は置けない");
    return this.parseElement();
  }

  private parseEndTag(name: string): string {
    const start = this.pos;
    this.pos += 2;
    const found = this.readName("終了タグ名");
    if (found !== name) this.fail(`終了タグ不一致: <${name}> に対して </${found}>`, start);
    const gap = this.readWhitespace();
    if (!this.take(">")) this.fail(`終了タグ </${found}> が > で閉じない`, start);
    return gap;
  }

  private parseText(): XmlText {
    const start = this.pos;
    const raw = this.readTextRun();
    const cdataEnd = raw.indexOf("]]>");
    if (cdataEnd >= 0) this.fail("テキストに ]]> は置けない", start + cdataEnd);
    this.validateEntities(raw, start);
    return { kind: "text", raw };
  }

  private parseOuterText(): XmlText {
    const start = this.pos;
    const raw = this.readTextRun();
    if (!Array.from(raw).every(isWhitespace)) this.fail("ルート要素の外に非空白テキストがある", start);
    return { kind: "text", raw };
  }

  private parseComment(): XmlComment {
    const start = this.pos + 4;
    const text = this.readUntil("<!--", "-->", "コメントが --> で閉じない");
    const dashes = text.indexOf("--");
    if (dashes >= 0) this.fail("コメント内に -- は置けない", start + dashes);
    return { kind: "comment", text };
  }

  private parseCdata(): XmlCdata {
    return { kind: "cdata", text: this.readUntil("<![CDATA[", "]]>", "CDATA が ]]> で閉じない") };
  }

  private parseProcessingInstruction(): XmlMisc {
    const start = this.pos;
    const end = this.source.indexOf("?>", start);
    if (end < 0) this.fail("<? が ?> で閉じない");
    const target = this.source[start + 2];
    if (start + 2 >= end || isWhitespace(target) || target === "?") this.fail("処理命令にターゲット名が無い");
    this.pos = end + 2;
    return { kind: "misc", raw: this.source.slice(start, this.pos) };
  }

  private parseDoctype(): XmlMisc {
    return { kind: "misc", raw: `<!${this.readUntil("<!", ">", "<! 構文が > で閉じない")}>` };
  }

  /** What stands between the opening, at which we are, and the next closing. */
  private readUntil(opening: string, closing: string, unclosed: string): string {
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
    if (this.pos === start) this.fail(`${label}が空`);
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
      if (end < 0) this.fail("実体参照が ; で閉じない", base + at);
      const body = text.slice(at + 1, end);
      if (decodeEntityBody(body) === null) this.fail(`未知の実体参照 &${body};`, base + at);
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
