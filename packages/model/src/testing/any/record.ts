import fc from "fast-check";
import { compact } from "../../values.ts";

type OptionalKey<Fields> = {
  [Name in keyof Fields]-?: Record<never, never> extends Pick<Fields, Name> ? Name : never;
}[keyof Fields];

type Required<Fields> = {
  readonly [Name in Exclude<keyof Fields, OptionalKey<Fields>>]: fc.Arbitrary<Fields[Name]>;
};

/** Without the fields that only other forms of the record have. */
type Optional<Fields> = {
  readonly [Name in OptionalKey<Fields> as [NonNullable<Fields[Name]>] extends [never]
    ? never
    : Name]: fc.Arbitrary<Fields[Name]>;
};

/**
 * A record with all its required fields and a few of the others, so that any of them meet but none hides what
 * another does. The types ask for every field that the record can have.
 */
export function record<Fields extends object>(
  required: Required<Fields>,
  optional: Optional<Fields>,
): fc.Arbitrary<Fields> {
  const always = fc.record<object>(required, { noNullPrototype: true });
  const fields = Object.entries<fc.Arbitrary<unknown>>(optional).map(([name, value]) =>
    value.map((held) => [name, held] as const),
  );
  if (fields.length === 0) return always as fc.Arbitrary<Fields>;
  return fc
    .tuple(always, fc.array(fc.oneof(...fields), { maxLength: 4 }))
    .map(([held, others]) => compact<Fields>({ ...held, ...Object.fromEntries(others) } as never));
}

export const yes = fc.constant(true as const);
export const no = fc.constant(false as const);
export const text = fc.string({ minLength: 1, maxLength: 5, unit: "grapheme" });
export const oneOf = <Item>(items: readonly Item[]): fc.Arbitrary<Item> => fc.constantFrom(...items);
/** Any but the one that an absent field stands for. */
export const unusual = <Item>(items: readonly Item[], usual: Item): fc.Arbitrary<Item> =>
  oneOf(items.filter((item) => item !== usual));
export const count = (min: number, max: number): fc.Arbitrary<number> => fc.integer({ min, max });
export const some = <Item>(item: fc.Arbitrary<Item>, maxLength = 3): fc.Arbitrary<readonly Item[]> =>
  fc.array(item, { minLength: 1, maxLength });
/** A few of the items, in their order. */
export const someOf = <Item>(items: readonly Item[], maxLength = 3): fc.Arbitrary<readonly Item[]> =>
  fc.subarray([...items], { minLength: 1, maxLength: Math.min(maxLength, items.length) });

/** Where in a bar, 0 to 1. */
export const position = oneOf([0, 0.125, 1 / 3, 0.5, 0.9, 1]);

/** A few items, each at or after the one before it. */
export const ascending = <Item, Key extends keyof Item>(
  item: fc.Arbitrary<Item>,
  key: Key,
): fc.Arbitrary<readonly Item[]> =>
  some(item).map((items) => items.toSorted((a, b) => Number(a[key]) - Number(b[key])));
