import type { RepeatGroup } from "./repeat-groups.ts";

/** A repeated passage while it is played. */
export class RepeatFrame {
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
    if (returns === undefined || returns + 1 >= count) return false;
    if (this.#endings.length === 0) return true;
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
