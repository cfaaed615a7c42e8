/** Where the lowest point lies, between two entries, when a parabola runs through this one and its neighbours. */
export function interpolateMinimum(values: ArrayLike<number>, index: number): number {
  const before = values[index - 1]!;
  const here = values[index]!;
  const after = values[index + 1]!;
  const bend = before - 2 * here + after;
  return bend > 0 ? index + (before - after) / (2 * bend) : index;
}
