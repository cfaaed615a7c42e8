import type { BarModel } from "@quavrelle/model";
import { bar, eighth, half, positions, quarter, withCrescendo, withDynamics } from "../writing/index.ts";
import {
  artificialHarmonic,
  chuck,
  fromAbove,
  fromBelow,
  hammer,
  hit,
  naturalHarmonic,
  quarterToneBend,
  risingVibrato,
  roll,
  runUp,
  tappedHarmonic,
  vibrato,
  wholeToneBend,
} from "./playing.ts";
import { chordName, chordOf, SHAPES } from "./shapes.ts";

/** A second melody with longer breath, which climbs to the highest note of the piece. */
export const buildB = (): readonly BarModel[] => [
  ...withDynamics(
    [
      bar([
        hit("quarter", SHAPES.amaj9At5.plucks, { chord: chordName("Amaj9") }),
        chuck("eighth", [6, 5], 5),
        eighth([1, 9], fromBelow),
        half([1, 12], vibrato),
      ]),
      bar([
        hit("quarter", positions("5/0 3/8 2/7 1/7"), { chord: chordName("B/A") }),
        chuck("eighth", [5, 4], 7),
        eighth([1, 11], fromBelow),
        quarter([1, 14], vibrato),
        quarter([1, 11]),
      ]),
      bar([
        hit("quarter", SHAPES.gsm7At11.plucks, { chord: chordName("G#m7") }),
        chuck("eighth", [5, 4], 11),
        eighth([1, 14]),
        quarter([1, 16], risingVibrato),
        eighth([1, 14]),
        eighth([1, 11]),
      ]),
      bar([
        hit("quarter", SHAPES.csm9At9.plucks, { chord: chordOf(SHAPES.csm9At9) }),
        chuck("eighth", [6, 5], 9),
        eighth([2, 12]),
        half([1, 12], quarterToneBend),
      ]),
    ],
    "mf",
  ),
  ...withCrescendo(
    withDynamics(
      [
        bar([
          hit("quarter", SHAPES.fsm11At7.plucks, { chord: chordOf(SHAPES.fsm11At7) }),
          eighth([1, 9]),
          eighth([1, 12]),
          quarter([1, 11], vibrato),
          eighth([1, 12]),
          eighth([1, 14]),
        ]),
        bar([
          hit("quarter", positions("5/14 3/14 2/14 1/14"), { chord: chordName("B11") }),
          eighth([1, 16]),
          eighth([1, 17]),
          half([1, 19], risingVibrato),
        ]),
      ],
      "mf",
    ),
    "crescendo",
  ),
  bar([
    hit("half", [...positions("6/0 3/13 2/12"), [[1, 14], { ...wholeToneBend, ...vibrato }]], {
      dots: 1,
      chord: chordName("Emaj9"),
    }),
    quarter([2, 12]),
  ]),
  ...withDynamics(
    [bar([roll(SHAPES.gs7At4, "half"), quarter([1, 4], fromAbove), eighth([1, 2]), eighth([2, 4])])],
    "mp",
  ),
];

/** Bells over bass notes: down through chords from outside the key, and back into it. */
export const buildBridge = (): readonly BarModel[] => [
  ...withDynamics(
    [
      bar([
        hit("quarter", positions("6/9 4/9"), { chord: chordName("C#m9") }),
        quarter([3, 9], tappedHarmonic, { text: "T.H." }),
        quarter([2, 9], tappedHarmonic),
        quarter([1, 11], tappedHarmonic),
      ]),
      bar([
        quarter([5, 0], undefined, { chord: chordName("Amaj9") }),
        quarter([2, 5], artificialHarmonic, { text: "A.H." }),
        half([1, 7], artificialHarmonic),
      ]),
      bar([
        quarter([5, 3], undefined, { chord: chordName("Cmaj7#11") }),
        quarter([2, 7], naturalHarmonic([2, 7])),
        half([1, 7], naturalHarmonic([1, 7])),
      ]),
      bar([
        quarter([4, 0], undefined, { chord: chordName("D6/9") }),
        quarter([2, 7], naturalHarmonic([2, 7])),
        half([1, 12], naturalHarmonic([1, 12])),
      ]),
      bar([
        quarter([5, 7], undefined, { chord: chordName("Emaj9") }),
        quarter([4, 6], tappedHarmonic),
        quarter([3, 8], tappedHarmonic),
        quarter([2, 7], tappedHarmonic),
      ]),
    ],
    "p",
  ),
  ...withDynamics(
    [
      bar([
        hit("quarter", positions("6/9 4/9 3/9 2/9"), { chord: chordName("C#m7") }),
        chuck("eighth", [6, 5], 9),
        eighth([2, 12], fromBelow),
        quarter([1, 11], vibrato),
        quarter([2, 12]),
      ]),
      bar([
        hit("quarter", SHAPES.fsm11At7.plucks, { chord: chordName("F#m11") }),
        eighth([1, 7], hammer),
        eighth([1, 9]),
        chuck("eighth", [5, 4], 7),
        eighth([2, 10]),
        quarter([2, 9], fromAbove),
      ]),
      bar([
        roll(SHAPES.b11At7, "half"),
        chuck("eighth", [6, 5], 7),
        ...runUp([2, 7], [2, 9], [1, 7]),
        quarter([1, 9], vibrato),
      ]),
    ],
    "mp",
  ),
];
