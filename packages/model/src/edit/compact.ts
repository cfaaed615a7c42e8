/** A record whose optional fields may also be given as undefined, to clear them. */
type Loose<Fields> = {
  [Key in keyof Fields]: Fields extends Record<Key, Fields[Key]> ? Fields[Key] : Fields[Key] | undefined;
};

/**
 * A copy without the keys whose value is undefined. Whatever may clear an optional field ends here, so
 * that a field at its default is absent: `compact<BeatModel>({ ...beat, dots: undefined })`.
 */
export function compact<Fields extends object>(record: Loose<Fields>): Fields {
  return Object.fromEntries(Object.entries(record).filter(([, value]) => value !== undefined)) as Fields;
}
