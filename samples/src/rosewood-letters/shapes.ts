import type { Chord } from "@quavrelle/model";
import { chordName as chordDiagram, type Position, positions } from "../writing/index.ts";

/** A way to hold a chord, from the lowest string up. */
export interface ChordShape {
  readonly name: string;
  readonly plucks: readonly Position[];
}

/** Each is named for its chord and the fret where the hand stands. */
export const SHAPES = {
  emaj9Open: {
    name: "Emaj9",
    plucks: positions("6/0 4/1 3/1 2/0 1/2"),
  },
  emaj9At7: {
    name: "Emaj9",
    plucks: positions("5/7 4/6 3/8 2/7"),
  },
  csm9At9: {
    name: "C#m9",
    plucks: positions("6/9 4/9 3/9 2/9 1/11"),
  },
  amaj9At5: {
    name: "Amaj9",
    plucks: positions("6/5 4/6 3/6 2/5 1/7"),
  },
  b11At7: {
    name: "B11",
    plucks: positions("6/7 4/7 3/6 2/5"),
  },
  gsm7At11: {
    name: "G#m7",
    plucks: positions("5/11 3/11 2/12 1/11"),
  },
  cs9At9: {
    name: "C#9",
    plucks: positions("6/9 4/9 3/10 2/9 1/11"),
  },
  fsm11At7: {
    name: "F#m11",
    plucks: positions("5/9 4/7 3/9 2/9 1/7"),
  },
  am6Open: {
    name: "Am6",
    plucks: positions("5/0 4/2 3/2 2/1 1/2"),
  },
  gs7At4: {
    name: "G#7",
    plucks: positions("6/4 4/4 3/5 2/4"),
  },
} as const satisfies Record<string, ChordShape>;

const STRINGS = [1, 2, 3, 4, 5, 6];
/** A diagram shows so many frets from the nut. */
const NUT_FRETS = 5;

/** The diagram of a shape; high up the neck it starts at the lowest fret held. */
export function chordOf({ name, plucks }: ChordShape): Chord {
  const frets = STRINGS.map((string) => plucks.find(([own]) => own === string)?.[1] ?? -1);
  const held = frets.filter((fret) => fret > 0);
  return Math.max(...held) <= NUT_FRETS
    ? chordDiagram(name, frets)
    : chordDiagram(name, frets, Math.min(...held));
}

/** A chord by its name alone, for voicings that belong to one place. */
export const chordName = (name: string): Chord => ({ name, showDiagram: false, showFingering: false });
