import { song, withFields } from "@quavrelle/model/testing";
import { expect, test } from "vitest";
import { drawn, measuredBars } from "../testing.ts";

const textsOf = (notation: string, fields: Readonly<Record<string, unknown>> = {}) =>
  drawn(withFields(song(notation), fields)).flatMap((item) =>
    item.kind === "text" && (item.role === "barNumber" || item.text.startsWith("x")) ? item.text : [],
  );

test("bars are numbered, all or the first of each system, unless one says otherwise", () => {
  expect(textsOf("w | w | w")).toEqual(["1", "2", "3"]);
  expect(textsOf("w | w | w", { barNumberDisplay: "firstOfSystem" })).toEqual(["1"]);
  expect(textsOf("w | +barNumberDisplay=hide w | w")).toEqual(["1", "3"]);
});

test("a passage says how often it is played when that is more than twice", () => {
  const hidden = { barNumberDisplay: "hide" };
  expect(textsOf("piano: : w : | : w :3", hidden)).toEqual(["x3"]);
  const [twice, thrice] = measuredBars(withFields(song("piano: : w : | : w :3"), hidden), "standard");
  expect([twice!.verticalExtent.above[1], thrice!.verticalExtent.above[1]]).toEqual([0, 1.7]);
});
