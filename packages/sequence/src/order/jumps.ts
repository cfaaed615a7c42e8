import type { Direction, MasterBarModel } from "@quavrelle/model";

/** What happens after a D.C. or D.S.: how playing goes on until its end. */
type Course = "toEnd" | "toCoda" | "toDoubleCoda" | "toFine";

/** Where a D.C. or D.S. leads, and the course from there. */
interface Return {
  readonly direction: Direction;
  readonly sign: "segno" | "segnoSegno" | null;
  readonly course: Course;
}

/** In the order in which the directions of one bar are tried. */
const RETURNS: readonly Return[] = [
  { direction: "daCapo", sign: null, course: "toEnd" },
  { direction: "daCapoAlCoda", sign: null, course: "toCoda" },
  { direction: "daCapoAlDoubleCoda", sign: null, course: "toDoubleCoda" },
  { direction: "daCapoAlFine", sign: null, course: "toFine" },
  { direction: "dalSegno", sign: "segno", course: "toEnd" },
  { direction: "dalSegnoAlCoda", sign: "segno", course: "toCoda" },
  { direction: "dalSegnoAlDoubleCoda", sign: "segno", course: "toDoubleCoda" },
  { direction: "dalSegnoAlFine", sign: "segno", course: "toFine" },
  { direction: "dalSegnoSegno", sign: "segnoSegno", course: "toEnd" },
  { direction: "dalSegnoSegnoAlCoda", sign: "segnoSegno", course: "toCoda" },
  { direction: "dalSegnoSegnoAlDoubleCoda", sign: "segnoSegno", course: "toDoubleCoda" },
  { direction: "dalSegnoSegnoAlFine", sign: "segnoSegno", course: "toFine" },
];

const CODAS = {
  toCoda: { direction: "daCoda", sign: "coda" },
  toDoubleCoda: { direction: "daDoubleCoda", sign: "doubleCoda" },
} as const;

export interface Jump {
  readonly barIndex: number;
  /** After a D.C. or D.S. the repeats are played again in full. */
  readonly resetsRepeats: boolean;
}

/**
 * Follows D.C., D.S., To Coda and Fine through a song. Each is followed once at most, and none whose sign is
 * missing.
 */
export class Jumps {
  readonly #masterBars: readonly MasterBarModel[];
  readonly #taken = new Set<string>();
  #course: Course | null = null;

  constructor(masterBars: readonly MasterBarModel[]) {
    this.#masterBars = masterBars;
  }

  /** Where playing goes on after a bar that was played; null when its directions lead nowhere. */
  after(barIndex: number, isRepeating: boolean): Jump | null {
    if (!this.#masterBars[barIndex]?.directions?.length) return null;
    switch (this.#course) {
      case null:
        return isRepeating ? null : this.#return(barIndex);
      case "toCoda":
      case "toDoubleCoda": {
        const { direction, sign } = CODAS[this.#course];
        const target = this.#has(barIndex, direction) ? this.#findAhead(sign, barIndex) : undefined;
        if (target === undefined) return null;
        this.#course = null;
        return this.#take(barIndex, direction, { barIndex: target, resetsRepeats: false });
      }
      case "toFine":
        return this.#has(barIndex, "fine")
          ? { barIndex: this.#masterBars.length, resetsRepeats: false }
          : null;
      case "toEnd":
        return null;
    }
  }

  #return(barIndex: number): Jump | null {
    for (const { direction, sign, course } of RETURNS) {
      if (!this.#has(barIndex, direction)) continue;
      const target = sign ? this.#findBehind(sign, barIndex) : 0;
      if (target === undefined) continue;
      this.#course = course;
      return this.#take(barIndex, direction, { barIndex: target, resetsRepeats: true });
    }
    return null;
  }

  #has(barIndex: number, direction: Direction): boolean {
    const isWritten = this.#masterBars[barIndex]?.directions?.includes(direction) === true;
    return isWritten && !this.#taken.has(`${barIndex}:${direction}`);
  }

  #take(barIndex: number, direction: Direction, jump: Jump): Jump {
    this.#taken.add(`${barIndex}:${direction}`);
    return jump;
  }

  #barsWith(sign: Direction): readonly number[] {
    return this.#masterBars.flatMap(({ directions }, index) => (directions?.includes(sign) ? [index] : []));
  }

  /** The nearest bar with the sign from here back; failing that, the nearest one ahead. */
  #findBehind(sign: Direction, from: number): number | undefined {
    const bars = this.#barsWith(sign);
    return bars.findLast((index) => index <= from) ?? bars[0];
  }

  /** The nearest bar with the sign from here on; failing that, the nearest one behind. */
  #findAhead(sign: Direction, from: number): number | undefined {
    const bars = this.#barsWith(sign);
    return bars.find((index) => index >= from) ?? bars.at(-1);
  }
}
