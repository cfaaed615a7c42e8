import type { Direction, MasterBarModel } from "../records/master-bar.ts";
import { remember } from "../values.ts";

/** The bars of a song as they are played, one after the other: with repeats, endings and jumps. */
interface PlayingOrder {
  readonly bars: readonly number[];
  /** Its repeats and jumps lead through more bars than anybody would play: these are the first ones. */
  readonly isEndless: boolean;
}

/** More is taken for a song that never ends. */
const MAX_BARS = 100_000;

export const playingOrder = remember((masterBars: readonly MasterBarModel[]): PlayingOrder => {
  const groups = buildRepeatGroups(masterBars);
  const jumps = new Jumps(masterBars);
  const frames = new Map<RepeatGroup, RepeatFrame>();
  const bars: number[] = [];
  let barIndex = 0;
  let isRepeating = false;

  for (let step = 0; barIndex < masterBars.length; step += 1) {
    if (step === MAX_BARS) return { bars, isEndless: true };
    const { repeatEnd, alternateEndings } = masterBars[barIndex]!;
    const group = groups[barIndex]!;
    // A passage that is entered anew, also from an outer repeat or a jump, starts with its first ending.
    if (barIndex === group.opening && !isRepeating) frames.set(group, new RepeatFrame(group));
    isRepeating = false;

    const frame = frames.get(group);
    const isPlayed = !frame || frame.plays(barIndex, alternateEndings);
    if (isPlayed) bars.push(barIndex);

    isRepeating = repeatEnd !== undefined && frame?.repeats(barIndex, repeatEnd.count, isPlayed) === true;
    const jump = isPlayed ? jumps.after(barIndex, isRepeating) : null;
    if (jump) {
      isRepeating = false;
      if (jump.resetsRepeats) frames.clear();
      barIndex = jump.barIndex;
      const target = groups[barIndex];
      // Entered in its middle, a passage with endings goes on to its last one, or to that of the bar itself.
      if (target?.endings.length && !frames.has(target)) {
        const ending = masterBars[barIndex]?.alternateEndings?.[0] ?? target.endings.length;
        frames.set(target, new RepeatFrame(target, ending));
      }
    } else if (isRepeating) {
      frame!.goBack(barIndex);
      barIndex = group.opening;
    } else barIndex += 1;
  }
  return { bars, isEndless: false };
});

/**
 * The bar from which the music leads into each one, for what is written once and played several times: the bar that stands
 * before it, unless none of the times come from there. Bars that are never played follow each other as they are written.
 */
export const leadingBars = remember((masterBars: readonly MasterBarModel[]): readonly number[] => {
  const leading: number[] = [];
  let before = -1;
  for (const barIndex of playingOrder(masterBars).bars) {
    if (before === barIndex - 1) leading[barIndex] = before;
    else leading[barIndex] ??= before;
    before = barIndex;
  }
  return masterBars.map((_, barIndex) => leading[barIndex] ?? barIndex - 1);
});

/** The bars to which only repeats and jumps lead, each with the one that it is led to from. */
export const jumpsOf = remember((masterBars: readonly MasterBarModel[]) =>
  leadingBars(masterBars).flatMap((from, to) => (from === to - 1 ? [] : [{ from, to }])),
);

/** A repeated passage: from its opening bar on, with one or more closing signs that lead back there. */
interface RepeatGroup {
  readonly opening: number;
  /** The bars with its closing signs, ascending; empty when nothing repeats. */
  readonly closings: readonly number[];
  /** The last bar marked with each of its endings, the first ending first; empty when it has none. */
  readonly endings: readonly number[];
}

interface OpenGroup extends RepeatGroup {
  readonly closings: number[];
  readonly endings: number[];
}

/**
 * The passage that each bar belongs to. Bars go on in a passage after its closing sign, since its last ending
 * and further closing signs follow there; but an inner passage ends at its sign, or after the endings that
 * follow it and go on counting.
 */
