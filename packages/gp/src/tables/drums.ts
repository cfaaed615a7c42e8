import type { Words } from "./words.ts";

/** Names of symbols, which the song has with a capital letter. Others mean nothing in a file. */
function symbols(...names: readonly string[]): Words<string> {
  const known = new Set(names);
  return {
    read: (name) => (name && known.has(name) ? name.charAt(0).toUpperCase() + name.slice(1) : undefined),
    write: (name) => name.charAt(0).toLowerCase() + name.slice(1),
  };
}

/** What a drum kit may use. */
export const NOTE_HEADS = symbols(
  "noteheadDoubleWholeSquare",
  "noteheadDoubleWhole",
  "noteheadWhole",
  "noteheadHalf",
  "noteheadBlack",
  "noteheadNull",
  "noteheadXOrnate",
  "noteheadTriangleUpWhole",
  "noteheadTriangleUpHalf",
  "noteheadTriangleUpBlack",
  "noteheadDiamondBlackWide",
  "noteheadDiamondWhite",
  "noteheadDiamondWhiteWide",
  "noteheadCircleX",
  "noteheadXWhole",
  "noteheadXHalf",
  "noteheadXBlack",
  "noteheadParenthesis",
  "noteheadSlashedBlack2",
  "noteheadCircleSlash",
  "noteheadHeavyX",
  "noteheadHeavyXHat",
);

export const TECHNIQUE_SYMBOLS = symbols(
  "pictEdgeOfCymbal",
  "articStaccatoAbove",
  "noteheadParenthesis",
  "stringsUpBow",
  "stringsDownBow",
  "guitarGolpe",
);

export const TECHNIQUE_PLACEMENTS: ReadonlySet<string> = new Set(["outside", "inside", "above", "below"]);

/**
 * Older files name a drum by its element and one of three variations: for each element the ids of the
 * articulations meant.
 */
const ELEMENT_VARIATIONS: readonly (readonly [number, number, number])[] = [
  [36, 36, 36],
  [38, 91, 37],
  [99, 100, 99],
  [56, 100, 56],
  [102, 103, 102],
  [43, 43, 43],
  [45, 45, 45],
  [47, 47, 47],
  [48, 48, 48],
  [50, 50, 50],
  [42, 92, 46],
  [44, 44, 44],
  [57, 98, 57],
  [49, 97, 49],
  [55, 95, 55],
  [51, 93, 53],
  [52, 96, 52],
];

const SNARE = 38;

/** The id of a drum named by element and variation; −1 when either is below 0. */
export function elementArticulation(element: number, variation: number): number {
  if (element < 0 || variation < 0) return -1;
  const variations = ELEMENT_VARIATIONS[element];
  return variations ? (variations[variation] ?? variations[0]) : SNARE;
}

/** The General MIDI drums that play the articulations which General MIDI lacks. */
const OUTPUTS: ReadonlyMap<number, number> = new Map([
  [29, 59],
  [30, 49],
  [31, 40],
  [33, 37],
  [34, 38],
  [83, 53],
  [84, 53],
  [91, 38],
  [92, 46],
  [93, 51],
  [94, 51],
  [95, 55],
  [96, 52],
  [97, 49],
  [98, 57],
  [99, 56],
  [100, 56],
  [101, 56],
  [102, 56],
  [103, 56],
  [104, 60],
  [105, 60],
  [106, 61],
  [107, 61],
  [108, 64],
  [109, 64],
  [110, 63],
  [111, 54],
  [112, 54],
  [113, 54],
  [114, 43],
  [115, 49],
  [116, 49],
  [117, 69],
  [118, 70],
  [119, 70],
  [120, 70],
  [122, 82],
  [123, 53],
  [124, 62],
  [125, 62],
  [126, 59],
  [127, 59],
]);

/** What an articulation plays when the file doesn't say. Every id not listed is a drum of its own. */
export const defaultPercussionOutput = (id: number): number => OUTPUTS.get(id) ?? id;
