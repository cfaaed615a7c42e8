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
  ["", "ルート要素が存在しない (offset 0)"],
  ["<a/>b", "ルート要素の外に非空白テキストがある (offset 4)"],
  ["<a/><b/>", "ルート要素の後に 2 つ目の要素がある (offset 4)"],
  ["<>", "要素名が空 (offset 1)"],
  ["<a b>", "属性 b に = が無い (offset 3)"],
  ["<a b=c>", "属性 b の値が引用符で始まらない (offset 5)"],
  ["<a b='c>", "属性 b の引用符が閉じない (offset 3)"],
  ["<a b='c' ", "<a> の開始タグの途中で入力が終わった (offset 9)"],
  ["<a>b", "</a> が現れる前に入力が終わった (offset 4)"],
  ["<a></b>", "終了タグ不一致: <a> に対して </b> (offset 3)"],
  ["<a></a b>", "終了タグ </a> が > で閉じない (offset 3)"],
  ["<a>b]]></a>", "テキストに ]]> は置けない (offset 4)"],
  ["<a><!b></a>", "要素内容に <! 構文は置けない (offset 3)"],
  ["<a><!--b--c--></a>", "コメント内に -- は置けない (offset 8)"],
  ["<a><![CDATA[b</a>", "CDATA が ]]> で閉じない (offset 3)"],
  ["<??><a/>", "処理命令にターゲット名が無い (offset 0)"],
  ["<a>b & c</a>", "実体参照が ; で閉じない (offset 5)"],
  ["<a b='&nbsp;'/>", "未知の実体参照 &nbsp; (offset 6)"],
  ["<a>&#0;</a>", "未知の実体参照 &#0; (offset 3)"],
  ["<a>&#xD800;</a>", "未知の実体参照 &#xD800; (offset 3)"],
  ["<a>&#X41;</a>", "未知の実体参照 &#X41; (offset 3)"],
  [nested(1001), "要素のネストが深すぎる(上限 1000) (offset 3000)"],
])("refuses %.20s", (text, message) => {
  expect(() => parseXml(text)).toThrow(message);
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
