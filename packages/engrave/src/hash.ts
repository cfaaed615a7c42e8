/**
 * A fast 64-bit hash of numbers and texts, kept in two 32-bit words. It tells drawings and drum kits apart; it
 * protects nothing.
 */
export class Hash {
  private h1 = 3735928559 | 0;
  private h2 = 1103547991 | 0;

  /** Mixes a 32-bit word in. */
  word(word: number): void {
    const a = Math.imul(this.h1 ^ word, 2654435761);
    this.h1 = (a << 13) | (a >>> 19);
    const b = Math.imul(this.h2 ^ word, 1597334677);
    this.h2 = (b << 17) | (b >>> 15);
  }

  text(text: string): void {
    this.word(text.length);
    for (let index = 0; index < text.length; index += 1) this.word(text.charCodeAt(index));
  }

  /** Mixes a number in, rounded to 1/10000. */
  number(value: number): void {
    // Adding 0 turns −0 into 0.
    DOUBLE[0] = Math.floor(value * 10000 + 0.5) / 10000 + 0;
    this.word(WORDS[LOW_WORD]!);
    this.word(WORDS[1 - LOW_WORD]!);
  }

  /** Mixes in all that went into another hash. */
  hash(other: Hash): void {
    this.word(other.h1);
    this.word(other.h2);
  }

  /** The two words as they stand. */
  state(): string[] {
    return [this.h1, this.h2].map((word) => (word >>> 0).toString(36));
  }

  /** The hash of all that was mixed in. */
  digest(): string {
    const { h1, h2 } = this;
    const a = Math.imul(h1 ^ (h1 >>> 16), 2246822507) ^ Math.imul(h2 ^ (h2 >>> 13), 3266489909);
    const b = Math.imul(h2 ^ (h2 >>> 16), 2246822507) ^ Math.imul(h1 ^ (h1 >>> 13), 3266489909);
    return (a >>> 0).toString(36) + (b >>> 0).toString(36);
  }
}

const DOUBLE = new Float64Array(1);
const WORDS = new Int32Array(DOUBLE.buffer);
DOUBLE[0] = 1;
/** Which of the two words of a double is the low-order one on this machine. */
const LOW_WORD = WORDS[0] === 0 ? 0 : 1;
