/*
 * Checks that signs and labels which belong to neighbouring beats keep apart when the notes alone
 * would leave them too little room.
 */
import { song, withFields } from "@quavrelle/model/testing";
import { glyphMetrics, type TextPrimitive } from "@quavrelle/paint";
import { expect, test } from "vitest";
import { drawn, drawnGlyphs, widthOf } from "../testing.ts";

const CROWDED = { width: 10, layoutMode: "horizontal" } as const;

test("neighbouring mordents don't join into a vibrato", () => {
  const model = song(`${"t@1:5+ornament=upperMordent ".repeat(4)} e q h`);
  const signs = drawnGlyphs(model, "ornamentShortTrill");
  const { x0, x1 } = glyphMetrics("ornamentShortTrill").bbox;
  // A glyph's x is its origin, so the bounding box is added to compare the drawn edges.
  const gaps = signs.slice(1).map((sign, index) => sign.x + x0 - (signs[index]!.x + x1));
  expect(Math.min(...gaps)).toBeGreaterThan(0.5);
});

test("the labels of neighbouring barres don't overlap", () => {
  const beats = "tracks[0].bars[0].voices[0].beats";
  const model = withFields(song("s s s s q h"), {
    [`${beats}[0].barre`]: { fret: 7, shape: "half" },
    [`${beats}[1].barre`]: { fret: 8, shape: "half" },
    [`${beats}[2].barre`]: { fret: 9 },
  });
  const labels = drawn(model, CROWDED).filter(
    (item): item is TextPrimitive => item.kind === "text" && /B [VIX]/.test(item.text),
  );
  // With fewer than two labels the loop below would compare nothing and pass.
  expect(labels).toHaveLength(3);
  for (const [index, { x, text }] of labels.slice(0, -1).entries()) {
    // Labels begin at their beats, so the distance between two starts has to exceed the width of
    // the first.
    expect(labels[index + 1]!.x - x).toBeGreaterThan(widthOf(text));
  }
});
