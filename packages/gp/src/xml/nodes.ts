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

export interface XmlAttribute {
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
export interface XmlText {
  readonly kind: "text";
  readonly raw: string;
}

export interface XmlCdata {
  readonly kind: "cdata";
  readonly text: string;
}

export interface XmlComment {
  readonly kind: "comment";
  readonly text: string;
}

/** A processing instruction or, outside the root, a declaration: whole, with its brackets. */
export interface XmlMisc {
  readonly kind: "misc";
  readonly raw: string;
}

export class XmlSyntaxError extends GpError {
  /** In UTF-16 code units from the start of the text. */
  readonly offset: number;

  constructor(message: string, offset: number) {
    super(`${message} (offset ${offset})`);
    this.offset = offset;
  }
}
