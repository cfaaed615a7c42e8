/*
 * A song leaves out whatever is at its default. These turn a default into nothing, for `compact` to drop.
 */

/** A song's flag is true or absent. */
export const flag = (isSet: boolean): true | undefined => isSet || undefined;

/** The value, if it isn't the usual one. */
export const unless = <Value>(usual: Value, value: Value | undefined): Value | undefined =>
  value === usual ? undefined : value;

export const unlessEmpty = <Item>(list: readonly Item[] | undefined): readonly Item[] | undefined =>
  list?.length ? list : undefined;
