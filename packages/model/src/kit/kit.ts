import type { PercussionArticulation } from "../records/articulation.ts";

/** A line of a kit table, its entries in the order of the articulation's fields. */
type ArticulationRow = readonly [
  id: number,
  elementType: string,
  staffLine: number,
  outputMidiNumber: number,
  noteHeadDefault: string,
  noteHeadHalf: string,
  noteHeadWhole: string,
  techniqueSymbol?: string,
  techniqueSymbolPlacement?: string,
];

export function toArticulation(row: ArticulationRow): PercussionArticulation {
  const [id, elementType, staffLine, outputMidiNumber, noteHeadDefault, noteHeadHalf, noteHeadWhole] = row;
  const [, , , , , , , techniqueSymbol, techniqueSymbolPlacement] = row;
  return {
    id,
    elementType,
    staffLine,
    outputMidiNumber,
    noteHeadDefault,
    noteHeadHalf,
    noteHeadWhole,
    ...(techniqueSymbol && { techniqueSymbol }),
    ...(techniqueSymbolPlacement && techniqueSymbolPlacement !== "inside" && { techniqueSymbolPlacement }),
  };
}

/* Heads for short, half and whole notes. */
const ROUND = ["NoteheadBlack", "NoteheadHalf", "NoteheadWhole"] as const;
const CROSS = ["NoteheadXBlack", "NoteheadXHalf", "NoteheadXWhole"] as const;
const TRIANGLE = ["NoteheadTriangleUpBlack", "NoteheadTriangleUpHalf", "NoteheadTriangleUpWhole"] as const;
const HEAVY_CROSS = ["NoteheadHeavyX", "NoteheadHeavyX", "NoteheadHeavyX"] as const;
const HAT_CROSS = ["NoteheadHeavyXHat", "NoteheadHeavyXHat", "NoteheadHeavyXHat"] as const;
const CIRCLED_CROSS = ["NoteheadCircleX", "NoteheadCircleX", "NoteheadCircleX"] as const;
const SLASHED = ["NoteheadSlashedBlack2", "NoteheadSlashedBlack2", "NoteheadSlashedBlack2"] as const;

/** The short, closed or muted way to hit a drum that also rings. */
const SHORT = ["ArticStaccatoAbove", "above"] as const;

/*
 * The General MIDI drums, each with its own number as id. The drum set stands where drummers read it:
 * kick in the bottom space, snare in the third, toms falling, cymbals as crosses at the top. No two drums
 * look the same. Staff lines count half gaps downwards from the top line.
 */
const ROWS: readonly ArticulationRow[] = [
  [35, "Acoustic Kick Drum", 8, 35, ...ROUND],
  [36, "Kick Drum", 7, 36, ...ROUND],
  [37, "Sticks", 3, 37, ...CROSS],
  [38, "Snare", 3, 38, ...ROUND],
  [39, "Hand Clap", 3, 39, ...TRIANGLE],
  [40, "Electric Snare", 3, 40, ...SLASHED],
  [41, "Very Low Floor Tom", 6, 41, ...ROUND],
  [42, "Charley", -1, 42, ...CROSS],
  [43, "Tom Very Low", 5, 43, ...ROUND],
  [44, "Charley", 9, 44, ...CROSS],
  [45, "Tom Low", 4, 45, ...ROUND],
  [46, "Charley", -1, 46, ...CIRCLED_CROSS],
  [47, "Tom Medium", 2, 47, ...ROUND],
  [48, "Tom High", 1, 48, ...ROUND],
  [49, "Crash High", -2, 49, ...CROSS],
  [50, "Tom Very High", 0, 50, ...ROUND],
  [51, "Ride", 0, 51, ...CROSS],
  [52, "China", -3, 52, ...HAT_CROSS],
  [53, "Ride", 0, 53, ...CIRCLED_CROSS],
  [54, "Tambourine", 2, 54, ...CROSS],
  [55, "Splash", -4, 55, ...CROSS],
  [56, "Cowbell Medium", 1, 56, ...HEAVY_CROSS],
  [57, "Crash Medium", -3, 57, ...CROSS],
  [58, "Vibraslap", 4, 58, ...CROSS],
  [59, "Ride Cymbal 2", 1, 59, ...CROSS],
  [60, "Bongo High", 1, 60, ...TRIANGLE],
  [61, "Bongo Low", 2, 61, ...TRIANGLE],
  [62, "Conga High", 4, 62, ...TRIANGLE, ...SHORT],
  [63, "Conga High", 4, 63, ...TRIANGLE],
  [64, "Conga Low", 5, 64, ...TRIANGLE],
  [65, "Timbale High", -1, 65, ...TRIANGLE],
  [66, "Timbale Low", 0, 66, ...TRIANGLE],
  [67, "Agogo High", -3, 67, ...TRIANGLE],
  [68, "Agogo Low", -2, 68, ...TRIANGLE],
  [69, "Cabasa", 5, 69, ...CROSS],
  [70, "Left Maraca", 6, 70, ...CROSS],
  [71, "Whistle High", -5, 71, ...TRIANGLE],
  [72, "Whistle Low", 10, 72, ...TRIANGLE],
  [73, "Guiro", 7, 73, ...CROSS, ...SHORT],
  [74, "Guiro", 7, 74, ...CROSS],
  [75, "Claves", 8, 75, ...CROSS],
  [76, "Woodblock High", 6, 76, ...TRIANGLE],
  [77, "Woodblock Low", 7, 77, ...TRIANGLE],
  [78, "Cuica", 8, 78, ...TRIANGLE, ...SHORT],
  [79, "Cuica", 8, 79, ...TRIANGLE],
  [80, "Triangle", -4, 80, ...TRIANGLE, ...SHORT],
  [81, "Triangle", -4, 81, ...TRIANGLE],
];

/** The kit of new drum tracks. */
export const DEFAULT_PERCUSSION_ARTICULATIONS: readonly PercussionArticulation[] = ROWS.map(toArticulation);

/** Where the default kit has the articulation, or −1. The last entry wins. */
export const defaultArticulationIndexForId = (id: number): number =>
  DEFAULT_PERCUSSION_ARTICULATIONS.findLastIndex((articulation) => articulation.id === id);
