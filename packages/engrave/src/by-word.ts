/**
 * What the engraver has for each word of the song: the compiler asks for those that are missing. A word that a file made
 * up has nothing.
 */
export const byWord = <Word extends string, Value>(
  values: Readonly<Record<Word, Value>>,
): ReadonlyMap<string | undefined, Value> => new Map(Object.entries<Value>(values));
