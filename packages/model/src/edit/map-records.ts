/** As `map`, but the very same list when every entry comes back unchanged. */
export function mapRecords<Item>(
  list: readonly Item[],
  change: (item: Item, index: number) => Item,
): readonly Item[] {
  let changed: Item[] | undefined;
  list.forEach((item, index) => {
    const after = change(item, index);
    if (after === item) return;
    changed ??= [...list];
    changed[index] = after;
  });
  return changed ?? list;
}
