import { describe, expect, test } from "vitest";
import { attributeValue, childElements, elementText, serializeXml } from "./edit.ts";
import { decodeXmlEntities, encodeXmlAttributeValue, encodeXmlText, parseXml } from "./parse.ts";

test("a document is written as it was read, to the character", () => {
  const text = [
    "<?xml version='1.0'?>\r\n<!DOCTYPE GPIF>\n<!-- by hand --><!---->\n",
    `<GPIF a='1' a = "2"\tb="'" >\r\n\t<Empty /><Empty/><End></End >`,
    "&#x1F3B8; &#65; &amp;<![CDATA[a < b & ]] c]]><?note?></GPIF>\n<!--end-->\n",
  ].join("");
  const document = parseXml(text);
  expect(serializeXml(document)).toBe(text);
  expect(attributeValue(document.root, "a")).toBe("1");
  expect(childElements(document.root, "Empty")).toHaveLength(2);
  expect(elementText(document.root)).toBe("\r\n\t🎸 A &a < b & ]] c");
});

const nested = (depth: number): string => "<a>".repeat(depth) + "</a>".repeat(depth);

test.each([
  ["", "there is no root element (offset 0)"],
  ["<a/>b", "text stands outside the root (offset 4)"],
  ["<a/><b/>", "a second element follows the root (offset 4)"],
  ["<>", "an element without a name (offset 1)"],
  ["<a b>", "the attribute b has no = (offset 3)"],
  ["<a b=c>", "the attribute b has a value without quotes (offset 5)"],
  ["<a b='c>", "the value of the attribute b doesn't end (offset 3)"],
  ["<a b='c' ", "the text ends within the start tag <a> (offset 9)"],
  ["<a>b", "the text ends before </a> (offset 4)"],
  ["<a></b>", "<a> is closed by </b> (offset 3)"],
  ["<a></a b>", "the end tag </a> has no > (offset 3)"],
  ["<a>b]]></a>", "]]> stands in a text (offset 4)"],
  ["<a><!b></a>", "a declaration stands within an element (offset 3)"],
  ["<a><!--b--c--></a>", "-- stands in a comment (offset 8)"],
  ["<a><![CDATA[b</a>", "a CDATA section doesn't end (offset 3)"],
  ["<??><a/>", "a processing instruction without a name (offset 0)"],
  ["<a>b & c</a>", "a reference without its semicolon (offset 5)"],
  ["<a b='&nbsp;'/>", "unknown reference &nbsp; (offset 6)"],
  ["<a>&#0;</a>", "unknown reference &#0; (offset 3)"],
  ["<a>&#xD800;</a>", "unknown reference &#xD800; (offset 3)"],
  ["<a>&#X41;</a>", "unknown reference &#X41; (offset 3)"],
  [nested(1001), "elements are nested more than 1000 deep (offset 3000)"],
])("refuses %.20s", (text, message) => {
  expect(() => parseXml(text)).toThrow(message);
});

test.each(["<b/>", "<?b?>"])(
  "refuses millions of %s, which fit into a short file",
  { tags: ["long"] },
  (part) => {
    expect(() => parseXml(`<a>${part.repeat(2_500_000)}</a>`)).toThrow("more than 2500000 elements");
  },
);

test("takes as many elements as a long score has", { tags: ["long"] }, () => {
  const { root } = parseXml(`<Notes>${'<Note id="1">12345</Note>'.repeat(600_000)}</Notes>`);
  expect(root.children).toHaveLength(600_000);
});

test("elements nest a thousand deep", () => {
  expect(serializeXml(parseXml(nested(1000)))).toBe(nested(1000));
});

describe("new text", () => {
  const text = `<"Don't" & go>\t\r\n🎸`;

  test("reads back as it was typed", () => {
    expect(elementText(parseXml(`<a>${encodeXmlText(text)}</a>`).root)).toBe(text);
    const value = encodeXmlAttributeValue(text);
    expect(value).not.toMatch(/["'\t\r\n]/);
    expect(decodeXmlEntities(value)).toBe(text);
  });

  test("loses the characters that XML forbids", () => {
    expect(encodeXmlText("a\u000bb\u0000c\ud83cd\uffff")).toBe("abcd");
  });
});
