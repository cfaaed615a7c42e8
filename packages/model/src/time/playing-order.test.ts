import { expect, test } from "vitest";
import type { Direction, MasterBarModel } from "../records/master-bar.ts";
import { playingOrder } from "./playing-order.ts";

/** "|:A 1.B:| 2.C(coda)" is three bars: a repeated passage with two endings, and a sign. ":3|" plays it thrice. */
const barsOf = (text: string): readonly MasterBarModel[] =>
  text.split(" ").map((bar): MasterBarModel => {
    const [, start, endings, directions, end] =
      /^(\|:)?([\d,]+\.)?[A-Z](?:\(([a-zA-Z,]+)\))?(:\d*\|)?$/.exec(bar) ?? [];
    return {
      ...(start && { repeatStart: true }),
      ...(endings && { alternateEndings: endings.slice(0, -1).split(",").map(Number) }),
      ...(directions && { directions: directions.split(",") as Direction[] }),
      ...(end && { repeatEnd: { count: Number(end.slice(1, -1) || 2) } }),
    };
  });

function played(text: string): string {
  const letters = text.split(" ").map((bar) => /[A-Z](?=\(|:|$)/.exec(bar)?.[0]);
  return playingOrder(barsOf(text))
    .bars.map((barIndex) => letters[barIndex])
    .join("");
}

test.each([
  ["|:A B:|", "ABAB"],
  ["A B:3|", "ABABAB"],
  ["|:A B:1| C", "ABC"],
  ["|:A B:| C:|", "ABABCABABC"],
  ["|:A |:B C:| D:|", "ABCBCDABCBCD"],
  ["A:| |:B |:C D:| E:| F", "AABCDCDEBCDCDEF"],

  ["|:A 1.B:| 2.C", "ABAC"],
  ["|:A 1.B B:| 2.C D", "ABBACD"],
  ["|:A 1,2.B:3| 3.C", "ABABAC"],
  ["|:A 1,2.B:| 3.C", "ABABAC"],
  ["|:A 1.B:| 2.C:| 3.D", "ABACAD"],
  ["|:A 1.B:| C", "ABAC"],
  ["|:A 1,3.B 2.C D:4| E", "ABACDABE"],
  ["|:A 1,3.B 2.C D:| E", "ABACDABE"],
  ["A:| B 1.C:| 2.D", "AABCAABD"],
  ["|:A 1.B:| 2.C:| 3.D:| 4.E F", "ABACADAEF"],
  ["|:A |:B 1.C:| 2.D E:| F", "ABCBDEABCBDEF"],
  ["|:A |:B C:| 1.D:| 2.E", "ABCBCDABCBCE"],

  ["A B(fine) C(daCapoAlFine) D", "ABCAB"],
  ["A(segno) B(daCoda) C(dalSegnoAlCoda) D(coda)", "ABCABD"],
  ["A(segno) B(daCoda) C(dalSegnoAlCoda) D(coda) E(daCapo)", "ABCABDEABCDE"],
  ["|:A B(daCapo):|", "ABABABAB"],
  ["A B(dalSegno) C", "ABC"],
  ["A B(segno) C(daCapo,dalSegno)", "ABCABC"],
  ["A(daCoda) B(daCapoAlCoda) |:C(coda) 1.D:| 2.E", "ABACDCE"],
  ["|:A B(segno) 1.C:| 2.D(dalSegno) E", "ABCABDBDE"],
])("%s is played %s", (text, order) => expect(played(text)).toBe(order));

test("a song that would not end within reason is known by that", () => {
  const text = `${"|:A ".repeat(4)}${"B:100| ".repeat(4)}`.trim();
  expect(playingOrder(barsOf(text)).isEndless).toBe(true);
});
