/**
 * The first index from `from` on whose element passes `test`, or the list's length.
 * Along the list the test must fail first and then hold.
 */
export function lowerBound<T>(list: readonly T[], test: (element: T) => boolean, from = 0): number {
  let low = from;
  let high = list.length;
  while (low < high) {
    const middle = (low + high) >>> 1;
    if (test(list[middle]!)) high = middle;
    else low = middle + 1;
  }
  return low;
}
