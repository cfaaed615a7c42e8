import type { PianoRange, PianoRangeKey } from "./piano-range.ts";

export const WHITE_KEY_WIDTH = 36;
const BLACK_KEY_WIDTH = 22;

export interface PlacedKey {
  readonly key: PianoRangeKey;
  readonly x: number;
}

/** White keys side by side; each black key in the middle of the boundary where it falls. */
export function layoutKeys({ keys }: Pick<PianoRange, "keys">): {
  readonly whites: readonly PlacedKey[];
  readonly blacks: readonly PlacedKey[];
} {
  const whites: PlacedKey[] = [];
  const blacks: PlacedKey[] = [];
  for (const key of keys) {
    const x = whites.length * WHITE_KEY_WIDTH;
    if (key.isBlack) blacks.push({ key, x: x - BLACK_KEY_WIDTH / 2 });
    else whites.push({ key, x });
  }
  return { whites, blacks };
}
