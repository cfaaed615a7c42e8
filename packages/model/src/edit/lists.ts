/** A copy with the entry at the index replaced; a plain copy when there is none. */
export function replaceAt<Item>(list: readonly Item[], index: number, value: Item): readonly Item[] {
  return list.map((item, at) => (at === index ? value : item));
}

/** A copy without the entry at the index. */
export function removeAt<Item>(list: readonly Item[], index: number): readonly Item[] {
  return list.filter((_, at) => at !== index);
}

/** A copy with the value before the index, or at the end when the index is the length or more. */
export function insertAt<Item>(list: readonly Item[], index: number, value: Item): readonly Item[] {
  return [...list.slice(0, index), value, ...list.slice(index)];
}

/** Whether both hold the same entries in the same order, or neither is there. */
export const isSameList = <Item>(a: readonly Item[] | undefined, b: readonly Item[] | undefined): boolean =>
  a === b || (a?.length === b?.length && a?.every((item, at) => item === b?.[at]) === true);
