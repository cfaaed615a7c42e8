/**
 * The function with a memory: work done for a record is done once, and the same record always gets the very same
 * result. Records are replaced, never changed, so that holds for as long as the record lives.
 */
export function remember<Key extends object, Result extends NonNullable<unknown>>(
  make: (record: Key) => Result,
): (record: Key) => Result {
  const results = new WeakMap<Key, Result>();
  return (record) => {
    let result = results.get(record);
    if (result === undefined) {
      result = make(record);
      results.set(record, result);
    }
    return result;
  };
}