function buildRepeatGroups(masterBars: readonly MasterBarModel[]): readonly RepeatGroup[] {
  const newGroup = (opening: number): OpenGroup => ({ opening, closings: [], endings: [] });
  /** Those with an opening sign, outermost first. */
  const open: OpenGroup[] = [];
  let current = newGroup(0);
  /** An inner passage that was closed in the bar before. */
  let justClosed: OpenGroup | null = null;

  return masterBars.map(({ repeatStart, repeatEnd, alternateEndings = [] }, barIndex) => {
    if (repeatStart) {
      if (open.at(-1)?.closings.length) open.pop();
      current = newGroup(barIndex);
      open.push(current);
      justClosed = null;
    }
    const [firstEnding = 0] = alternateEndings;
    const goesOn = justClosed !== null && goesOnCounting(justClosed, firstEnding);
    const group: OpenGroup = goesOn ? justClosed! : current;
    for (const ending of alternateEndings) group.endings[ending - 1] = barIndex;
    if (!goesOn) justClosed = null;

    if (repeatEnd) {
      group.closings.push(barIndex);
      if (group === current && open.length > 1) {
        justClosed = open.pop()!;
        current = open.at(-1)!;
      }
    }
    return group;
  });
}

const goesOnCounting = ({ endings }: RepeatGroup, ending: number): boolean =>
  endings.length > 0 && ending > endings.length;

/** A repeated passage while it is played. */
class RepeatFrame {
  readonly #group: RepeatGroup;
  /** How often each closing sign led back. */
  readonly #returns: number[];
  /** How often endings led back. */
  #pass: number;
  /** The endings that the bars now belong to: up to the next sign, unmarked bars stay in those before them. */
  #endings: readonly number[] = [];

  /** With an ending, a jump led into the middle of the passage: it goes on with that one, and not back. */
  constructor(group: RepeatGroup, ending?: number) {
    this.#group = group;
    this.#returns = group.closings.map(() => (ending ? Number.POSITIVE_INFINITY : 0));
    this.#pass = (ending ?? 1) - 1;
  }

  /** Whether the bar is played this time. The bars behind the last closing sign always are. */
  plays(barIndex: number, ownEndings: readonly number[] = []): boolean {
    const { closings } = this.#group;
    if (ownEndings.length > 0 || closings.includes(barIndex - 1)) this.#endings = ownEndings;
    const isBehind = barIndex > (closings.at(-1) ?? -1);
    return isBehind || this.#endings.length === 0 || this.#endings.includes(this.#pass + 1);
  }

  /** Whether the bar's closing sign, for `count` times in all, leads back once more. */
  repeats(barIndex: number, count: number, isPlayed: boolean): boolean {
    const { closings, endings } = this.#group;
    const returns = this.#returns[closings.indexOf(barIndex)];
    if (returns === undefined) return false;
    if (this.#endings.length === 0) return returns + 1 < count;
    // Every ending has its turn, also where the sign counts fewer.
    if (returns + 1 >= Math.max(count, endings.length)) return false;
    // That of a bar left out does so too, unless this time's ending is still to come.
    if (!isPlayed && endings[this.#pass]! > barIndex) return false;
    // The last time may have no ending of its own: then only the count tells of it.
    return this.#pass + 1 < (isPlayed ? Math.max(endings.length, count) : endings.length);
  }

  /** Back to the opening bar. The closing signs before this one count anew. */
  goBack(barIndex: number): void {
    const closing = this.#group.closings.indexOf(barIndex);
    this.#returns[closing]! += 1;
    this.#returns.fill(0, 0, closing);
    if (this.#endings.length > 0) this.#pass += 1;
    this.#endings = [];
  }
}

interface Jump {
  readonly barIndex: number;
  /** After a D.C. or D.S. the repeats are played again in full. */
  readonly resetsRepeats: boolean;
}

/**
 * Follows D.C., D.S., To Coda and Fine through a song. Each is followed once at most, and none whose sign is
 * missing.
 */
class Jumps {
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
