/*
 * Checks that scrolling to a beat uncovers the digits on the outermost strings, which reach beyond
 * their lines.
 */
import { defaultEngraveOptions, engrave } from "@quavrelle/engrave";
import { at, song } from "@quavrelle/model/testing";
import { expect, test } from "vitest";
import { cursorRect } from "./address-geometry.ts";
import { scrollPositionToShow } from "./scroll-to-show.ts";

test.each([1, 6])("a digit on string %d is shown whole when its line is the last thing in view", (string) => {
  const { document } = engrave(song("q@1:3,6:3 q h | w"), defaultEngraveOptions({ width: 700 }));
  const place = { ...at(0), string };
  const digit = cursorRect(document, place)!;
  const line = digit.y + digit.height / 2;
  const height = 120;
  // The view starts at the digit's middle for string 1 and ends there for string 6, so half of it
  // is hidden either way.
  const top = scrollPositionToShow(document, place, {
    x: 0,
    y: string === 1 ? line : line - height,
    width: 700,
    height,
  })!.top;
  expect(digit.y).toBeGreaterThanOrEqual(top);
  expect(digit.y + digit.height).toBeLessThanOrEqual(top + height);
});
