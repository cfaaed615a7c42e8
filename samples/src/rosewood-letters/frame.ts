import type { BarModel } from "@quavrelle/model";
import { bar, half, quarter, withDynamics } from "../writing/index.ts";
import { hit, naturalHarmonic, roll } from "./playing.ts";
import { chordName, SHAPES } from "./shapes.ts";

/** Bells above the first chords. */
export const buildIntro = (): readonly BarModel[] =>
  withDynamics(
    [
      bar([
        quarter([1, 12], naturalHarmonic([1, 12]), { text: "w/ chorus" }),
        quarter([2, 12], naturalHarmonic([2, 12])),
        half([1, 7], naturalHarmonic([1, 7])),
      ]),
      bar([roll(SHAPES.emaj9Open, "whole", { fade: "volumeSwell" })]),
      bar([
        quarter([2, 7], naturalHarmonic([2, 7])),
        quarter([1, 7], naturalHarmonic([1, 7])),
        half([2, 12], naturalHarmonic([2, 12])),
      ]),
      bar([roll(SHAPES.csm9At9, "half"), roll(SHAPES.b11At7, "half")]),
    ],
    "mp",
  );

/** The bells again, and the chords, slower and softer to the end. */
export const buildOutro = (): readonly BarModel[] => [
  ...withDynamics(
    [
      bar([
        hit(
          "quarter",
          [
            [6, 0],
            [[1, 12], naturalHarmonic([1, 12])],
          ],
          { chord: chordName("Emaj9") },
        ),
        quarter([2, 12], naturalHarmonic([2, 12])),
        half([1, 7], naturalHarmonic([1, 7])),
      ]),
      bar([roll(SHAPES.csm9At9, "whole")]),
    ],
    "mp",
  ),
  ...withDynamics([bar([roll(SHAPES.amaj9At5, "half"), roll(SHAPES.am6Open, "half")])], "p"),
  ...withDynamics([bar([roll(SHAPES.emaj9Open, "whole", { fade: "fadeOut" })])], "pp"),
];
